/** Who wants the newsletter. Writing one is up to whoever runs the server. */
import { escape as escapeHtml } from 'es-toolkit'
import type { User } from '#contract/users'
import { limits } from '../limits/limits'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { translatorFor } from '../texts'

export const isReader = (database: Database, userId: number): boolean =>
  database.prepare('SELECT 1 FROM newsletterReaders WHERE userId = ?').get(userId) !== undefined

export async function subscribe({ runtime, database, user, write }: AnyCall & { user: User }): Promise<void> {
  if (isReader(database, user.id)) return
  const to = user.emails?.find(({ isPrimary, isVerified }) => isPrimary && isVerified)?.email
  if (to) limits(runtime).count('mailToAddress', `${to} #${user.id}`)
  await write(({ now }) => ({
    result: database
      .prepare('INSERT OR IGNORE INTO newsletterReaders (userId, subscribed_at) VALUES (?, ?)')
      .run(user.id, now),
  }))
  const translate = translatorFor(user)
  const subject = translate('MAILS.NEWSLETTER.SUBJECT')
  const text = translate('MAILS.NEWSLETTER.TEXT')
  if (to) mailer(runtime).sendLater(() => ({ to, subject, text, html: `<p>${escapeHtml(text)}</p>` }))
}

export async function unsubscribe({ database, user, write }: AnyCall & { user: User }): Promise<void> {
  await write(() => ({ result: database.prepare('DELETE FROM newsletterReaders WHERE userId = ?').run(user.id) }))
}
