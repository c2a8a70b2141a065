import { log } from '../log'
import { defineGuard } from '../routes'
import { defineService } from '../service'

/** In milliseconds. Not with every request: reading must not wait for the disk. */
const pause = 10 * 60_000
const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10)

/** By person. */
const lastNoted = defineService(() => new Map<number, number>())

/** Notes on which days people use their accounts. */
export default defineGuard(({ runtime, database, caller: { user, delegate } }) => {
  if (!user || delegate) return
  const noted = lastNoted(runtime)
  const now = Date.now()
  const last = noted.get(user.id) ?? 0
  if (now - last < pause && dayOf(now) === dayOf(last)) return
  noted.set(user.id, now)
  try {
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
