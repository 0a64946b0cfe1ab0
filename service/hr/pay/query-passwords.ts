import { randomBytes } from 'node:crypto'
import { type Member, refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import { hashPassword, isPassword } from '../../people/password.ts'
import { WrongPasswords } from '../../people/wrong-passwords.ts'

/** How long nobody has to repeat his password. */
const LIFE = 30 * 60_000

/** The passwords with which people look at what they are paid, and what each has unlocked. */
export function openQueryPasswords({ service, people }: Pick<House, 'service' | 'people'>) {
  const { db, clock } = service
  service.steps('query passwords', [
    `CREATE TABLE query_passwords (staff_account_id INTEGER PRIMARY KEY, password TEXT NOT NULL)`,
  ])
  const wrong = new WrongPasswords(clock)
  const unlocked = new Map<string, { staff_account_id: number; at: number }>()

  /** Who has set none uses the end of his mobile number. */
  function isRight({ staff_account_id }: Member, password: string) {
    const kept = db
      .prepare<[number], string>('SELECT password FROM query_passwords WHERE staff_account_id = ?')
      .pluck()
      .get(staff_account_id)
    return kept ? isPassword(password, kept) : password === people.account(staff_account_id)!.mobile.slice(-6)
  }
  return {
    set({ staff_account_id }: Member, password: string) {
      db.prepare('INSERT OR REPLACE INTO query_passwords VALUES (?, ?)').run(
        staff_account_id,
        hashPassword(password),
      )
      wrong.forget(String(staff_account_id))
    },
    /** The token with which he then looks at his pay slips. */
    unlock(me: Member, password: string): string {
      const who = String(me.staff_account_id)
      if (wrong.tooMany(who)) refuse('密码错误次数过多，请重置密码或稍后再试')
      if (!isRight(me, password)) {
        wrong.count(who)
        refuse('查询密码错误')
      }
      wrong.forget(who)
      const now = clock.now()
      for (const [token, { at }] of unlocked) if (now - at > LIFE) unlocked.delete(token)
      const token = randomBytes(24).toString('base64url')
      unlocked.set(token, { staff_account_id: me.staff_account_id, at: now })
      return token
    },
    /** Since when he has been looking; refuses others and old tokens. */
    check({ staff_account_id }: Member, token: string): number {
      const found = unlocked.get(token)
      if (found?.staff_account_id !== staff_account_id || clock.now() - found.at > LIFE)
        return refuse('查看已超时，请重新输入查询密码')
      return found.at
    },
  }
}
