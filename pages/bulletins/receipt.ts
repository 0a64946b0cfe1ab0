import { toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { askReceipt } from '@/kit/dialogs/receipt.ts'
import { type Bulletin, receiveBulletin } from './api.ts'
import type { BulletinKind } from './kinds.ts'

/**
 * Lets a person confirm that he has received a bulletin, with his signature where that is asked for.
 *
 *     const receive = useReceipt(list.reload)
 *     <el-button @click="receive(kind, bulletin)">签收</el-button>
 */
export function useReceipt(then: () => unknown) {
  const send = useAction(receiveBulletin, { ok: '签收成功', then })
  return (kind: BulletinKind, bulletin: Bulletin) => {
    if (bulletin.isReceived) return
    if (bulletin.byFace && !bulletin.byHand)
      return toast.warning('请去手机APP签收,目前不支持在桌面端进行人脸签收')
    return askReceipt({
      title: bulletin.byHand ? `${kind.name}签收` : undefined,
      text: `我已知晓，确认签收此${kind.name}?`,
      mode: bulletin.byHand ? 'sign' : 'confirm',
      send: (sign) => send.run(kind, bulletin, sign),
    })
  }
}
