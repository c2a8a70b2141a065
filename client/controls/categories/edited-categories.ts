/**
 * The categories of a field while somebody edits them. Each function answers with a new list; nothing is saved.
 * Always true: a category that the server knows is archived, never taken out, and the places are those on the screen.
 */
import { isEqual, pickBy } from 'es-toolkit'
import type { Category } from '#contract/lists'

export const isShown = ({ deprecated_at }: Category): boolean => !deprecated_at

export const changeCategory = (
  categories: readonly Category[],
  uuid: string,
  changes: Partial<Pick<Category, 'name' | 'colorHex'>>,
): Category[] => categories.map(category => (category.uuid === uuid ? { ...category, ...changes } : category))

export const removeCategory = (categories: readonly Category[], uuid: string, now: string): Category[] =>
  categories.flatMap(category => {
    if (category.uuid !== uuid) return category
    return category.id === undefined ? [] : { ...category, deprecated_at: now }
  })

/** Archived ones come last: nobody sees where they stand. */
export const orderCategories = (categories: readonly Category[], shown: readonly Category[]): Category[] =>
  [...shown, ...categories.filter(category => !isShown(category))].map((category, index) => ({
    ...category,
    sortOrder: index + 1,
  }))

/** One name a line; empty lines don't count. */
export const readNames = (pasted: string): string[] =>
  pasted
    .split(/\r\n?|\n/)
    .map(line => line.trim())
    .filter(Boolean)

const byUuid = (categories: readonly Category[]) => new Map(categories.map(each => [each.uuid, each]))

function mergeCategory(old?: Category, mine?: Category, theirs?: Category): Category | undefined {
  if (!old) return mine ? { ...theirs, ...mine } : theirs
  return mine && theirs && { ...theirs, ...pickBy(mine, (value, key) => value !== old[key]) }
}

/**
 * What is to be saved when the field has changed since the editing began: the user's own changes, on top of those of
 * others. Nobody's rename, removal or order is undone by somebody who did not touch it.
 */
export function rebaseCategories(
  before: readonly Category[],
  edited: readonly Category[],
  current: readonly Category[],
): Category[] {
  const old = byUuid(before)
  const mine = byUuid(edited)
  const theirs = byUuid(current)
  const placesBefore = before.filter(({ uuid }) => mine.has(uuid)).map(({ uuid }) => uuid)
  const places = edited.filter(({ uuid }) => old.has(uuid)).map(({ uuid }) => uuid)
  const inOrder = isEqual(placesBefore, places) ? [...current, ...edited] : [...edited, ...current]
  return [...new Set(inOrder.map(({ uuid }) => uuid))].flatMap(
    uuid => mergeCategory(old.get(uuid), mine.get(uuid), theirs.get(uuid)) ?? [],
  )
}
