import type { NewEntry } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import { readValue } from '../field-view'

type WithCategories = Pick<ListElement, 'uuid' | 'elementData'>

/** The field's categories with these ids, in the order of the ids. One that is gone for good is left out. */
export function findCategories({ elementData }: WithCategories, ids: readonly number[] | null | undefined): Category[] {
  const all = elementData?.predefinedCategories ?? []
  return (ids ?? []).flatMap(id => all.find(category => category.id === id) ?? [])
}

export const getCategories = ({ entry, element }: { entry: NewEntry; element: WithCategories }): Category[] =>
  findCategories(element, readValue(entry, element, 'categories'))

/** What can still be chosen, in the field's order. `held`: the uuids of those that are chosen already. */
export const findOfferedCategories = ({ elementData }: WithCategories, held?: ReadonlySet<string>): Category[] =>
  (elementData?.predefinedCategories ?? []).filter(({ uuid, deprecated_at }) => !deprecated_at || held?.has(uuid))
