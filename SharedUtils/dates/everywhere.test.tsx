import { afterAll, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { expectedEverywhere, foundEverywhere } from './everywhere.cases'

const browser = cdp() as unknown as { send(command: string, values: object): Promise<void> }
const travelTo = (timezoneId: string) => browser.send('Emulation.setTimezoneOverride', { timezoneId })
afterAll(() => travelTo(''))

/** Worked out over there: `[zone, found, expected]`. */
const askWorker = () =>
  new Promise(resolve => {
    const worker = new Worker(new URL('./everywhere.worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }) => {
      worker.terminate()
      resolve(data)
    }
  })

test('a page and its worker answer as everybody does, in whatever zone the device is', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let now = performance.now()
  for (const zone of ['Europe/Berlin', 'America/New_York', 'Australia/Sydney']) {
    await travelTo(zone)
    // The device's zone is remembered for a second.
    now += 2000
    vi.spyOn(performance, 'now').mockReturnValue(now)
    expect(Temporal.Now.timeZoneId()).toBe(zone)
    expect(foundEverywhere()).toEqual(expectedEverywhere())
    expect(await askWorker()).toEqual([zone, expectedEverywhere(), expectedEverywhere()])
  }
})
