/** What follows when entries change, and what entries follow when something else does. */
import { uniqBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { evaluateSubentryPathsForList } from '#shared/entries/tree'
import type { Change } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { followReferences } from './follow-references'
import { heldLists } from './held-lists'
import { noteLeaving } from './leaving'
import { changeEntries } from './step'

const listIdsOf = (changes: readonly Change[]) =>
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

function giveEntriesTheirPlaces({ database, user, now, changes }: Consequence): Change[] {
  return changes.flatMap(change => {
    if (change.resource !== 'LIST_ELEMENT' || !needsPaths(change.before, change.after)) return []
    const { listId } = change.after as ListElement
    return changeEntries({ database, caller: { user }, now }, step => evaluateSubentryPathsForList(step, listId))
      .changes
  })
}

const nameKeys = ['username', 'fullname', 'displayname', 'initials', 'imageLink', 'isImagePreferred'] as const

export default defineConsequences({
  record(consequence) {
    const followed = [...giveEntriesTheirPlaces(consequence), ...followReferences(consequence)]
    noteLeaving(consequence, [...consequence.changes, ...followed])
    return followed
  },
  tell({ database, changes, tell }) {
    const lists = heldLists(database)
    lists.settle()
    for (const id of listIdsOf(changes))
      tell.viewers('LIST', { id }, { messagetype: 'sync', modelName: 'entries', listIdentifier: id })
    const isRenamed = changes.some(
      change =>
        change.resource === 'CURRENT_USER' &&
        change.before &&
        nameKeys.some(key => change.before?.[key] !== change.after?.[key]),
    )
    if (isRenamed) lists.outdatePeople()
  },
})
