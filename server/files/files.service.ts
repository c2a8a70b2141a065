/** Forgets what was taken out of all that named it, and what nothing has named since it was brought. */
import { dayLength } from '#shared/dates/zones'
import { log } from '../log'
import { defineService } from '../service'
import { sweepFiles } from './sweep'

/** So long somebody can take back what they did. */
const keptMs = 30 * dayLength
const lookMs = 60 * 60_000

export default defineService(runtime => {
  const { database, writeAs } = runtime
  const isDue = database.prepare('SELECT 1 FROM fileHolds WHERE released_at < ? LIMIT 1')

  async function forget(): Promise<void> {
    const before = new Date(Date.now() - keptMs).toISOString()
    if (isDue.get(before)) {
      await writeAs({})(() => {
        // Texts may go on naming these: that gives nothing later, either.
        database
          .prepare('UPDATE fileHolds SET released_at = NULL, released_by = NULL WHERE released_at < ? AND isRefused')
          .run(before)
        database.prepare('DELETE FROM fileHolds WHERE released_at < ?').run(before)
        return { result: undefined }
      })
    }
    sweepFiles(runtime)
  }
  const look = () => void forget().catch(error => log('Files that nothing names', error))
  const timer = setInterval(look, lookMs)
  runtime.own(() => clearInterval(timer))
  look()
  return { forget }
})
