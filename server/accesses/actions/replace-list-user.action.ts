/*
 * Puts one person in the place of another throughout a list. The replacement first gets an access
 * with the same role, unless they have one; then the entries and the templates of recurrence rules
 * are rewritten, and last the replaced person's access ends. Both rewrites use the same function
 * made by openReplacing, which returns just the changed values.
 */
import { uniq } from 'es-toolkit'
import type { EntryValues } from '#contract/entries'
import { neededRights } from '#contract/rights'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { ActionCall, ResourceChange } from '../../action'
import { heldLists } from '../../entries/held-lists'
import { recurrenceRules } from '../../recurrence/rules'
import { requireRight } from '../../rights/rights'
import { addAccess, endAccess } from '../accesses'
import { getAccount } from '../persons'
import { findAccessOf } from '../records'
import { readRestrictions } from '../rules'
import { checkAdmission, defineAccessAction } from '../sharing'

type Call = ActionCall<'REPLACE_LIST_USER'>

/** Makes what tells the values in which this person is replaced, if they stand in any. */
function openReplacing({ database, identifiers: { listId }, payload: { userId, replacementUserId } }: Call) {
  const keys = heldLists(database)
    .open(listId)
    .elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
    .map(({ uuid }) => `${uuid}_persons` as const)
  return (values: EntryValues): EntryValues | undefined => {
    const named = keys.filter(key => values[key]?.includes(userId))
    // The replacement may already stand beside the replaced person, hence uniq: with userId 4 and
    // replacement 7, [4, 7, 9] becomes [7, 7, 9] and then [7, 9].
    const replaced = named.map(key => [
      key,
      uniq(values[key]?.map(id => (id === userId ? replacementUserId : id)) ?? []),
    ])
    return named.length ? Object.fromEntries(replaced) : undefined
  }
}

function replaceInEntries(call: Call): void {
  const { listId } = call.identifiers
  const replace = openReplacing(call)
  // The entries are copied into an array first, because UPDATE_LIST_ENTRY acts on the same list
  // while the loop runs.
  for (const entry of [...heldLists(call.database).open(listId).values()]) {
    const values = entry.deprecated_at ? undefined : replace(entry)
    if (values) call.act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, values)
  }
}

/** The next dates of a series are handed over with the present one. */
function replaceInSeries(call: Call): ResourceChange[] {
  const { database, now, identifiers } = call
  const replace = openReplacing(call)
  return recurrenceRules
    .findAll(database, 'listId = ? AND deprecated_at IS NULL', identifiers.listId)
    .flatMap(before => {
      const values = replace(before.template)
      if (!values) return []
      // replace returns only the fields in which the person stood, so the rest of the template has
      // to be spread in first or it would be lost.
      const template = { ...before.template, ...values }
      const after = recurrenceRules.change(database, before.id, { template, updated_at: now })
      return { resource: 'RECURRENCE_RULE' as const, before, after }
    })
}

export default defineAccessAction('REPLACE_LIST_USER', (call, place, { userId, replacementUserId }) => {
  const { database } = call
  requireRight(call, place, neededRights.REPLACE_LIST_USER)
  const replaced = findAccessOf(database, place, userId)
  if (!replaced) throw new TavrikError('NOT_FOUND')
  // An owner cannot be replaced this way, as the replacement would take over the role and the
  // ownership with it.
  if (replaced.roleId === 'listOwner') throw new TavrikError('FORBIDDEN')
  // Replacing somebody by themselves must stop here: they would count as a member already, and the
  // last step would then end their own access.
  if (userId === replacementUserId) return []

  const changes: ResourceChange[] = []
  // Who is a member already keeps their own role.
  if (!findAccessOf(database, place, getAccount(database, replacementUserId).id)) {
    // Admission is checked only for somebody new to the list, and before anything is written.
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
  // The array is evaluated from left to right, so the series are rewritten before the old access
  // ends. Entry updates run through call.act and are not among the changes returned here.
  return [...changes, ...replaceInSeries(call), endAccess(call, replaced)]
})
