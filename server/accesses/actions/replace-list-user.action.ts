import { neededRights } from '#contract/rights'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { ActionCall, ResourceChange } from '../../action'
import { heldLists } from '../../entries/held-lists'
import { requireRight } from '../../rights/rights'
import { addAccess, endAccess } from '../accesses'
import { getAccount } from '../persons'
import { findAccessOf } from '../records'
import { readRestrictions } from '../rules'
import { checkAdmission, defineAccessAction } from '../sharing'

function replaceInEntries({
  database,
  act,
  identifiers: { listId },
  payload: { userId, replacementUserId },
}: ActionCall<'REPLACE_LIST_USER'>): void {
  const list = heldLists(database).open(listId)
  const keys = list.elements
    .filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
    .map(({ uuid }) => `${uuid}_persons` as const)
  for (const entry of [...list.values()]) {
    const named = keys.filter(key => entry[key]?.includes(userId))
    if (!named.length || entry.deprecated_at) continue
    const values = named.map(key => [
      key,
      [...new Set(entry[key]?.map(id => (id === userId ? replacementUserId : id)))],
    ])
    act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, Object.fromEntries(values))
  }
}

export default defineAccessAction('REPLACE_LIST_USER', (call, place, { userId, replacementUserId }) => {
  const { database } = call
  requireRight(call, place, neededRights.REPLACE_LIST_USER)
  const replaced = findAccessOf(database, place, userId)
  if (!replaced) throw new TavrikError('NOT_FOUND')
  if (replaced.roleId === 'listOwner') throw new TavrikError('FORBIDDEN')
  if (userId === replacementUserId) return []

  const changes: ResourceChange[] = []
  // Who is a member already keeps their own role.
  if (!findAccessOf(database, place, getAccount(database, replacementUserId).id)) {
    checkAdmission(database, place, replacementUserId)
    const { roleId } = replaced
    changes.push({
      resource: 'ACCESS',
      after: addAccess(call, place, {
        userId: replacementUserId,
        roleId,
        ...readRestrictions(place, roleId, replaced),
      }),
    })
  }
  replaceInEntries(call)
  return [...changes, endAccess(call, replaced)]
})
