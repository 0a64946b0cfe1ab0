/** Four digits, before what stood there already, by the kind of field: a time may follow its day. */
const DIGITS = {
  time: /^(\d\d)(\d\d)(:\d\d)?$/,
  datetime: /( \d\d)(\d\d)(:\d\d)?$/,
}

/** In every field for a time of the day, 0930 is as good as 09:30. */
export const readTypedTimes = () =>
  document.addEventListener(
    'input',
    ({ target }) => {
      const field = target as HTMLInputElement
      for (const [kind, digits] of Object.entries(DIGITS))
        if (field.closest(`.el-date-editor--${kind}`)) field.value = field.value.replace(digits, '$1:$2')
    },
    true,
  )
