/*
 * Builds the journal service of one house in the order in which its parts need each other:
 * templates and stored journals first, then what is due, figures and reminders, and last the
 * groups of calls that are handed all of these. Nothing is returned, so the parts live on only in
 * what they were passed to.
 */
import type { House } from '../house.ts'
import { openDues } from './dues.ts'
import { Journals } from './journals.ts'
import { readingCalls } from './reading.ts'
import { openJournalReminders } from './reminders.ts'
import { seedJournals } from './seed.ts'
import { openStatistics } from './statistics.ts'
import { statisticsCalls } from './statistics-calls.ts'
import { ICONS, templateCalls } from './template-calls.ts'
import { openTemplates } from './templates.ts'
import { writingCalls } from './writing.ts'

/** Reports by day, week or month: what they are written on, who gets them, and who is late. */
export function journals(house: House) {
  const templates = openTemplates(house)
  // Its constructor hands over the schema of the tables that dues queries.
  const kept = new Journals(house)
  seedJournals(house, templates, ICONS)
  const dues = openDues(house, templates)
  const statistics = openStatistics(house, kept, dues)
  const reminders = openJournalReminders(house, templates, kept, dues)
  templateCalls(house, { templates, journals: kept, dues, reminders })
  writingCalls(house, { templates, journals: kept, dues, reminders })
  readingCalls(house, templates, kept)
  statisticsCalls(house, { templates, journals: kept, statistics, dues, reminders })
}
