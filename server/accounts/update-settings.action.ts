import { TavrikError } from '#shared/errors'
import { defineAction } from '../action'
import { changed } from './change'

const longest = 500_000

/** Merged by top-level key. What is switched off stays, as null. */
export default defineAction('UPDATE_CURRENT_USER_SETTINGS', ({ database, user, now, payload }) => {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) throw new TavrikError('API_VALIDATION_FAILED', 'Settings are an object')
  const settings = JSON.stringify({ ...user.settings, ...payload })
  if (settings.length > longest) throw new TavrikError('API_VALIDATION_FAILED', 'The settings are too long')
  return changed(database, user.id, now, () => database.prepare('UPDATE users SET settings = ? WHERE id = ?').run(settings, user.id))
})
