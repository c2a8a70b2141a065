import { maxBy } from 'es-toolkit'
import { toPlainText } from '#client/controls'
import type { ListEntry } from '#contract/entries'
import { toSearchPattern } from '#shared/search/searched-text'

/** What people read of the records that a value names, by the end of its key. */
const namesOfRecords = {
  _categories_sort: 'name',
  _persons_sort: 'displayname',
  _references_sort: 'displayString',
  _filesData: 'fileName',
} as const
/** In characters: what is read before the word that was found. */
const leadIn = 30

/** The part of an entry's texts, or of the names in its fields, that has most of the words. Undefined where its title holds one. */
export function findText(entry: ListEntry, words: readonly string[]): string | undefined {
  const wanted = words.filter(Boolean).map(word => new RegExp(toSearchPattern(word), 'i'))
  const positionsIn = (text: string) => wanted.map(word => text.search(word)).filter(at => at >= 0)
  if (!wanted.length || positionsIn(entry.displayString ?? '').length) return undefined
  const values = entry as unknown as Record<string, unknown>
  const texts = Object.keys(values)
    .filter(key => key.endsWith('_text') && typeof values[key] === 'string')
    .map(key => toPlainText(values[key] as string, values[`${key}Type`] as never))
  const names = Object.entries(namesOfRecords).flatMap(([end, name]) =>
    Object.keys(values)
      .filter(key => key.endsWith(end))
      .map(key => ((values[key] ?? []) as readonly Record<string, unknown>[]).map(record => record[name]).join(', ')),
  )
  const checklists = entry.checklists?.flatMap(({ items }) => items.map(({ text }) => text)) ?? []
  const found = maxBy(
    [...texts, ...names, ...checklists].map(text => ({ text, positions: positionsIn(text) })),
    ({ positions }) => positions.length,
  )
  if (!found?.positions.length) return undefined
  const { text } = found
  const at = Math.min(...found.positions)
  // From the beginning of a word on.
  const start = at > leadIn ? text.indexOf(' ', at - leadIn) + 1 : 0
  return (start > 0 && start <= at ? `… ${text.slice(start)}` : text).slice(0, 200)
}
