import { once } from 'es-toolkit'
import { spend } from '../utils/effort'

/** Replacing one takes about 10 nanoseconds. */
const lettersPerStep = 10
/** As many as one call may have arguments. */
const lettersPerCall = 4096

/**
 * Replaces each letter by what `readOthers` names for it, if anything. By a table that is made once: texts can be long, and
 * a function that is called for each letter takes thirty times as long.
 */
export function makeLetterReplacer(
  readOthers: () => Iterable<readonly [letter: string, other: string]>,
): (text: string) => string {
  const openTable = once(() => {
    const codes = Uint16Array.from({ length: 0x10000 }, (_, code) => code)
    const longer = new Map<number, string>()
    for (const [letter, other] of readOthers()) {
      const code = letter.charCodeAt(0)
      codes[code] = other.length === 1 ? other.charCodeAt(0) : 0
      if (other.length !== 1) longer.set(code, other)
    }
    return { codes, longer }
  })
  return text => {
    spend(text.length / lettersPerStep)
    const { codes, longer } = openTable()
    let written = ''
    let part: number[] = []
    for (let at = 0; at < text.length; at++) {
      const code = text.charCodeAt(at)
      const other = codes[code]
      if (other) part.push(other)
      else for (const letter of longer.get(code) ?? '\0') part.push(letter.charCodeAt(0))
      if (part.length < lettersPerCall) continue
      written += String.fromCharCode(...part)
      part = []
    }
    return written + String.fromCharCode(...part)
  }
}
