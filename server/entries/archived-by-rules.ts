/**
 * A rule may have archived an entry because somebody changed it. Whoever takes that change back has the entry again: they
 * would look for it in vain.
 */
import type { Activity } from '#contract/activities'
import { permitsAction } from '#contract/rights'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { restoreEntries } from '#shared/entries/archive'
import { findEntries, uuidsOf } from '#shared/entries/rules'
import type { ReadContext } from '../rights/rights'
import type { EntryWriteStep } from './step'
import type { VisibleList } from './visible-list'

const lastActivities = `SELECT type, userId, content FROM activities
  WHERE listEntryId = ? AND deprecated_at IS NULL ORDER BY id DESC LIMIT 20`

/** Whether nothing has happened since their own change but what rules have done, and that was to archive it. */
function isArchivedAfterOwnChange({ database, caller }: ReadContext, entryId: number): boolean {
  const last = database.prepare(lastActivities).all(entryId)
  const cause = last.findIndex(({ userId }) => userId !== null)
  const isByRule = ({ content }: (typeof last)[number]) =>
    (JSON.parse(String(content)) as Activity).originProvider === originProviders.automation.id
  const since = last.slice(0, cause)
  return (
    last[cause]?.userId === caller.user?.id &&
    since.every(isByRule) &&
    since.some(({ type }) => type === activityTypes.TYPE.DEPRECATED_AT)
  )
}

/** `uuids`: the entries that an undo is about. It finds them as they were. */
export function bringBackFromRules(
  from: ReadContext,
  step: EntryWriteStep,
  { right, list: { listId }, knows }: VisibleList,
  uuids: readonly string[],
): void {
  if (!permitsAction(right.roleId, 'RESTORE_LIST_ENTRIES', { listId }, Boolean(right.entryRestrictions))) return
  const archived = findEntries(step, listId, uuids).filter(
    entry => entry.deprecated_at && !entry.movedTo && knows(entry) && isArchivedAfterOwnChange(from, Number(entry.id)),
  )
  if (archived.length) restoreEntries(step, { listId, listEntryUuids: uuidsOf(archived) })
}
