/*
 * Compares the day arithmetic of `zones` with the device's own Date in four zones, setting TZ and
 * dropping loaded modules before the test imports `zones` afresh.
 */
import 'temporal-polyfill/global'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllEnvs())

describe.each(['Europe/Berlin', 'America/New_York', 'Australia/Sydney', 'Africa/Cairo'])('on a device in %s', zone => {
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    vi.stubEnv('TZ', zone)
    // The device's zone is remembered for a second.
    vi.resetModules()
  })

  test('every day of 14 years begins and ends where the device itself begins and ends it', async () => {
    const { dayAt, getZone, writeDay } = await import('./zones')
    const { startOf, wallClock } = getZone(zone)
    const wrong: string[] = []
    // Days count from 1970, so the first is 1 January 2015.
    for (let day = 16_436; day < 16_436 + 14 * 365; day++) {
      const [year, month, date] = writeDay(day).split('-').map(Number) as [number, number, number]
      const start = new Date(year, month - 1, date).getTime()
      // One millisecond before the start has to belong to the previous day.
      if (startOf(day) !== start || dayAt(wallClock(start)) !== day || dayAt(wallClock(start - 1)) !== day - 1)
        wrong.push(writeDay(day))
    }
    expect(wrong).toEqual([])
  })
})
