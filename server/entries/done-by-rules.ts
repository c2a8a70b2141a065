/**
 * A rule may have changed or archived an entry because somebody changed it. Whoever takes that change back takes this back
 * with it: they would look for the entry in vain, and what the rule has written would no longer hold.
 */
import type { Activity } from '#contract/activities'
import type { ListElement } from '#contract/lists'
import { permitsAction } from '#contract/rights'
import { canBeUndone, planValueUndo } from '#shared/activities/undo-change'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { restoreEntries } from '#shared/entries/archive'
import { findEntries, uuidsOf } from '#shared/entries/rules'
import { updateEntry } from '#shared/entries/update'
import type { ReadContext } from '../rights/rights'
import type { EntryWriteStep } from './step'
import type { VisibleList } from './visible-list'

type Row = Record<string, unknown>
const lastActivities = `SELECT type, created_in, elementId, userId, happened_at, content FROM activities
  WHERE listEntryId = ? AND deprecated_at IS NULL ORDER BY id DESC LIMIT 20`

/** Whether an undo writes the field that this tells of. One that only moves entries leaves all values, and what followed. */
function isTakenBack({ elementId }: Row, undo: object, elements: readonly ListElement[]): boolean {
  if (!elementId) return 'checklists' in undo
  const { elementIdX, elementIdY, listElementId } = undo as Record<string, unknown>
  const prefix = `${elements.find(({ id }) => id === elementId)?.uuid}_`
  return (
    [elementIdX, elementIdY, listElementId].includes(elementId) ||
    Object.keys(undo).some(name => name.startsWith(prefix))
  )
}

/** What rules have done since the change that is taken back, the latest first. Nothing where anything else has happened, too. */
function findDoneSince(
  { database, caller }: ReadContext,
  entryId: number,
  isUndone: (activity: Row) => boolean,
): Activity[] {
  const last = database.prepare(lastActivities).all(entryId)
  const count = last.findIndex(({ userId }) => userId !== null)
  const cause = last[count]
  const since = last
    .slice(0, count)
    .map(({ content, ...activity }) => ({ ...JSON.parse(String(content)), ...activity }) as Activity)
  // One change tells of several fields.
  const isOwn = last.some(
    each => each.happened_at === cause?.happened_at && each.userId === caller.user?.id && isUndone(each),
  )
  return isOwn && since.every(each => each.originProvider === originProviders.automation.id) ? since : []
}

/** Also where the entry has gone into the archive with it. What links entries is not one entry's matter alone. */
const isValue = (activity: Activity) =>
  canBeUndone({ ...activity, listEntryDeprecated_at: null }) && !('references' in (activity.changedData as object))

/** `uuids`: the entries that `undo` is about. It finds them as they were. */
export function takeBackFromRules(
  from: ReadContext,
  step: EntryWriteStep,
  { right, list: { listId }, knows, elements }: VisibleList,
  uuids: readonly string[],
  undo: object,
): void {
  const may = (action: 'RESTORE_LIST_ENTRIES' | 'UPDATE_LIST_ENTRY') =>
    permitsAction(right.roleId, action, { listId }, Boolean(right.entryRestrictions))
  const isArchiving = ({ type }: Activity) => type === activityTypes.TYPE.DEPRECATED_AT
  const known = findEntries(step, listId, uuids).filter(entry => !entry.movedTo && knows(entry))
  const isUndone = (activity: Row) => isTakenBack(activity, undo, elements)
  const done = known.map(entry => ({ entry, since: findDoneSince(from, Number(entry.id), isUndone) }))
  const archived = done.flatMap(({ entry, since }) => (entry.deprecated_at && since.some(isArchiving) ? entry : []))
  if (archived.length && may('RESTORE_LIST_ENTRIES'))
    restoreEntries(step, { listId, listEntryUuids: uuidsOf(archived) })
  if (!may('UPDATE_LIST_ENTRY')) return
  for (const { entry, since } of done)
    for (const activity of since.filter(isValue)) {
      const element = elements.find(({ id }) => id === activity.elementId)
      if (element) updateEntry(step, { listId, uuid: entry.uuid, values: planValueUndo(activity, element, entry) })
    }
}
