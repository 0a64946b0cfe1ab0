import type { Ref } from 'vue'
import { showOver } from './overlay.ts'

export interface Receipt {
  title?: string
  text: string
  /** Signed by hand, or only confirmed. */
  mode?: 'sign' | 'confirm'
  /** Text of the button that confirms. */
  ok?: string
  /** Why it can't be confirmed here; stands on the button. */
  elsewhere?: string
  /** Where the signature stays for the next time. */
  signature?: Ref<string>
  /** Sends it. While this gives nothing, the question stays open with the signature. */
  send?(sign: string): Promise<unknown>
}

/**
 * Lets the person confirm that he has read something: his signature as an address of the picture, an empty text when
 * none was asked for, or null when he confirms nothing.
 *
 *     const sign = await askReceipt({ text: '我已知晓，确认签收此公告?', mode: is_hand_sign ? 'sign' : 'confirm' })
 *     if (sign !== null) await receive({ notice_id, sign })
 */
export async function askReceipt(receipt: Receipt): Promise<string | null> {
  let answer: string | null = null
  await showOver(() => import('./ReceiptDialog.vue'), {
    receipt,
    onConfirmed: (sign: string) => (answer = sign),
  })
  return answer
}

/** Lets the person sign by hand: the picture's address, empty when he drew nothing, or null when he gave up. */
export async function askSignature(): Promise<string | null> {
  let answer: string | null = null
  await showOver(() => import('./SignaturePadDialog.vue'), { onSigned: (sign: string) => (answer = sign) })
  return answer
}
