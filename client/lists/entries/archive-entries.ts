import { readValue } from '#client/controls'
import { type Injector, joinSentences, type Needs, text } from '#client/core'
import { offerUndo } from '#client/shell'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isPaired } from '#shared/elements/elements'
import { whatTheyLoseIn } from '#shared/entries/archive'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { getTaskData, isDone, type TaskData } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { nameInSentence } from '../name-in-sentence'

/**
 * What refers to an entry in a list that somebody doesn't know is not theirs to change: it stays when they archive that. So
 * does what refers to it from a field without a counterpart, such as one that refers to its own list.
 */
export async function findFieldsToEmpty(
  { TavrikStore }: Needs<'TavrikStore'>,
  elements: readonly ListElement[],
): Promise<ListElement[]> {
  const fields = elements.filter(isPaired)
  const isKnown = ({ elementData }: ListElement) =>
    TavrikStore.currentUser().hasPermissions({
      listId: elementData?.childList?.id ?? null,
      permissions: ['getListEntries', 'createListEntries'],
      operator: 'or',
    })
  const known = await Promise.all(fields.map(isKnown))
  return fields.filter((_, place) => known[place])
}

/** What lies below goes along. On a board or in a table it stands beside the others, and would be missed. */
function takesMoreAlong(leaving: readonly ListEntry[], elements: readonly ListElement[]): boolean {
  const tree = elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
  const named = new Set(leaving.map(({ uuid }) => uuid))
  return (
    tree !== undefined &&
    leaving.some(entry => entry[subentryKeysOf(tree).references]?.some(below => !named.has(below)))
  )
}

/**
 * The rule still has its date, and only calendars can leave that out. Whoever cancels a lesson would miss that. What is
 * done is over, and the rules of tasks show no dates ahead.
 */
async function comesAgain(
  { TavrikStore }: Needs<'TavrikStore'>,
  entry: ListEntry,
  taskData: TaskData | null,
): Promise<boolean> {
  const { listId, occurrence } = entry
  if (!occurrence || (taskData && isDone(entry, taskData))) return false
  const rule = TavrikStore.recurrenceRule({ listId, id: occurrence.ruleId })
  try {
    const { type } = await rule.load()
    return type !== 'task' && Boolean(await rule.getVirtualOccurrenceAtSequence({ sequence: occurrence.sequence }))
  } catch {
    return false
  }
}

/** At once, with the offer to bring them back. Only whoever archives entries with references is asked about those. */
export async function archiveEntries(injector: Injector, list: List, leaving: readonly ListEntry[]): Promise<void> {
  const [only] = leaving
  if (!only) return
  const store = injector.get('TavrikStore')
  const { listId } = only
  const many = { listEntryUuids: leaving.map(({ uuid }) => uuid) }
  const isOne = leaving.length === 1
  const elements = await store.elements({ listId }).load()
  const fields = await findFieldsToEmpty({ TavrikStore: store }, elements)
  const hasReferences = leaving.some(entry => fields.some(field => readValue(entry, field, 'references')?.length))
  const question = { list, listEntriesTotal: leaving.length }
  const removeEntriesFromReferences =
    hasReferences &&
    (await injector.get('EntryService').openDeprecationConfirmationForEntriesContainingReferences(question))
  const lost = whatTheyLoseIn(removeEntriesFromReferences ? fields : [], leaving)
  const one = store.entry({ listId, uuid: only.uuid })
  const step = createUUID()
  await store.dispatch(
    isOne
      ? one.deprecate({ removeEntriesFromReferences })
      : store.entries({ listId }).deprecate({ ...many, removeEntriesFromReferences }),
    { undoAs: { step } },
  )
  // The store may not hold the list, and what its entries refer to.
  const bringBack = () =>
    store.dispatch(
      isOne && !lost.references ? one.restore() : store.entries({ listId }).restore({ ...many, ...lost }),
      { addToUndoStack: false },
    )
  const name = nameInSentence(list, leaving.length)
  const title = isOne
    ? text('LIST.ARCHIVED_ONE', { name: only.displayString || name })
    : text('LIST.ARCHIVED_MANY', { count: leaving.length, name })
  const message = joinSentences([
    takesMoreAlong(leaving, elements) && text('LIST.ARCHIVED_BELOW'),
    isOne &&
      (await comesAgain({ TavrikStore: store }, only, getTaskData({ list, listElements: elements }))) &&
      text('LIST.ARCHIVED_OF_SERIES'),
  ])
  const services = { TavrikStore: store, ToastService: injector.get('ToastService') }
  offerUndo(services, { title, message, step, instead: bringBack })
}
