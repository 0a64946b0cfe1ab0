import { type Member, refuse, type Tell, type UploadedFile } from '../../frame.ts'
import { JobStatus } from '../../ground/jobs.ts'
import type { Paging } from '../../ground/pages.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orNum, orText } from '../../input.ts'

/** Where an export stands; the numbers are on the wire. */
const Status = { waiting: 0, done: 1, failed: 2 } as const
const STATUS = {
  [JobStatus.running]: Status.waiting,
  [JobStatus.done]: Status.done,
  [JobStatus.failed]: Status.failed,
}

interface About {
  title: string
  /** The days that it covers, and whom, in words. */
  dateRange?: string
  personnel_range?: string
}

type Make = (tell: Tell) => Promise<UploadedFile>

/**
 * Exports that take long. Their files stay in a list that everybody sees who may make them:
 *
 *     const exports = reportExports(house, 'report_downloads', 'download_id')
 *     const id = exports.start(me, { title: '月度汇总' }, async (tell) => writeSheet('月度汇总', columns, await rows(tell)))
 *     exports.progress(me, id) // { code: 0, progress: { progress: 200, total: 5000 } }
 */
export function reportExports<K extends string>(house: House, table: string, id: K) {
  const { service, jobs, files } = house
  const downloads = records(house, table, {
    id,
    fields: { title: orText(), dateRange: orText(), personnel_range: orText(), job_id: num, by: orNum() },
  })
  type Download = ReturnType<typeof downloads.one>
  const stateOf = (me: Member, { job_id, by }: Pick<Download, 'job_id' | 'by'>) => {
    const { status, result, reason, done, total } = jobs.state({ ...me, staff_id: by }, job_id)
    return {
      status: STATUS[status as keyof typeof STATUS],
      address: (result as string | null) ?? '',
      reason,
      done,
      total,
    }
  }

  function begin(me: Member, about: About, make: Make) {
    async function store(tell: Tell) {
      try {
        return (await files.made(me, () => make(tell))()).url
      } finally {
        // Open lists look again a moment later, when it is noted how it ended.
        service.news.changed(me.customer_id, table)
      }
    }
    let address: Promise<string> | undefined
    const job_id = jobs.run(me, table, about.title, (tell) => (address = store(tell)))
    const added = downloads.add(me, { dateRange: '', personnel_range: '', ...about, job_id, by: me.staff_id })
    return { key: { [id]: added[id] } as { [key in K]: number }, address: () => address! }
  }

  return {
    start: (me: Member, about: About, make: Make) => begin(me, about, make).key,
    /** For a call that hands out the file itself: `return exports.wait(me, about, make)` */
    wait(me: Member, about: About, make: Make) {
      const { address } = begin(me, about, make)
      return async () => ({ download: await address() })
    },
    progress(me: Member, key: number) {
      const { status, address, reason, done, total } = stateOf(me, downloads.one(me, key))
      if (status === Status.failed) refuse(reason)
      return { code: status, path: address, progress: { progress: done, total } }
    },
    list(me: Member, paging: Paging) {
      const found = downloads.list(me, paging)
      return {
        ...found,
        data: found.data.map((download) => {
          const { status, address } = stateOf(me, download)
          return { ...download, id: download[id], status, download_address: address }
        }),
      }
    },
  }
}
