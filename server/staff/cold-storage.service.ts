/**
 * Cold storage: the lists of an organization leave memory at once, and the organization is marked.
 * Always true: none of a marked organization's lists is in memory. Whoever needs one takes the mark away.
 */
import { idsOf } from '../accesses/records'
import { remembered } from '../core/remembered'
import { heldLists } from '../entries/held-lists'
import { organizations } from '../organizations/records'
import { reader } from '../queries/reader'
import type { AnyCall } from '../routes'
import { defineService } from '../service'

const readFrozen = remembered(
  ['frozenOrganizations'],
  (database, _: 'all') => new Set(idsOf(database, 'SELECT organizationId AS id FROM frozenOrganizations')),
)
const organizationOfList =
  'SELECT organizationId AS id FROM lists JOIN workspaces ON workspaces.id = workspaceId WHERE lists.id = ?'

export default defineService(({ database }) => {
  heldLists(database).onHeld = listId => {
    if (!readFrozen(database, 'all').size) return
    const [organizationId] = idsOf(database, organizationOfList, listId)
    if (organizationId && readFrozen(database, 'all').has(organizationId))
      database.prepare('DELETE FROM frozenOrganizations WHERE organizationId = ?').run(organizationId)
  }
})

export function freeze({ runtime, database, write }: AnyCall, organizationId: number): Promise<void> {
  organizations.get(database, organizationId)
  return write(({ now }) => {
    const listIds = idsOf(
      database,
      'SELECT id FROM lists WHERE workspaceId IN (SELECT id FROM workspaces WHERE organizationId = ?)',
      organizationId,
    )
    heldLists(database).leave(listIds)
    reader(runtime)?.leave(listIds)
    database
      .prepare('INSERT OR REPLACE INTO frozenOrganizations (organizationId, frozen_at) VALUES (?, ?)')
      .run(organizationId, now)
    return { result: undefined }
  })
}

export const unfreeze = ({ database, write }: AnyCall, organizationId: number): Promise<void> =>
  write(() => {
    organizations.get(database, organizationId)
    database.prepare('DELETE FROM frozenOrganizations WHERE organizationId = ?').run(organizationId)
    return { result: undefined }
  })
