import type { House } from '../house.ts'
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
  const kept = new Journals(house)
  const statistics = openStatistics(house, templates, kept)
  const reminders = openJournalReminders(house, templates, statistics)
  templateCalls(house, { templates, journals: kept, reminders })
  writingCalls(house, templates, kept)
  readingCalls(house, templates, kept)
  statisticsCalls(house, { templates, journals: kept, statistics, reminders })
  seedJournals(house, templates, ICONS)
}
