/** The same spelling as an accelerator that the program registers: modifiers in this order, then the key. */
export const keysOf = (event: KeyboardEvent) =>
  [
    event.ctrlKey && 'ctrl',
    event.altKey && 'alt',
    event.shiftKey && 'shift',
    event.metaKey && 'meta',
    /^(Key|Digit)/.test(event.code) ? event.code.at(-1)?.toLowerCase() : event.key.toLowerCase(),
  ]
    .filter(Boolean)
    .join('+')

/** What people need while they write and read. With any other key a browser would do something of its own. */
const useful = [
  // Signs, and what moves, marks and deletes.
  /^(shift\+)?(.|enter|tab|backspace|delete|insert|home|end|pageup|pagedown|arrow\w+)$/u,
  /^(ctrl|meta)\+(shift\+)?(enter|backspace|home|end|arrow\w+| )$/,
  /^(ctrl|meta)\+(delete|insert)$/,
  // All, copy, paste, cut, redo and undo.
  /^(ctrl|meta)\+([acvxyz]|shift\+[vz])$/,
  /^alt\+(backspace|enter|arrowup|arrowdown)$/,
  // Signs by their number.
  /^alt\+\d$/,
  // Leaves a list or a window, closes it, and opens the menu of a field.
  /^(escape|ctrl\+w|meta\+w|alt\+f4|contextmenu|shift\+f10)$/,
  // What only goes with others, also where it changes the language.
  /(^|\+)(shift|control|alt|altgraph|meta|\w+lock)$/,
]
/** In a text that can have them. */
const fat = /^(ctrl|meta)\+[biu]$/

/** For those who build the program. */
const tools = /^(f12|ctrl\+shift\+[ijc])$/

const isMac = /^Mac/.test(navigator.platform)

/** Whether the browser may do what it does by itself when this is pressed. */
export function isUseful(event: KeyboardEvent, hasTools: boolean): boolean {
  // An input method is at work, or the key puts a sign of its own.
  if (event.isComposing || /^(Process|Dead|Compose|Unidentified)$/.test(event.key)) return true
  if (event.getModifierState('AltGraph') || (isMac && event.altKey && !event.metaKey)) return true
  const keys = keysOf(event)
  return (
    useful.some((some) => some.test(keys)) ||
    (fat.test(keys) && (event.target as HTMLElement).isContentEditable) ||
    (hasTools && tools.test(keys))
  )
}
