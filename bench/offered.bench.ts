/** Presses what the screens offer to each of eight people. A sample of it is `journeys/offered.test.ts`. */
import { join } from 'node:path'
import { chromium } from 'playwright'
import { type OfferedPerson, people } from '../journeys/offered/people'
import { pressAll } from '../journeys/offered/press'
import { findTestChromium } from '../scripts/chromium.mjs'
import { build } from '../scripts/prepare.mjs'
import type { Figure } from './measure'

const atOnce = 2

/**
 * `npm run bench -- offered`, which takes hours. `npm run bench -- offered 100 reader restricted-to-some-fields` makes a
 * hundred presses as each of these two.
 */
export default async function offered(given: string[]): Promise<Figure[]> {
  const most = given.map(Number).find(Number.isFinite)
  const chosen = given
    .filter(name => !Number.isFinite(Number(name)))
    .map(name => name.replaceAll('-', ' ') as OfferedPerson)
  const unknown = chosen.find(name => !people.includes(name))
  if (unknown) throw new Error(`There is no ${unknown}. There are ${people.join(', ')}`)
  const client = join(build(), 'client')
  const browser = await chromium.launch({ executablePath: findTestChromium() })
  const figures: Figure[] = []
  const waiting = chosen.length ? chosen : [...people]
  async function pressForNext(): Promise<void> {
    for (let person = waiting.shift(); person; person = waiting.shift()) {
      // As it comes: nobody waits for hours to see what was refused first.
      const note = (refusal: string) => console.log(`${person}  ${refusal}`)
      const { pressed, refusals } = await pressAll(browser, client, person, { most, note })
      const name = person.replaceAll(' ', '-')
      figures.push({ name: `${name}-pressed`, value: pressed }, { name: `${name}-refused`, value: refusals.length })
    }
  }
  await Promise.all(Array.from({ length: atOnce }, pressForNext))
  await browser.close()
  return figures
}
