import { escapeRegExp } from 'es-toolkit'
import { readSearchedText } from './searched-text'

/**
 * Makes what says how close a text is to what somebody types: 0 where it is called just so, 1 where a word begins with it,
 * else 2. Enter takes the first that is found: "In" gave a task to Hugo Lemoine, not to Inès.
 */
export function compileDistance(typed: string): (text: string | null | undefined) => number {
  const wanted = typed.trim().toLowerCase()
  const begins = new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(wanted)}`, 'u')
  return text => {
    const read = text ? readSearchedText(text)(wanted) : ''
    return read === wanted ? 0 : begins.test(read) ? 1 : 2
  }
}
