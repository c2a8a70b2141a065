import { chunk, uniq } from 'es-toolkit'
import type { Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { findNamed, listPossibleNames } from '#shared/exchange/cells'
import { canFillFromFile, type FindEntries } from '#shared/exchange/read-for-field'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { foldName } from '#shared/text/fold-name'
import { findChildList } from './find-child-list'

/** Each is compared with every entry of the list. */
const maxNames = 2000
const namesPerRequest = 200

/** Where existing entries can be chosen: in some fields they are only made. */
export const takesNamesOfEntries = (element: ListElement): boolean =>
  element.elementcategory === elementcategoriesByName.References.id && canFillFromFile(element)

export function makeEntryFinder(entries: readonly { uuid: string; displayString?: string | null }[]): FindEntries {
  const uuids = new Map<string, string | null>()
  for (const { uuid, displayString } of entries) {
    const key = foldName(displayString ?? '')
    if (key) uuids.set(key, uuids.has(key) ? null : uuid)
  }
  return cell => {
    const found = findNamed(cell, name => uuids.get(foldName(name)))
    return found?.every(uuid => uuid !== null) ? uniq(found) : undefined
  }
}

/** Finds the entries, of those that the user sees in the list of the field, whose names stand in cells from elsewhere. */
export async function loadEntryFinder(
  scope: Scope,
  element: ListElement,
  pasted: readonly string[],
): Promise<FindEntries> {
  const names = uniq(pasted.flatMap(listPossibleNames).map(foldName))
  const wanted = names.filter(Boolean).slice(0, maxNames)
  const store = scope.service('TavrikStore')
  const { id: listId } = await findChildList(scope, element)
  const listElements = await store.elements({ listId }).load()
  const title = listElements.find(({ isPrimary }) => isPrimary)
  if (title?.id === undefined) return () => undefined
  const { id: elementId } = title
  const { term, filterTree } = makeFilterTreeBuilder({ listElements })
  const isCalled = (name: string) => term({ elementId, modus: filterTermModi.EQUALS, value: name })
  const found = await Promise.all(
    chunk(wanted, namesPerRequest).map(some =>
      store.entries({ listId }).loadAll({ filter: filterTree({ operator: 'OR', terms: some.map(isCalled) }) }),
    ),
  )
  return makeEntryFinder(found.flat())
}
