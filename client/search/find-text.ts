import { toPlainText } from '#client/controls'
import type { ListEntry } from '#contract/entries'

/** In characters: what is read before the word that was found. */
const leadIn = 30

/** The part of an entry's texts where one of the words stands. Undefined where its title holds one. */
export function findText(entry: ListEntry, words: readonly string[]): string | undefined {
  const wanted = words.filter(Boolean).map(word => word.toLowerCase())
  const positionIn = (text: string) => {
    const lower = text.toLowerCase()
    return Math.min(...wanted.map(word => lower.indexOf(word)).map(at => (at < 0 ? Number.POSITIVE_INFINITY : at)))
  }
  if (!wanted.length || positionIn(entry.displayString ?? '') < Number.POSITIVE_INFINITY) return undefined
  const values = entry as unknown as Record<string, unknown>
  const texts = Object.keys(values)
    .filter(key => key.endsWith('_text') && typeof values[key] === 'string')
    .map(key => toPlainText(values[key] as string, values[`${key}Type`] as never))
  const checklists = entry.checklists?.flatMap(({ items }) => items.map(({ text }) => text)) ?? []
  for (const text of [...texts, ...checklists]) {
    const at = positionIn(text)
    if (at === Number.POSITIVE_INFINITY) continue
    // From the beginning of a word on.
    const start = at > leadIn ? text.indexOf(' ', at - leadIn) + 1 : 0
    return (start > 0 && start <= at ? `… ${text.slice(start)}` : text).slice(0, 200)
  }
  return undefined
}
