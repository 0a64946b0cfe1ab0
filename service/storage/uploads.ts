/*
 * Hands a signed-in caller the permission from `files.permit`, with which a form can then be
 * posted to `/storage`.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { text } from '../input.ts'

export function uploads({ service, files }: House) {
  service.get('desktop/staff.Upload/getStsToken', { upload_action: text }, (me, { upload_action }) => {
    // The action becomes the first folder of the key, so slashes and dots are refused.
    if (!/^[a-z][\w-]{0,31}$/i.test(upload_action)) refuse('未知的上传类型', 400)
    return files.permit(me.staff_account_id, upload_action)
  })
}
