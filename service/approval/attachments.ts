import { isDeepStrictEqual } from 'node:util'
import { array, looseObject, optional, record, string, unknown } from 'valibot'
import { refuse, type UploadedFile } from '../frame.ts'
import type { House } from '../house.ts'
import { json, num, text } from '../input.ts'
import type { Files } from '../storage/files.ts'
import type { Approvals } from './approvals.ts'
import type { StoredAttachment } from './store.ts'

const LARGEST = 30 * 1024 * 1024

/** A file that was uploaded before; an address that leads anywhere else is none. */
export function stored(files: Files, address: string): StoredAttachment | undefined {
  const file = files.find(address)
  return file && { file_name: file.name, file_path: file.key }
}

export function keepAttachment(
  files: Files,
  me: { staff_account_id: number },
  file: UploadedFile | undefined,
) {
  if (!file) refuse('请选择文件')
  if (file.bytes.length > LARGEST) refuse('上传文件请勿超过30MB')
  return files.keep('approvals', file, me.staff_account_id)
}

/** Files that belong to requests and comments, and what a form keeps for making a request again. */
export function attachments({ service, files }: House, approvals: Approvals) {
  const keep = (me: { staff_account_id: number }, file: UploadedFile | undefined) => {
    const kept = keepAttachment(files, me, file)
    return { ...kept, file_path: kept.path, file: kept.full_file_path, name: kept.file_name }
  }
  for (const side of ['api', 'desktop'])
    service.post(`${side}/approval.StaffApproval/annexUpload`, {}, (me, _, [file]) => keep(me, file))
  service.post('desktop/approval.StaffApproval/DiscussUpload', {}, (me, _, sent) => ({
    file: sent.map((file) => {
      if (!file.type.startsWith('image/')) refuse('只能上传图片')
      return keep(me, file)
    }),
  }))

  const list = json(array(looseObject({ file_path: optional(string()), path: optional(string()) })))
  const known = (records: { file_path?: string; path?: string }[]) =>
    records.map(
      ({ file_path, path }) => stored(files, file_path ?? path ?? '') ?? refuse('文件不存在或已被删除'),
    )

  service.post(
    'desktop/approval.StaffApproval/annexSave',
    { staff_approval_id: num, file: list, file_img: list },
    (me, { staff_approval_id, file, file_img }) => {
      const { files, images } = approvals.own(me, staff_approval_id)
      const given = { files: known(file), images: known(file_img) }
      // Who didn't hear the answer asks again.
      if (isDeepStrictEqual(given, { files, images })) return
      // What people decide on doesn't change under their hands.
      if (files.length || images.length) refuse('附件已提交，无法修改')
      approvals.store.change(staff_approval_id, given)
    },
  )

  service.post(
    'desktop/approval.StaffApproval/saveApprovalInitPost',
    { staff_approval_id: num, init_post: json(record(string(), unknown())) },
    (me, { staff_approval_id, init_post }) => {
      approvals.own(me, staff_approval_id)
      approvals.store.change(staff_approval_id, { init_post })
    },
  )

  /** To make a request again is for who made it. */
  service.get('desktop/approval.StaffApproval/getNewApproval', { staff_approval_id: text }, (me, input) => {
    const approval = approvals.forViewer(me, Number(input.staff_approval_id))
    const own = approval.promoter === me.staff_id
    const again = () => {
      const present = (file: StoredAttachment) => ({
        ...file,
        path: file.file_path,
        full_file_path: `${service.origin}/storage/${file.file_path}`,
      })
      const { files, images } = approval
      // What was worked out when it was sent isn't the form's, nor for everybody's eyes.
      const { inner = [] } = approvals.request(approval.approval_type) ?? {}
      const content = Object.entries(approval.content).filter(([name]) => !inner.includes(name))
      return {
        // What was sent with it counts where nothing could be attached.
        ...{ file: [], file_img: [], ...(approval.init_post ?? Object.fromEntries(content)) },
        ...((files.length || images.length) && { file: files.map(present), file_img: images.map(present) }),
      }
    }
    return { update_time: approval.create_time, staff_approval_draft_id: 0, init_post: own ? again() : null }
  })
}
