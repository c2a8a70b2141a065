import 'temporal-polyfill/global'
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllEnvs())

test.each(['Europe/Berlin', 'America/New_York', 'Australia/Sydney', 'Africa/Cairo'])(
  'a server in %s answers as everybody does',
  async zone => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    vi.stubEnv('TZ', zone)
    // The device's zone is remembered for a second.
    vi.resetModules()
    const { expectedEverywhere, foundEverywhere } = await import('./everywhere.cases')
    expect(foundEverywhere()).toEqual(expectedEverywhere())
  },
)
