import { mobileIn } from './checks.ts'
import { toast } from './message.ts'

/** The most characters that the service takes from one field. */
export const LONGEST_TEXT = 10_000

type TextField = HTMLInputElement | HTMLTextAreaElement
const isTextField = (target: EventTarget | null): target is TextField =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/** Digits of a mobile number, the only thing of this length that fields take. */
const MOBILE = 11

/** No field of any page takes more than the service does; whoever pastes more hears that the end is missing. */
export function limitFields() {
  document.addEventListener('focusin', ({ target }) => {
    if (isTextField(target) && target.maxLength < 0) target.maxLength = LONGEST_TEXT
  })
  document.addEventListener('paste', (event) => {
    const { target, clipboardData } = event
    if (!isTextField(target)) return
    if (target.maxLength === MOBILE) {
      // "138 0000 0004" would lose its end.
      const number = mobileIn(clipboardData?.getData('text') ?? '')
      if (!number) return
      event.preventDefault()
      target.select()
      document.execCommand('insertText', false, number)
    }
    const { value, selectionStart, selectionEnd, maxLength } = target
    if (maxLength < 0 || maxLength === MOBILE) return
    const kept = value.length - (selectionEnd ?? 0) + (selectionStart ?? 0)
    if (kept + (clipboardData?.getData('text').trimEnd().length ?? 0) > maxLength)
      toast.warning(`最多可输入${maxLength}个字符，超出的部分没有粘贴`)
  })
}
