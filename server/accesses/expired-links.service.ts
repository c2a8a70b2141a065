/** A link with a password that ends closes the screens that it opened, at that moment. */
import { findRecords } from '../lists/records'
import { defineWorker } from '../worker'

/** In milliseconds: by then a link is known that was made to end soon. */
const maxSleepMs = 10_000

const endOf = `json_extract(providerData, '$.expires_at')`
const ending = `provider = 'password' AND deprecated_at IS NULL AND ${endOf} > ?`
const timeOf = (moment: number) => new Date(moment).toISOString()

export default defineWorker({
  about: 'Links that have ended',
  next({ database }, { doneAt }) {
    const { next } = database
      .prepare(`SELECT MIN(${endOf}) AS next FROM accesses WHERE ${ending}`)
      .get(timeOf(doneAt)) as { next: string | null }
    const end = next ? Date.parse(next) : Number.POSITIVE_INFINITY
    return [{ key: 'ended', at: Math.min(end, doneAt + maxSleepMs), since: timeOf(doneAt) }]
  },
  async work({ since }, { runtime: { database, tell } }) {
    for (const access of findRecords(database, 'accesses', `${ending} AND ${endOf} <= ?`, since, timeOf(Date.now())))
      tell.visitors(access, {
        messagetype: 'sync',
        modelName: 'accesses',
      })
  },
})
