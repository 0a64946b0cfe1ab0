import type Database from 'better-sqlite3'

/** Where each kind of record starts to count. The ranges never meet, so a mixed-up id finds nothing. */
export const NUMBERS_FROM = {
  companies: 1_001,
  departments: 4_001,
  posts: 9_001,
  accounts: 20_001,
  staff: 300_001,
  vacation_settings: 800_001,
  approval_templates: 900_001,
  chats: 5_000_001,
  groups: 6_000_001,
  notice_sessions: 7_000_001,
  notices: 8_000_001,
  messages: 70_000_001,
  approvals: 90_000_001,
  approval_comments: 110_000_001,
  approval_flows: 120_000_001,
  approval_steps: 130_000_001,
  approval_places: 150_000_001,
  vacation_balances: 180_000_001,
}

/** Lets the AUTOINCREMENT ids of a table begin at its range. Harmless when the table already counts. */
export function countFrom(db: Database.Database, table: string, kind: keyof typeof NUMBERS_FROM) {
  db.prepare(
    'INSERT INTO sqlite_sequence (name, seq) SELECT ?, ? WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?)',
  ).run(table, NUMBERS_FROM[kind] - 1, table)
}

/** From here on every further kind of record gets the next free range by itself. */
const FURTHER = 200_000_000
const RANGE = 1_000_000

export const countApart = (db: Database.Database, table: string) =>
  void db
    .prepare(
      `INSERT INTO sqlite_sequence (name, seq)
       SELECT @table, (SELECT max(${FURTHER}, IFNULL(max(seq) / ${RANGE} + 1, 0) * ${RANGE}) FROM sqlite_sequence)
       WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = @table)`,
    )
    .run({ table })
