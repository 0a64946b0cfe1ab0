/*
 * Fetches the greeting whose code stands in the address's hash and fills the page with it, or
 * shows the error's text in `closed`.
 */
import { call, drawPerson, element, show } from '/page.js'

/** The code in the address belongs to one greeting. */
async function open() {
  try {
    const { person, years, words, picture, top, from } = await call('site/greeting', {
      code: location.hash.slice(1),
    })
    element('picture').src = picture
    // With `years` 3 the line ends in ` · 3周年`; 0 or none leaves `from` alone.
    drawPerson(element('person'), person, years ? `${from} · ${years}周年` : from)
    element('words').style.top = top
    element('words').replaceChildren(
      ...words.map((text) => Object.assign(document.createElement('p'), { textContent: text })),
    )
    show('greeting')
  } catch (error) {
    element('why').textContent = error.message
    show('closed')
  }
}
addEventListener('hashchange', open)
void open()
