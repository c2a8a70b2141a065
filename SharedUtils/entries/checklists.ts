/** The checklists of an entry, which can become entries themselves. */
import { difference } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { ActionObject } from '#contract/define'
import type { Checklist, ChecklistsChange, ListEntry } from '#contract/entries'
import { TavrikError } from '../errors/errors'
import { createSubentries } from './create'
import type { EntryData, EntryStep } from './data'
import { mergeChecklists } from './merge-checklists'
import { getEntry, readRules, toValue, writeEntry } from './rules'
import { makeUuidsFrom } from './uuids'

interface OfEntry {
  listId: number
  uuid: string
}

/**
 * An array replaces all checklists of the entry, while a change object is merged into those that
 * the entry has at this moment.
 */
export const updateChecklists = (
  step: EntryStep,
  { listId, uuid, change }: OfEntry & { change: Checklist[] | ChecklistsChange },
): ListEntry => {
  const entry = getEntry(step, listId, uuid)
  return writeEntry(step, entry, { checklists: applyChange(entry, change) })
}
/**
 * The default covers only undefined, so null needs its own fallback before merging.
 */
const applyChange = ({ checklists = [] }: ListEntry, change: Checklist[] | ChecklistsChange) =>
  Array.isArray(change) ? change : mergeChecklists(checklists ?? [], change)

/** The items that such a change writes. */
export function writtenItems(change: Checklist[] | ChecklistsChange): string[] {
  const checklists = Array.isArray(change) ? change : change.checklists
  const { values: seen = [] } = baseOf<Checklist[]>(change)
  const textsOf = (all: readonly Checklist[]) => all.flatMap(({ items }) => items.map(({ text }) => text))
  // Texts are compared across all checklists together, so one that only moved to another checklist
  // does not count. With "a" and "b" in the base and "a" and "c" in the change, the answer is "c";
  // without base values every text counts.
  return difference(textsOf(checklists), textsOf(seen))
}

/**
 * Has to run before the change is applied: the checklists it reads here are the ones that the undo
 * brings back, and the base holds what the change will make of them.
 */
export const undoOfUpdateChecklists = (
  data: EntryData,
  { listId, uuid, change }: OfEntry & { change: Checklist[] | ChecklistsChange },
): ActionObject<'UPDATE_CHECKLISTS_OF_LIST_ENTRY'> => {
  const entry = getEntry(data, listId, uuid)
  return {
    action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: { checklists: entry.checklists ?? [], base: { values: applyChange(entry, change), undoes: 'step' } },
  }
}

/** Each item becomes a subentry, a checked one a task that is done. */
export function convertChecklistToSubentries(
  step: EntryStep,
  { listId, uuid, checklistUuid, listElementUuid }: OfEntry & { checklistUuid: string; listElementUuid: string },
): ListEntry {
  const entry = getEntry(step, listId, uuid)
  const checklist = entry.checklists?.find(checklist => checklist.uuid === checklistUuid)
  if (!checklist) throw new TavrikError('NOT_FOUND', `Entry ${uuid} has no checklist ${checklistUuid}`)
  const { elements, taskData } = readRules(step, listId)
  const title = elements.find(element => element.isPrimary)
  // A duplicate of this entry, or its next repetition, has a checklist of the same uuid.
  const own = uuid.slice(-12).padStart(12, '0')
  // An entry uuid ending in 1234567890ab gives 12345678-90ab, followed by the checklist's uuid
  // from its third group on.
  const makeUuid = makeUuidsFrom(`${own.slice(0, 8)}-${own.slice(8)}${checklistUuid.slice(13)}`)
  // Without a primary field the text is dropped, and without a done option a checked item becomes
  // an ordinary subentry.
  const subentryWrappers = checklist.items.map(({ text, checked }) => ({
    entry: {
      uuid: makeUuid(),
      ...(title && toValue(`${title.uuid}_text`, text)),
      ...(checked && taskData?.done?.id !== undefined && toValue(taskData.listElementKey, [taskData.done.id])),
    },
  }))
  // Comes first because createSubentries reads the parent afresh and adds the children to what is
  // stored by then.
  writeEntry(step, entry, { checklists: entry.checklists?.filter(other => other !== checklist) })
  // With neither depth nor anchor given, all items become direct children behind the existing
  // ones, in checklist order.
  return createSubentries(step, { listId, uuid, listElementUuid, subentryWrappers }).parentEntry
}
