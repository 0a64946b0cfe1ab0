/** Four digits, before what stood there already. */
const DIGITS = /^(\d\d)(\d\d)(:\d\d)?$/

/** In every field for a time of the day, 0930 is as good as 09:30. */
export const readTypedTimes = () =>
  document.addEventListener(
    'input',
    ({ target }) => {
      const field = target as HTMLInputElement
      if (field.closest('.el-date-editor--time')) field.value = field.value.replace(DIGITS, '$1:$2')
    },
    true,
  )
