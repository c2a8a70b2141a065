/** A link with a password that ends closes the screens that it opened, at that moment. */
import type { Access } from '#contract/accesses'
import { findRecords } from '../lists/records'
import { log } from '../log'
import { defineService } from '../service'

/** In milliseconds: by then a link is known that was made to end soon. */
const maxSleepMs = 10_000

const endOf = `json_extract(providerData, '$.expires_at')`
const ending = `provider = 'password' AND deprecated_at IS NULL AND ${endOf} > ?`

export default defineService(({ database, tell, own }) => {
  let timer: NodeJS.Timeout | undefined
  let looked = new Date().toISOString()

  function look(): void {
    const now = new Date().toISOString()
    try {
      for (const access of findRecords(database, 'accesses', `${ending} AND ${endOf} <= ?`, looked, now))
        tell.visitors(access as Pick<Access, 'uuid' | 'provider' | 'resourceId'>, {
          messagetype: 'sync',
          modelName: 'accesses',
        })
      looked = now
    } catch (error) {
      log('Links that have ended', error)
    }
    const { next } = database.prepare(`SELECT MIN(${endOf}) AS next FROM accesses WHERE ${ending}`).get(now) as {
      next: string | null
    }
    const left = next ? Date.parse(next) - Date.now() : maxSleepMs
    timer = setTimeout(look, Math.min(Math.max(left, 1), maxSleepMs))
  }
  look()
  own(() => clearTimeout(timer))
})
