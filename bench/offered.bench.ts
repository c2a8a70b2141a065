/** Presses everything that the screens offer to each of eight people. A sample of it is `journeys/offered.test.ts`. */
import { join } from 'node:path'
import { chromium } from 'playwright'
import { type Person, people } from '../journeys/offered/people'
import { pressAll } from '../journeys/offered/press'
import { findChromium } from '../scripts/chromium.mjs'
import { build } from '../scripts/prepare.mjs'
import type { Figure } from './measure'

/** `npm run bench -- offered`, or for some of them only: `npm run bench -- offered reader member`. */
export default async function offered(...given: string[]): Promise<Figure[]> {
  const client = join(build(), 'client')
  const browser = await chromium.launch({ executablePath: findChromium() })
  const figures: Figure[] = []
  for (const person of given.length ? (given as Person[]) : people) {
    const { pressed, refusals } = await pressAll(browser, client, person)
    for (const { path, request } of refusals) console.log(`${person}  ${path}\n  ${request}`)
    const name = person.replace(/ /g, '-')
    figures.push({ name: `${name}-pressed`, value: pressed }, { name: `${name}-refused`, value: refusals.length })
  }
  await browser.close()
  return figures
}
