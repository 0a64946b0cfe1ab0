/**
 * What holds on a day, of all that somebody or some group has had since which day, the newest first. Without a day it is
 * what will hold once the last change counts.
 */
export const heldOn = <T extends { from_date: string }>(all: readonly T[], date = '9999') =>
  all.find(({ from_date }) => from_date <= date)
