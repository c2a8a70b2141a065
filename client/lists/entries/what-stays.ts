/** What entries lose on their way to a list that has no place for it. */
import { difference, uniq } from 'es-toolkit'
import { joinNames, joinSentences, text } from '#client/core'
import { faceOf } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { ElementMapSuggestions } from '#contract/list-exchange'
import type { Category, List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { findUnmatchedCategories, holdOne } from '#shared/elements/match-categories'
import { getNonEmptyElements } from '../open-list/entry-helpers'

interface LostValues {
  /** Labels that the fields over there lack. */
  labels: readonly string[]
  /** People and labels for which these have no room. */
  surplus: readonly string[]
}

/** By their names. */
export function findLostValues(
  map: Readonly<Record<string, string | null>>,
  sources: readonly ListElement[],
  targets: readonly ListElement[],
  entries: readonly ListEntry[],
): LostValues {
  const pairs = sources.flatMap(source => {
    const target = targets.find(({ uuid }) => uuid === map[source.uuid])
    return target ? [{ source, target }] : []
  })
  const labels = pairs.flatMap(({ source, target }) => {
    const used = new Set(entries.flatMap(entry => entry[`${source.uuid}_categories`] ?? []))
    return findUnmatchedCategories(source, target).filter(({ id }) => id !== undefined && used.has(id))
  })
  const surplus = pairs.flatMap(({ source, target }) => {
    const unmatched = new Set(findUnmatchedCategories(source, target).map(({ id }) => id))
    return entries.flatMap(entry => {
      const people = entry[`${source.uuid}_persons_sort`]?.map(person => faceOf(person as PublicUser).name) ?? []
      const labels = (entry[`${source.uuid}_categories_sort`] ?? []) as readonly Category[]
      const names = [...people, ...labels.flatMap(({ id, name }) => (unmatched.has(id) ? [] : name))]
      return difference(names, holdOne(target, names))
    })
  })
  return { labels: uniq(labels.map(({ name }) => name)), surplus: uniq(surplus) }
}

const maxNames = 10
const sayNames = (names: readonly string[]) =>
  joinNames(names.length > maxNames ? [...names.slice(0, maxNames), '…'] : names)
/** Empty where all go along. */
export const explainLostValues = ({ labels, surplus }: LostValues): string =>
  joinSentences([
    labels.length > 0 && text('MOVE_ENTRIES.LABELS_STAY', { labels: sayNames(labels) }),
    surplus.length > 0 && text('MOVE_ENTRIES.ONE_HAS_ROOM', { names: sayNames(surplus) }),
  ])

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
  return joinSentences([
    left.length > 0 && text('MOVE_ENTRIES.VALUES_STAY', { list, fields: joinNames(left.map(({ name }) => name)) }),
    explainLostValues(findLostValues(map, written, targetListElements, [entry])),
  ])
}
