/** What an entry card does when the user acts on it. */

import { readValue, valuesFor, withPerson } from '#client/controls'
import { allIdOf, ignoreCancel, isVirtualOccurrence, type Scope, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { TavrikElementcategories } from '#shared/elements/element-categories'

/** Inner controls that have a use of their own for a click. */
const ownControls = '.tavrik-badge-checkbox, .tavrik-badge-hover-buttons, .tavrik-user-tags-control'

export type ClickOutcome = 'nothing' | 'select' | 'open' | 'open-occurrence' | 'open-cover'

interface Click {
  entry: Pick<ListEntry, 'occurrence'>
  isEditing: boolean
  isSelectionModeActive: boolean
  isAltPressed: boolean
  isHandled?: boolean
  isEndOfDrag?: boolean
  isOnOwnControl?: boolean
  isOnCover?: boolean
}

/** Decides what a click on a card means, or Enter while it has the focus. */
export function decideClick(click: Click): ClickOutcome {
  if (click.isHandled || click.isEndOfDrag || click.isEditing) return 'nothing'
  if (click.isSelectionModeActive) return 'select'
  if ('ACCESS_DENIED' in click.entry) return 'nothing'
  if (isVirtualOccurrence(click.entry)) return 'open-occurrence'
  if (click.isOnOwnControl) return 'nothing'
  if (click.isOnCover) return 'open-cover'
  return click.isAltPressed ? 'select' : 'open'
}

export const isOnOwnControl = (target: Element): boolean => !target.isConnected || target.closest(ownControls) !== null
export const isOnCover = (target: Element): boolean => target.closest('.tavrik-badge-image') !== null

/** Stores files in the list's first field for them, which is created where there is none. */
export async function uploadFilesForEntry(
  scope: Scope,
  list: List,
  { listId, uuid }: ListEntry,
  files: readonly File[],
): Promise<void> {
  try {
    const element = await scope
      .service('ListElementGenerator')
      .getOrCreateFileElementForList({ list, elementcategories: TavrikElementcategories })
    await scope
      .service('TavrikFileUploadService')
      .uploadFilesForEntry({ listId, elementUUID: element.uuid, entryUUID: uuid, files, manualErrorHandling: false })
  } catch (error) {
    console.error('Files were not added to an entry', error)
    scope
      .service('ToastService')
      .create({ type: 'error', title: text('CARD.FILES_NOT_ADDED', { count: files.length }) })
  }
}

/** Assigns the user in the list's first field for people, which is created where there is none. */
export async function assignUser(scope: Scope, list: List, getEntry: () => ListEntry, user: User): Promise<void> {
  const element = await scope
    .service('ListElementGenerator')
    .getOrCreatePersonElementForList({ list, elementcategories: TavrikElementcategories })
  const entry = getEntry()
  const persons = withPerson(element, readValue(entry, element, 'persons') ?? [], user.id)
  if (!persons) return
  const store = scope.service('TavrikStore')
  await store.dispatch(store.entry({ listId: entry.listId, uuid: entry.uuid }).update(valuesFor(element, { persons })))
}

/**
 * It can be left out of its series, or made an entry of its own. That one opens: who saw the details of the series
 * instead would change all the others.
 */
export async function openOccurrence(scope: Scope, given: ListEntry, list: List | undefined): Promise<void> {
  const { listId, occurrence } = given
  if (!occurrence || !list) return
  const { ruleId, sequence } = occurrence
  const elements = await scope.service('TavrikStore').elements({ listId }).load()
  const entry = await scope
    .service('TavrikUiDialogService')
    .createDialog('VirtualOccurrenceDialog', { listId, ruleId, sequence, occurrence: given, list, elements })
    .open()
    .catch(ignoreCancel)
  if (!entry) return
  const place = { listShortId: list.shortId, entryAllId: allIdOf(entry), entryName: entry.displayString ?? undefined }
  await scope.service('TavrikUrlService').goToEntryState({ ...place, relativeToCurrentState: true })
}
