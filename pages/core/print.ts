/**
 * Prints a copy of one element through the browser's own dialog. The copy goes into a marked sheet
 * under the body, and a temporary stylesheet hides the body's other children. Sheet and stylesheet
 * are both removed shortly after the print call returns.
 */
declare module 'vue' {
  interface ComponentCustomProperties {
    $print: typeof printElement
  }
}

const style = `
  @page { size: A4; margin: 15mm }
  html, body { height: auto; overflow: visible }
  body { margin: 0; padding: 10mm; font-family: Arial; width: 100% }
  body > :not([data-print]) { display: none !important }
  table { width: 100%; border-collapse: collapse; font-size: 12pt }
  th, td { border: 1px solid #ddd; padding: 8px; text-align: center }
  th { font-weight: bold; background: #f5f5f5 }
  img { max-width: 100%; height: auto }
`

/** Prints one element alone, and ends with the dialog. The page itself stays as it is, with all that was typed into it. */
export async function printElement(element: HTMLElement | null | undefined) {
  if (!element) return console.error('打印元素不存在')
  const copy = element.cloneNode(true) as HTMLElement
  const images = [...copy.querySelectorAll('img')]
  // Without fixed sizes an image takes its natural one, up to the page width that the stylesheet
  // allows.
  for (const image of images) {
    image.removeAttribute('width')
    image.removeAttribute('height')
  }
  // An image that fails to decode doesn't stop the printing. The page is still untouched during
  // this wait.
  await Promise.allSettled(images.map((image) => image.decode()))
  const sheet = document.createElement('div')
  sheet.dataset.print = ''
  sheet.append(copy)
  const rules = Object.assign(document.createElement('style'), { textContent: style })
  document.head.append(rules)
  document.body.append(sheet)
  window.print()
  setTimeout(() => {
    rules.remove()
    sheet.remove()
  }, 100)
}
