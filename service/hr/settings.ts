/*
 * Keeps one JSON text per company and name; reading falls back to what the caller calls usual, and
 * both reading and writing are reported to `news` under the same topic.
 */
import type { House } from '../house.ts'

const SETTINGS = 'personnel_settings'

/** How the company has it in its personnel department, by name, where it differs from what is usual. */
export function openSettings({ service }: House) {
  const { db, news } = service
  service.steps('personnel settings', [
    `CREATE TABLE personnel_settings (customer_id INTEGER NOT NULL, name TEXT NOT NULL, value TEXT NOT NULL,
       PRIMARY KEY (customer_id, name)) WITHOUT ROWID`,
  ])
  return {
    get<T>(customer_id: number, name: string, usual: T): T {
      news.read(customer_id, SETTINGS)
      const value = db
        .prepare<[number, string], string>(
          'SELECT value FROM personnel_settings WHERE customer_id = ? AND name = ?',
        )
        .pluck()
        .get(customer_id, name)
      // Only a missing row gives `usual`; a stored `null`, 0 or empty list comes back as it is.
      // `T` is merely asserted, so callers of one name must agree on its shape.
      return value === undefined ? usual : (JSON.parse(value) as T)
    },
    set(customer_id: number, name: string, value: unknown) {
      db.prepare('INSERT OR REPLACE INTO personnel_settings VALUES (?, ?, ?)').run(
        customer_id,
        name,
        JSON.stringify(value),
      )
      // Reported after the write, so whoever reads again on this news finds the new value.
      news.changed(customer_id, SETTINGS)
    },
  }
}
export type PersonnelSettings = ReturnType<typeof openSettings>
