/** Whose rights decide where references lead: those of who writes them, or of who has led their field there. */
import type { ListElement } from '#contract/lists'
import type { Database } from '../runtime'
import { actingFor } from './lent'
import { findRight, listTarget, permits, type ReadContext } from './rights'

export function mayReferTo(from: ReadContext, listId: number): boolean {
  const right = findRight(from, listTarget(listId))
  return permits(right, 'getListEntries') || permits(right, 'createListEntries')
}

export function mayAuthorRefer(
  database: Database,
  { id, elementData }: Pick<ListElement, 'id' | 'elementData'>,
): boolean {
  const { userId, childList } = elementData ?? {}
  return (
    childList !== undefined &&
    mayReferTo({ database, caller: actingFor(database, userId, 'elementId', id) }, childList.id)
  )
}
