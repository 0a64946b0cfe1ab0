import type { ElMessageBoxOptions } from 'element-plus'
import type { MaybeRef } from 'vue'
import { comeToFront } from './window-control.ts'

/**
 * Short words to the person at the screen. The component kit's messages and their styles are loaded on
 * first use, so that a window which never speaks never loads them.
 */
const load = () => import('./message-parts.ts')

type Kind = 'success' | 'error' | 'warning' | 'info'
const say = (type: Kind) => (text: string) =>
  void load().then(({ ElMessage }) => ElMessage({ message: text, type, grouping: true }))

/** Equal toasts that stand together become one with a count. */
export const toast = {
  success: say('success'),
  error: say('error'),
  warning: say('warning'),
  info: say('info'),
}

/** For a window that closes once it has said something: until that could be read. */
export const timeToRead = () => new Promise<void>((resolve) => setTimeout(resolve, 1000))

export interface BoxOptions {
  title?: string
  /** Text of the button that agrees. */
  ok?: string
  cancel?: string
  type?: Kind
  /** Something goes for good: the button that agrees is red. */
  danger?: boolean
}

/** The component kit closes its boxes when the page changes, but nobody would hear of it. */
const orLeft = <T>(answer: Promise<T>) =>
  Promise.race([
    answer,
    new Promise<never>((_, reject) =>
      window.addEventListener('hashchange', () => reject('close'), { once: true }),
    ),
  ])

/** Asks; true only when the person agrees. */
export async function confirm(
  text: string,
  { title = '提示', ok = '确定', cancel = '取消', type, danger = false }: BoxOptions = {},
) {
  const { ElMessageBox } = await load()
  return orLeft(
    ElMessageBox.confirm(text, title, {
      confirmButtonText: ok,
      confirmButtonType: danger ? 'danger' : 'primary',
      cancelButtonText: cancel,
      type: type ?? 'warning',
      closeOnClickModal: false,
    }),
  ).then(
    () => true,
    () => false,
  )
}

/** Asks which of two; null when the person closes the question. */
export async function choose(
  text: string,
  { title = '提示', ok, cancel, type }: BoxOptions & Required<Pick<BoxOptions, 'ok' | 'cancel'>>,
): Promise<'ok' | 'cancel' | null> {
  const { ElMessageBox } = await load()
  return orLeft(
    ElMessageBox.confirm(text, title, {
      confirmButtonText: ok,
      cancelButtonText: cancel,
      type: type ?? 'warning',
      closeOnClickModal: false,
      distinguishCancelAndClose: true,
    }),
  ).then(
    () => 'ok' as const,
    (answer: unknown) => (answer === 'cancel' ? answer : null),
  )
}

/** Tells something that must be noticed, and ends when it is closed. */
export async function alert(
  text: string,
  {
    title = '提示',
    ok = '确定',
    type,
    mustAnswer = false,
  }: Omit<BoxOptions, 'cancel'> & {
    /** Only the button closes it. */
    mustAnswer?: boolean
  } = {},
) {
  const { ElMessageBox } = await load()
  if (mustAnswer) comeToFront()
  const read = ElMessageBox.alert(text, title, {
    confirmButtonText: ok,
    type,
    showClose: !mustAnswer,
    closeOnClickModal: false,
    closeOnPressEscape: !mustAnswer,
    closeOnHashChange: !mustAnswer,
  })
  await (mustAnswer ? read : orLeft(read)).catch(() => {})
}

export interface PromptOptions extends BoxOptions {
  value?: string
  placeholder?: string
  multiline?: boolean
  pattern?: RegExp
  /** What is said about a text that the pattern or the check refuses. */
  error?: string
  /** True, or what is wrong with the text. */
  check?: (text: string) => boolean | string
  /** Sends the text. While this gives nothing, the question stays open with what was typed. */
  send?: (text: string) => Promise<unknown>
}

/** Asks for a text; null when the person gives none. */
export async function prompt(
  text: string,
  { title = '提示', ok = '确定', cancel = '取消', type, value = '', ...more }: PromptOptions = {},
): Promise<string | null> {
  const { ElMessageBox } = await load()
  return orLeft(
    ElMessageBox.prompt(text, title, {
      confirmButtonText: ok,
      cancelButtonText: cancel,
      type,
      inputValue: value,
      inputType: more.multiline ? 'textarea' : 'text',
      inputPlaceholder: more.placeholder,
      inputPattern: more.pattern,
      inputErrorMessage: more.error,
      inputValidator: more.check,
      beforeClose: more.send && sending(more.send),
      closeOnClickModal: false,
    }),
  ).then(
    (answer) => (answer as { value: string | null }).value ?? '',
    () => null,
  )
}

const sending =
  (send: NonNullable<PromptOptions['send']>): ElMessageBoxOptions['beforeClose'] =>
  async (action, box, close) => {
    if (action !== 'confirm') return close()
    if (box.confirmButtonLoading) return
    box.confirmButtonLoading = true
    const sent = await send(box.inputValue).catch(() => null)
    box.confirmButtonLoading = false
    if (sent) close()
  }

/** Covers the window until the returned function is called. A text that changes is shown as it changes. */
export function busyMask(text: MaybeRef<string> = 'Loading') {
  let open = true
  let close = () => {}
  void load().then(({ ElLoading }) => {
    if (open) close = ElLoading.service({ lock: true, text, background: 'rgb(255 255 255 / 70%)' }).close
  })
  return () => {
    open = false
    close()
  }
}
