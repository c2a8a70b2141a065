import { uniq } from 'es-toolkit'
import type { Category, ListElement } from '#contract/lists'
import { foldName } from '../text/fold-name'
import { findCategory } from './find-category'

type Field = Pick<ListElement, 'elementData'>
const liveOf = ({ elementData }: Field) =>
  (elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at)

/** The same stage or label in another field: by its role, else by its name. Of several the first. */
function matchCategories(from: Field, to: Field): (id: number) => number | undefined {
  const others = liveOf(to).reverse()
  const byRole = new Map(others.map(({ resourceRole, id }) => [resourceRole, id]))
  const byName = new Map(others.map(({ name, id }) => [foldName(name), id]))
  return id => {
    const category = findCategory(from, id)
    const same = category?.resourceRole && byRole.get(category.resourceRole)
    return same || (category && byName.get(foldName(category.name)))
  }
}

/** People and labels alike: a field for one keeps whoever was named last. */
export const holdOne = <Id>({ elementData }: Field, ids: readonly Id[]): readonly Id[] =>
  elementData?.multiple === false ? ids.slice(-1) : ids

/** What becomes of an entry's labels in another field. One without a counterpart stays behind. */
export function translateCategories(from: Field, to: Field): (ids: readonly number[]) => readonly number[] {
  const match = matchCategories(from, to)
  return ids => holdOne(to, uniq(ids.flatMap(id => match(id) ?? [])))
}

/** Those that entries lose on their way from one field to the other. Some still have what was taken out of the field. */
export function findUnmatchedCategories(from: Field, to: Field): readonly Category[] {
  const match = matchCategories(from, to)
  return (from.elementData?.predefinedCategories ?? []).filter(({ id }) => id !== undefined && match(id) === undefined)
}
