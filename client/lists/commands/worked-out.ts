import { uniq } from 'es-toolkit'
import { type Injector, ifRefused, peek } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { isPaired } from '#shared/elements/elements'
import { findTellingElements, getReferencedListIdFromElement } from '#shared/expressions/formulas'
import { controlsOf } from '#shared/forms/pages'
import { readStoredPages } from '#shared/forms/stored'
import { viewTypes } from '#shared/views/view-types'

/** Of more lists nobody reads the names. */
const maxLists = 20

/** Whoever does not see that list has nothing of it to lose. */
const noneWhereHidden = ifRefused([])

/** The fields of a list, and of those that are linked with it from both sides, be it by way of others. */
export async function loadLinkedElements(injector: Injector, listId: number): Promise<ListElement[]> {
  const store = injector.get('TavrikStore')
  const listIds = new Set([listId])
  const found: ListElement[] = []
  for (const id of listIds) {
    const elements = await store.elements({ listId: id }).load().catch(noneWhereHidden)
    found.push(...elements)
    for (const element of elements) {
      const other = getReferencedListIdFromElement(element)
      if (other !== undefined && isPaired(element) && listIds.size < maxLists) listIds.add(other)
    }
  }
  return found
}

/** The forms of other lists that let people choose from this one: "Orders / Feedback". */
export async function findFormsOffering(injector: Injector, listId: number): Promise<string[]> {
  const elements = await loadLinkedElements(injector, listId)
  const asked = elements.filter(
    element => element.listId !== listId && getReferencedListIdFromElement(element) === listId,
  )
  const lists = peek(injector.get('WorkspacesAndListsLiveCache').allListsById$)
  const found = await Promise.all(
    uniq(asked.map(element => element.listId)).map(async other => {
      const views = await injector.get('TavrikStore').listViews({ listId: other }).load().catch(noneWhereHidden)
      const asks = ({ type, settings }: ListView) =>
        type === viewTypes.FORM &&
        controlsOf(readStoredPages(settings.pages)).some(({ elementId }) => asked.some(({ id }) => id === elementId))
      return views.filter(asks).map(({ name }) => `${lists[other]?.name} / ${name}`)
    }),
  )
  return found.flat()
}

/**
 * What is worked out from a field in this and in other lists: "Cost", "Orders / Margin". It goes on without a field that is
 * archived, and would show other results without a word.
 */
export async function findWorkedOut(
  injector: Injector,
  { listId, uuid }: Pick<ListElement, 'listId' | 'uuid'>,
): Promise<string[]> {
  const elements = await loadLinkedElements(injector, listId)
  return nameWorkedOut(injector, { listId, elements, from: elements.filter(element => element.uuid === uuid) })
}

/** `elements`: those of the list and of others that are linked with it. */
export const nameWorkedOut = (
  injector: Injector,
  { listId, elements, from }: { listId: number; elements: readonly ListElement[]; from: readonly ListElement[] },
): string[] => nameWithLists(injector, listId, findTellingElements(new Set(from.map(({ uuid }) => uuid)), elements))

/** Those of other lists bear the name of theirs: "Orders / Margin". */
export function nameWithLists(injector: Injector, listId: number, elements: readonly ListElement[]): string[] {
  const lists = peek(injector.get('WorkspacesAndListsLiveCache').allListsById$)
  return elements.map(element =>
    element.listId === listId ? element.name : `${lists[element.listId]?.name} / ${element.name}`,
  )
}
