/**
 * The categories of a field while somebody edits them. Each function answers with a new list; nothing is saved.
 * Always true: a category that the server knows is archived, never taken out, and the places are those on the screen.
 */
import type { Category } from '#contract/lists'
import { getColorForNewCategory } from '#shared/formats/colors'
import { createUUID } from '#shared/utils/random'

export const isShown = ({ deprecated_at }: Category): boolean => !deprecated_at

/** New ones stand behind the others. The palette goes on where it has got to, archived categories included. */
export function addCategories(categories: readonly Category[], names: readonly string[]): Category[] {
  const added = names.map((name, index) => ({
    uuid: createUUID(),
    name,
    colorHex: getColorForNewCategory(categories.length + index).colorHex,
    deprecated_at: null,
  }))
  return [...categories, ...added]
}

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

/**
 * What is to be saved when the field has changed since the editing began: the user's own changes, on top of those of
 * others. Nobody's rename or removal is undone by somebody who did not touch that category.
 */
export function rebaseCategories(
  before: readonly Category[],
  edited: readonly Category[],
  current: readonly Category[],
): Category[] {
  const rebased = edited.flatMap((mine): Category | [] => {
    const old = before.find(({ uuid }) => uuid === mine.uuid)
    const theirs = current.find(({ uuid }) => uuid === mine.uuid)
    if (!old) return theirs ? { ...theirs, ...mine } : mine
    if (!theirs) return []
    return {
      ...theirs,
      name: mine.name === old.name ? theirs.name : mine.name,
      colorHex: mine.colorHex === old.colorHex ? theirs.colorHex : mine.colorHex,
      deprecated_at: mine.deprecated_at === old.deprecated_at ? theirs.deprecated_at : mine.deprecated_at,
    }
  })
  const isKnown = ({ uuid }: Category) => edited.some(mine => mine.uuid === uuid)
  const wasTakenOut = ({ uuid }: Category) => before.some(old => old.uuid === uuid)
  return [...rebased, ...current.filter(theirs => !isKnown(theirs) && !wasTakenOut(theirs))]
}
