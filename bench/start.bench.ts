/**
 * How much the first screens weigh, and how soon home is back. `npm run bench -- start bytes` or `… again` measures one
 * part; `… bytes each` names every request of one run.
 */
import type { Figure } from './measure'
import { measureHomeAgain } from './start/again'
import { measureBytes } from './start/bytes'

export default async function start([part, detail]: string[]): Promise<Figure[]> {
  return [
    ...(part === 'again' ? [] : await measureBytes(detail === 'each')),
    ...(part === 'bytes' ? [] : await measureHomeAgain()),
  ]
}
