import dayjs from 'dayjs'

/**
 * The clocks of programs and pages under test. Whatever day it is, journeys happen in the morning of an ordinary working
 * day, unless they are about the calendar. Those are tried on another day with `faketime '2028-02-29 09:30' npm test`.
 */

/** A Wednesday, far from holidays and from both ends of its month. */
const USUAL_DAY = '2026-03-11'
/** The day on which this began stays today, also past midnight. */
export const TODAY = dayjs().format('YYYY-MM-DD')

/** How far ahead of this machine a clock has to be. */
export const aheadTo = (day = USUAL_DAY) => Date.parse(`${day}T10:30`) - Date.now()

/** Runs in programs and pages, so it uses nothing from here. */
function setDate(ahead: number) {
  const { now } = Date
  Date.now = () => now() + ahead
  globalThis.Date = new Proxy(Date, {
    construct: (date, given, made) => Reflect.construct(date, given.length ? given : [date.now()], made),
  })
}

/** For the environment of a program, and of all that it starts. */
export const programClock = (ahead: number) => ({
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import=data:text/javascript,${encodeURIComponent(`(${setDate})(${ahead})`)}`,
})

/**
 * Pages take clicks on one button that follow each other quickly for one. So each click comes a second after the one
 * before it, however quick the journey is; only those of a double click stay together.
 */
function spreadClicks() {
  const now = performance.now.bind(performance)
  let later = 0
  performance.now = () => now() + later
  // Whoever measures clicks within the page, and wants the time as it is.
  const spread = ({ detail, isTrusted }: MouseEvent) => void (isTrusted && detail < 2 && (later += 1000))
  addEventListener('click', spread, { capture: true })
}
export const pageClock = (ahead: number) => `
  if (!globalThis.hasOwnClock) {
    globalThis.hasOwnClock = true;
    (${setDate})(${ahead});
    (${spreadClicks})()
  }`
