/** What follows when entries change, and what entries follow when something else does. */
import { isEqual, omit, pick, uniq, uniqBy } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { evaluateSubentryPathsForList } from '#shared/entries/tree'
import { findCollaboratorIds } from '../accesses/collaborators'
import { findConcerned, findPlacedPublicLists, placeOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { findFormulasBy, followCategories, readFormulas } from '../elements/formulas'
import { findUserIds } from '../rights/rights'
import { followReferences, leaveOutdated } from './follow-references'
import { findTurned, followGaps, settingNothingOff } from './gaps'
import { heldLists } from './held-lists'
import { noteLeaving, promptForLeaving, promptForReferences } from './leaving'
import outdatedReferences from './outdated-references.service'
import { changeEntries } from './step'
import { followPredecessors } from './waiting'
import waitingFormulas from './waiting-formulas.service'

const listIdsOf = (changes: readonly ResourceChange[]) =>
  uniqBy(
    changes
      .filter(({ resource }) => resource === 'LIST_ENTRY')
      .map(({ before, after }) => (after ?? before) as ListEntry),
    ({ listId }) => listId,
  ).map(({ listId }) => listId)

/** A field that is new, or shows the places from now on: its entries have none yet. */
const needsPaths = (before: ListElement | undefined, after: ListElement | undefined) =>
  after?.elementcategory === elementcategoriesByName.Subentries.id &&
  !after.deprecated_at &&
  (!before ||
    Boolean(before.deprecated_at) ||
    (after.elementData?.showPath === true && before.elementData?.showPath !== true))

function giveEntriesTheirPlaces({ database, user, now, changes }: Consequence): ResourceChange[] {
  return changes.flatMap(change => {
    if (change.resource !== 'LIST_ELEMENT' || !needsPaths(change.before, change.after)) return []
    const { listId } = change.after as ListElement
    return changeEntries({ database, caller: { user }, now }, step => evaluateSubentryPathsForList(step, listId))
      .changes
  })
}

const formulasReadOf = (element: ListElement | undefined) =>
  element && {
    ...pick(element, ['elementcategory', 'elementData', 'deprecated_at']),
    formulaData: omit(element.formulaData ?? {}, ['gap' as never]),
  }

/**
 * All formulas of these lists. What becomes other than it was sets nothing off: nothing has happened to the entries, and
 * whoever still owes something when the field with the amounts goes has not paid.
 */
function workOut({ database, user, now }: Consequence, listIds: readonly number[]): ResourceChange[] {
  if (!listIds.length) return []
  const outdatedIn = uniq([...listIds, ...findTurned(database, listIds)])
  const { changes } = changeEntries({ database, caller: { user }, now }, step => step.workOut(outdatedIn))
  return [...changes.map(settingNothingOff), ...followGaps({ database, now }, listIds)]
}

/** Other fields, or other categories, give other values to all entries of their lists. */
function followFields(consequence: Consequence): ResourceChange[] {
  const { database, now, changes } = consequence
  const changed = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ELEMENT' && !isEqual(formulasReadOf(before), formulasReadOf(after))
      ? (after ?? before ?? [])
      : [],
  )
  const changedIn = uniq(changed.map(({ listId }) => listId))
  if (!readFormulas(database, changedIn).length) return []
  const followed = followCategories({ database, now }, changedIn)
  const listIds = [...changedIn, ...followed.map(({ after }) => (after as ListElement).listId)]
  const held = heldLists(database)
  // Two changes of one write bear the same time: a list that was opened between them would not notice the second.
  for (const listId of listIds) held.outdateElements(listId)
  return [...followed, ...workOut(consequence, listIds)]
}

/** On these rests who sees a list at all. */
const placeKeys = ['deprecated_at', 'workspaceId', 'visibility'] as const

/** Who gave a field a formula may see more or less than before of what it reads in other lists, or one of these is gone. */
function followAccesses(consequence: Consequence): ResourceChange[] {
  const { database, changes } = consequence
  const userIds = findConcerned(database, changes)
  const placed = new Set([
    ...findPlacedPublicLists(changes),
    ...changes.flatMap(({ resource, before, after }) =>
      resource === 'LIST' && before && placeKeys.some(key => before[key] !== after?.[key]) ? before.id : [],
    ),
  ])
  if (!userIds.size && !placed.size) return []
  const concerned = new Set([...findFormulasBy(database, [...userIds]), ...readFormulas(database, [...placed])])
  const outdatedIn = [...concerned].flatMap(({ userId, element: { listId }, through }) => {
    const isOutdated = (other: number) => placed.has(listId) || placed.has(other) || userIds.has(userId as number)
    return userId && through.some(other => other.listId !== listId && isOutdated(other.listId)) ? listId : []
  })
  return workOut(consequence, outdatedIn)
}

/** Texts write numbers as whoever gave them their formula does: in all entries alike. */
function followDecimals(consequence: Consequence): ResourceChange[] {
  const userIds = consequence.changes.flatMap(({ resource, before, after }) =>
    resource === 'CURRENT_USER' && before && after?.settings?.decimalFormat !== before.settings?.decimalFormat
      ? before.id
      : [],
  )
  if (!userIds.length) return []
  const texts = findFormulasBy(consequence.database, userIds).filter(
    ({ element }) => typeNameOf(element) === 'Textfield',
  )
  return workOut(
    consequence,
    texts.map(({ element }) => element.listId),
  )
}

const nameKeys = ['username', 'fullname', 'displayname', 'initials', 'imageLink', 'isImagePreferred'] as const

export default defineConsequences({
  record(consequence) {
    const followed = [
      ...giveEntriesTheirPlaces(consequence),
      ...followFields(consequence),
      ...followAccesses(consequence),
      ...followDecimals(consequence),
      ...followReferences(consequence),
      ...followPredecessors(consequence, entry => leaveOutdated(consequence.database, entry, consequence.user)),
    ]
    noteLeaving(consequence, [...consequence.changes, ...followed])
    return followed
  },
  tell({ runtime, database, caller, changes, tell }) {
    const lists = heldLists(database)
    lists.settle()
    promptForLeaving({ database, caller, changes }, tell)
    promptForReferences({ database, changes }, tell)
    if (changes.some(({ resource }) => resource === 'LIST_ENTRY')) outdatedReferences(runtime).wake()
    waitingFormulas(runtime).wake()
    for (const id of listIdsOf(changes))
      tell.viewers('LIST', { id }, { messagetype: 'sync', modelName: 'entries', listIdentifier: id })
    const renamed = changes.flatMap(({ resource, before, after }) =>
      resource === 'CURRENT_USER' && before && after && nameKeys.some(key => before[key] !== after[key]) ? after : [],
    )
    if (!renamed.length) return
    lists.outdatePeople()
    // Whoever has deleted their account has just left all places.
    const left = changes.flatMap(({ resource, after }) =>
      resource === 'ACCESS' && (after as Access | undefined)?.deprecated_at
        ? findUserIds(database, placeOf(after as Access))
        : [],
    )
    const concerned = renamed.flatMap(user => findCollaboratorIds({ database, caller: { user } }))
    for (const userId of new Set([...concerned, ...left]))
      tell.user(userId, { messagetype: 'sync', modelName: 'people' })
  },
})
