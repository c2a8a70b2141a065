import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { StoredSettings } from '#shared/settings/settings'
import type { Database } from '../runtime'
import { changed } from './change'
import { readAccount } from './people'

const maxSettingsLength = 500_000

/**
 * Merged by top-level key, into what is stored now: another request may have changed it since this one came. What is
 * switched off stays, as null.
 */
export function changeSettings(
  { database, user, now }: { database: Database; user: User; now: string },
  findChanges: (settings: StoredSettings | undefined) => StoredSettings,
) {
  const row = database.prepare('SELECT settings FROM users WHERE id = ?').get(user.id) as { settings: string }
  const settings = JSON.stringify({
    ...JSON.parse(row.settings),
    ...findChanges(readAccount(database, user.id)?.settings),
  })
  if (settings.length > maxSettingsLength) throw new TavrikError('API_VALIDATION_FAILED', 'The settings are too long')
  return changed(database, user.id, now, () =>
    database.prepare('UPDATE users SET settings = ? WHERE id = ?').run(settings, user.id),
  )
}
