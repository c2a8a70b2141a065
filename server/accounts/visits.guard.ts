import { log } from '../log'
import { defineGuard } from '../routes'
import { defineService } from '../service'

/** In milliseconds. Not with every request: reading must not wait for the disk. */
const pause = 10 * 60_000
const maxNoted = 100_000
const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10)

/** By session. */
const lastNoted = defineService(() => new Map<number, number>())

/** Notes that a session is in use, and on which days people use their accounts. */
export default defineGuard(({ runtime, database, caller: { user, delegate, sessionId } }) => {
  if (!sessionId) return
  const noted = lastNoted(runtime)
  const now = Date.now()
  const last = noted.get(sessionId) ?? 0
  if (now - last < pause && dayOf(now) === dayOf(last)) return
  if (noted.size >= maxNoted) noted.clear()
  noted.set(sessionId, now)
  try {
    database.prepare('UPDATE sessions SET used_at = ? WHERE id = ?').run(now, sessionId)
    if (!user || delegate) return
    database
      .prepare(
        'INSERT INTO activeDays (userId, day, last_at) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET last_at = excluded.last_at',
      )
      .run(user.id, dayOf(now), new Date(now).toISOString())
  } catch (error) {
    // On a full disk people can still read.
    log('Days of use', error)
  }
})
