import { onScopeDispose, reactive } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { useAction } from './action.ts'

/**
 * The button that sends a code to a phone: it sends once, then counts a minute down, or `seconds`. `ready` may refuse.
 * The keyboard goes on in the field for the code.
 *
 *     const sms = useSmsCode(() => sendLoginSms({ mobile: form.mobile }))
 *     <button :disabled="sms.waiting" @click="sms.send()">{{ sms.label }}</button>
 */
export function useSmsCode(
  request: () => Promise<ServiceReply>,
  ready: () => boolean = () => true,
  seconds = 60,
) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  onScopeDispose(stop)

  const sending = useAction(request, {
    ok: '验证码已发送.',
    then() {
      stop()
      sms.left = seconds
      timer = setInterval(() => --sms.left || stop(), 1000)
      document.querySelector<HTMLElement>('[autocomplete=one-time-code]')?.focus()
    },
  })

  const sms = reactive({
    /** Seconds until another code can be sent. */
    left: 0,
    get waiting(): boolean {
      return sms.left > 0 || sending.busy
    },
    get label(): string {
      return sms.left > 0 ? `${sms.left}秒后重新获取` : '获取验证码'
    },
    /** The count-down ends before its time. */
    again() {
      stop()
      sms.left = 0
    },
    async send() {
      if (!sms.waiting && ready()) await sending.run()
    },
  })
  return sms
}
