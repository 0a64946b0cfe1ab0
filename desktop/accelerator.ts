/**
 * Brings an accelerator into one fixed spelling; this table maps lower-case aliases to key names,
 * and parts it lacks pass through unchanged.
 */
const names: Record<string, string> = {
  commandorcontrol: process.platform === 'darwin' ? 'meta' : 'ctrl',
  cmdorctrl: process.platform === 'darwin' ? 'meta' : 'ctrl',
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  control: 'ctrl',
  option: 'alt',
  altgr: 'alt',
  return: 'enter',
  esc: 'escape',
  space: ' ',
  plus: '+',
  up: 'arrowup',
  down: 'arrowdown',
  left: 'arrowleft',
  right: 'arrowright',
}
const modifiers = ['ctrl', 'alt', 'shift', 'meta']

/** The keys of an accelerator such as `CommandOrControl+Shift+A`, as a page reports them: `ctrl+shift+a`. */
export function keysOfAccelerator(accelerator: string): string {
  // `+` separates the parts, so the plus key itself must be written `Plus`.
  const parts = accelerator
    .toLowerCase()
    .split('+')
    .map((part) => names[part.trim()] ?? part.trim())
  const key = parts.filter((part) => !modifiers.includes(part))
  // Modifiers follow the order of `modifiers`, however they were written: `Shift+Ctrl+A` gives
  // `ctrl+shift+a`.
  return [...modifiers.filter((modifier) => parts.includes(modifier)), ...key].join('+')
}
