/** What entries lose on their way to a list that has no place for it. */
import { uniq } from 'es-toolkit'
import { joinNames, joinSentences, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ElementMapSuggestions } from '#contract/list-exchange'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { findUnmatchedCategories } from '#shared/elements/match-categories'
import { getNonEmptyElements } from '../open-list/entry-helpers'

/** The names of the labels that these entries have and the fields over there lack. */
export function findLostLabels(
  map: Readonly<Record<string, string | null>>,
  sources: readonly ListElement[],
  targets: readonly ListElement[],
  entries: readonly ListEntry[],
): readonly string[] {
  const targetOf = new Map(targets.map(target => [target.uuid, target]))
  const lost = sources.flatMap(source => {
    const target = targetOf.get(map[source.uuid] ?? '')
    if (!target) return []
    const used = new Set(entries.flatMap(entry => entry[`${source.uuid}_categories`] ?? []))
    return findUnmatchedCategories(source, target).filter(({ id }) => id !== undefined && used.has(id))
  })
  return uniq(lost.map(({ name }) => name))
}

/** Empty where all that somebody has written goes along. What formulas work out follows from the rest. */
export function explainWhatStays(
  entry: ListEntry,
  { suggestionsMap: map, sourceListElements, targetListElements }: ElementMapSuggestions,
  { name: list }: List,
): string {
  const targets = new Set(targetListElements.map(({ uuid }) => uuid))
  const written = sourceListElements.filter(
    element => !elementcategoriesById[element.elementcategory].isStatic && !hasFormula(element),
  )
  const left = getNonEmptyElements(written, entry).filter(
    ({ uuid }) => !targets.has(map[uuid] ?? '') && entry[`${uuid}_checked`] !== false,
  )
  const labels = findLostLabels(map, written, targetListElements, [entry])
  return joinSentences([
    left.length > 0 && text('MOVE_ENTRIES.VALUES_STAY', { list, fields: joinNames(left.map(({ name }) => name)) }),
    labels.length > 0 && text('MOVE_ENTRIES.LABELS_STAY', { labels: joinNames(labels) }),
  ])
}
