/** Task-like entries, the same on every machine and in the browser, so that figures compare. */
import { makeRandom } from '#shared/utils/random'

export const stages = ['Idea', 'Ready', 'Doing', 'Review', 'Done'] as const

export interface PlainEntry {
  id: string
  title: string
  stage: string
  persons: string[]
  due: string | null
  number: number
  created: string
  updated: string
}

const verbs = 'Check Send Plan Write Fix Order Review Ask Move Draft Book Test Clean Renew Count Call'.split(' ')
const things =
  'budget contract newsletter poster server workshop brochure website office printer festival travel catalogue garden kitchen training survey report meeting banner café Übergabe Łódź Київ'.split(
    ' ',
  )
/**
 * The comma at the end leaves an empty last purpose. Titles that draw it end with their number,
 * once trimmed.
 */
const purposes = 'for the team,for spring,before the fair,with the agency,again,in the new building,for Anna,'.split(
  ',',
)
/**
 * A fixed day instead of today, or the dates would change with the day of the run.
 */
const start = Date.UTC(2025, 0, 1)
const day = 86_400_000

/**
 * The same seed gives the same entries, and a smaller count gives the beginning of a larger one.
 * The random numbers are drawn in the order of the code, so a draw that is added, removed or moved
 * changes all that follow it.
 */
export function entries(count = 100_000, seed = 1): PlainEntry[] {
  const { below, pick, next, uuid } = makeRandom(seed)
  return Array.from({ length: count }, () => {
    const created = start + below(365 * day)
    // Eight titles in a hundred hold the word that the measurements look for.
    const thing = next() < 0.08 ? 'invoice' : pick(things)
    // Numbers come in quarters, which floating point holds exactly: a draw of 7 gives 1.75.
    return {
      id: uuid(),
      title: `${pick(verbs)} ${thing} ${below(1000)} ${pick(purposes)}`.trim(),
      stage: pick(stages),
      persons: Array.from({ length: below(3) }, () => `person-${below(40) + 1}`),
      due: next() < 0.3 ? null : new Date(created + below(90 * day)).toISOString().slice(0, 10),
      number: below(10_000) / 4,
      created: new Date(created).toISOString(),
      updated: new Date(created + below(60 * day)).toISOString(),
    }
  })
}
