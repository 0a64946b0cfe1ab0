import { effectScope, reactive } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { confirm, toast } from '@/core/message.ts'
import { useAction } from '../action.ts'
import { showOver } from '../dialogs/overlay.ts'
import { useProgress } from './progress.ts'
import { type MadeFile, saveMade } from './save-reply.ts'

/** How far an export is; `code` 1 means that the file is there. */
export interface ExportState extends MadeFile {
  code?: number | string
  progress?: { progress: number; total: number }
}

interface ExportJob<S, A extends unknown[]> {
  /** Begins it; the reply names it for `check`. */
  start(...args: A): Promise<ServiceReply<S>>
  check(started: S): Promise<ServiceReply<ExportState>>
  /** Runs once the file is saved. */
  then?(): unknown
  /** Where paths begin, below the service. */
  folder?: string
  /** What is said while it runs. */
  text?: string
}

const CHECK_MS = 2500

/**
 * An export that takes the service long. Its progress covers the window until the file is saved, or until the person
 * hands it off: then it goes on by itself, and he is told when it is ready.
 *
 *     const report = useExportJob({ start: exportAllReport, check: (job) => fetchExportProgress(job), then: list.reload })
 *     <el-button :loading="report.busy" @click="report.run(list.shown)">导出报表</el-button>
 */
export function useExportJob<S, A extends unknown[]>({
  start,
  check,
  then,
  folder = 'storage/',
  text = '报表生成中请稍候...',
}: ExportJob<S, A>) {
  let close = () => {}
  /** The one whose progress covers the window; those that were handed off go on beside it. */
  let shown: object | undefined
  /** Whether to hand it off. */
  let question: Promise<boolean> | undefined
  const job = reactive({
    /** Neither ended nor handed off. */
    busy: false,
    percent: 0,
    async run(...args: A) {
      if (job.busy) return void toast.info('正在导出其他数据，请稍后')
      job.busy = true
      const reply = await begin.run(...args)
      if (!reply) return void (job.busy = false)
      job.percent = 0
      void showOver(() => import('./ProgressDialog.vue'), {
        job,
        text,
        onReady: (end: () => void) => (close = end),
      })
      follow(reply.data)
    },
    async handOff() {
      question = confirm('导出时间较长，可以后端运行导出程序，导出成功后可以在导出记录中查看？', {
        ok: '确认后台导出',
      })
      if (await question) hide()
    },
  })
  const begin = useAction(start)
  function hide() {
    shown = undefined
    job.busy = false
    close()
  }

  function follow(started: S) {
    const own = (shown = {})
    // Whoever has handed it off may have left the page before it is ready.
    const progress = effectScope(true).run(() =>
      useProgress({
        every: CHECK_MS,
        async ask() {
          const reply = await check(started)
          // Nothing covers a question before it is answered.
          await question
          return reply
        },
        told(state: ExportState) {
          const isShown = shown === own
          if (Number(state.code) !== 1) {
            const { progress: done = 0, total = 0 } = state.progress ?? {}
            if (state.progress && isShown) job.percent = total ? Math.min(100, (done / total) * 100) : 0
            return false
          }
          if (!isShown) toast.success('导出成功，可以在导出记录中查看')
          else {
            void saveMade(state, '', { folder }).then((saved) => saved && then?.())
            hide()
          }
          return true
        },
        failed(why) {
          toast.error(why)
          if (shown === own) hide()
        },
      }),
    )!
    progress.follow()
  }
  return job
}
