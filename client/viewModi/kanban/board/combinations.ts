/**
 * The columns and sections of a board. Each stands for one combination: the ids of the categories or people that its
 * entries hold, all of them and no others. Without any id it takes the entries without a value.
 */
import { intersection, isEqual, sortBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'

export interface Track {
  key: string
  /** In ascending order. */
  ids: readonly number[]
}

export const isOfPeople = ({ elementcategory }: Pick<ListElement, 'elementcategory'>): boolean =>
  elementcategory === elementcategoriesByName.Persons.id

/** Fields by which a board can group. */
export const canMakeColumns = (element: Pick<ListElement, 'elementcategory'>): boolean =>
  element.elementcategory === elementcategoriesByName.Categories.id || isOfPeople(element)

export const valueKeyOf = (element: Pick<ListElement, 'uuid' | 'elementcategory'>) =>
  `${element.uuid}_${isOfPeople(element) ? 'persons' : 'categories'}` as const

export function trackOf(ids: readonly unknown[] | null | undefined): Track {
  const sorted = sortBy((ids ?? []) as number[], [Number])
  return { key: sorted.join('-') || 'none', ids: sorted }
}
/** A board without sections has this one. */
export const onlySection: Track = { key: '', ids: [] }

export const trackOfEntry = (element: ListElement | undefined, entry: ListEntry): Track =>
  element ? trackOf(entry[valueKeyOf(element)] as number[] | undefined) : onlySection

export const keyOfCell = (column: Track, section: Track): string => `${section.key}/${column.key}`

interface TrackSources {
  /** As they stand now, or as somebody has just arranged them. */
  arranged: readonly Track[]
  element: ListElement
  /** Those that hold entries, also ones that the filter hides. */
  filled: readonly Track[]
}

/**
 * As they are to stand. A new category comes last; one that was archived goes, unless entries still hold it. Entries
 * without a value stand first, where their column is new.
 */
export function arrangeTracks({ arranged, element, filled }: TrackSources): Track[] {
  const ofPeople = isOfPeople(element)
  const live = ofPeople
    ? []
    : (element.elementData?.predefinedCategories ?? []).flatMap(({ id, deprecated_at }) =>
        deprecated_at || id === undefined ? [] : trackOf([id]),
      )
  const alive = new Set([...live, ...filled].map(({ key }) => key))
  const staying = arranged.filter(({ key, ids }) => ofPeople || ids.length !== 1 || alive.has(key))
  const known = new Set(staying.map(({ key }) => key))
  const coming = [...live, ...filled].filter(({ key }) => !known.has(key) && known.add(key))
  const withoutValue = coming.filter(({ ids }) => !ids.length)
  return [...withoutValue, ...staying, ...coming.filter(({ ids }) => ids.length)]
}

/** Whether the categories of a field stand in another order than before; new and removed ones don't count. */
export function areReordered(before: ListElement, now: ListElement): boolean {
  const idsOf = ({ elementData }: ListElement) => (elementData?.predefinedCategories ?? []).map(({ id }) => id)
  const [were, are] = [idsOf(before), idsOf(now)]
  return !isEqual(intersection(were, are), intersection(are, were))
}

/** With the moved one at this place among the others. */
export function moveTrack(tracks: readonly Track[], key: string, index: number): Track[] {
  const moved = tracks.filter(track => track.key === key)
  return tracks.filter(track => track.key !== key).toSpliced(index, 0, ...moved)
}
