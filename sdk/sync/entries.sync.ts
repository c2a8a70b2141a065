/**
 * The entries of a list, and after them those that were deleted: one that went while its page was on the way would come
 * back else. They are asked for page by page, by the time of their last change.
 */
import { isEqual, takeWhile } from 'es-toolkit'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { ListSynchronization, ListTimes } from '#contract/synchronization'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { getReferenceInList, referenceKeysOf } from '#shared/entries/references'
import { getTaskData } from '#shared/tasks/tasks'
import { shorten } from '#shared/text/shorten'
import { dropNotifications } from '../activities/notifications'
import { dropActivitiesOfEntries } from '../activities/take'
import { takeEntries, takeManyEntries } from '../storage/merge'
import { joinReadScopes } from './references.sync'
import { defineReplicas, isNewer, type Replica } from './replicas'
import { isSameCopy, type ListSubject } from './subjects'

const hasNewEntries = ({ nextWatermark }: ListSynchronization, { listEntries }: ListTimes) =>
  isNewer(listEntries, nextWatermark?.updated_at)

/** What was deleted before the copy began never was in it. */
const hasNewDeletions = (
  { nextDeletedEntriesWatermark, created_at }: ListSynchronization,
  { deletedListEntries }: ListTimes,
) => isNewer(deletedListEntries, nextDeletedEntriesWatermark?.updated_at) && isNewer(deletedListEntries, created_at)

const { Subentries, Dependencies } = elementcategoriesByName

/** Of a copy whose reader saw other entries for a moment. No server gives it that name, so it starts over. */
export const mixedReadScope = 'mixed'

/** So many are asked for first. From these follows how many the next pages can have. */
const firstPage = 500
/** In characters. While it reads a longer answer, the store would say nothing to anybody. */
const maxPageLength = 1_000_000

function fitPage(entries: readonly ListEntry[], pageLength: number): number {
  const some = entries.slice(0, 10)
  const size = JSON.stringify(some).length / some.length
  return Math.min(pageLength, Math.max(100, Math.floor(maxPageLength / size)))
}

/**
 * Whoever sees only some entries: a parent holds copies of its subentries, and an entry of those before it, which the
 * server hides as long as their reader doesn't see them. When one comes into sight or leaves it, no parent changes.
 */
async function renewNeighbours(
  { subject: { listId }, getRecord, write }: Replica<ListSubject>,
  changedUuids: readonly string[],
): Promise<void> {
  const changed = new Set(changedUuids)
  if (!changed.size || (getRecord().syncId ?? 'all') === 'all') return
  await write(step => {
    const listElements = Object.values(step.get('LIST_ELEMENTS', { listId }) ?? {})
    const fields = listElements.filter(
      ({ elementcategory }) => elementcategory === Subentries.id || elementcategory === Dependencies.id,
    )
    const list = step.get('LIST', { id: listId })
    const taskData = list ? getTaskData({ list, listElements }) : null
    const show = (uuid: string): EntryReference => {
      const entry = step.get('LIST_ENTRY', { listId, uuid })
      return entry ? getReferenceInList(entry, taskData) : { listId, uuid, ACCESS_DENIED: true }
    }
    for (const entry of step.get('LIST_ENTRIES', { listId })?.values() ?? []) {
      const outdated = fields
        .map(referenceKeysOf)
        .filter(({ references }) => entry[references]?.some(uuid => changed.has(uuid)))
      const copies = outdated.map(({ references_sort }) => [
        references_sort,
        entry[references_sort]?.map(copy => (changed.has(copy.uuid) ? show(copy.uuid) : copy)),
      ])
      const renewed = { ...entry, ...Object.fromEntries(copies) }
      if (!isEqual(renewed, entry)) step.set('LIST_ENTRY', { listId, uuid: entry.uuid }, renewed)
    }
  }, 'all')
}

async function copyEntries(copy: Replica<ListSubject>, times?: ListTimes): Promise<void> {
  const { subject, ask, pageLength, arrivedPages, getRecord, write, note } = copy
  const { listId } = subject
  const { copyUuid, created_at, nextWatermark: before } = getRecord()
  // A run that was broken off has left these. They may be in the list already, when it ended just before they were
  // cleared.
  const left = await arrivedPages.read(subject)
  const own = takeWhile(left, page => isSameCopy(page, { copyUuid, created_at }))
  const pages = isEqual(own.at(-1)?.nextWatermark, before) ? [] : own
  let watermark = pages.at(-1)?.nextWatermark ?? before
  const entries = pages.flatMap(({ listEntries }) => listEntries)
  const sights = pages.map(({ references }) => references)
  let isKept = Promise.resolve()
  let arePagesKept = left.length > 0
  let limit = Math.min(pageLength, firstPage)
  let lastAskedAt = ''

  for (let page = pages.length; ; page++) {
    const body = { watermark, limit, excludeDeprecatedBefore: created_at }
    lastAskedAt = new Date().toISOString()
    const answer = await ask('POST lists/:listAllId/entries/sync', body, { listAllId: listId })
    const { listEntries, nextWatermark, references } = answer
    const { syncId = answer.syncId } = getRecord()
    if (answer.syncId !== undefined && answer.syncId !== syncId) await note({ syncId: mixedReadScope })
    await isKept
    if (listEntries.length) sights.push(references)
    watermark = nextWatermark ?? watermark
    entries.push(...listEntries)
    if (listEntries.length < limit || !nextWatermark) break
    getRecord()
    limit = fitPage(listEntries, pageLength)
    arePagesKept = true
    // The next page is on its way meanwhile.
    isKept = arrivedPages.add({ listId, page }, { copyUuid, created_at, listEntries, nextWatermark, references })
    isKept.catch(() => {})
  }

  const { references: held = null } = getRecord()
  const references = joinReadScopes(before ? [held, ...sights] : sights)
  // First: a copy that breaks off in between is to be looked at again.
  if (references !== held) await note({ references })
  // All that the reader sees of what had changed by then is in these pages. What is held besides was read with other rights.
  const since = times?.listEntries ? new Date(Date.parse(times.listEntries) + 1).toISOString() : created_at
  if (!before) await write(step => takeManyEntries(step, listId, entries, since), 'all')
  else if (entries.length > pageLength) await write(step => takeManyEntries(step, listId, entries), 'all')
  else if (entries.length)
    await write(
      step => takeEntries(step, listId, entries),
      entries.map(({ uuid }) => uuid),
    )
  if (before)
    await renewNeighbours(
      copy,
      entries.map(({ uuid }) => uuid),
    )
  // An empty list has no last entry, and is not to be asked for again and again.
  const mark = watermark ?? (times?.listEntries ? { id: 0, updated_at: times.listEntries } : undefined)
  if (mark) await note({ nextWatermark: mark, entries_read_at: lastAskedAt })
  if (arePagesKept) await arrivedPages.clear(subject)
}

async function removeDeletedEntries(copy: Replica<ListSubject>): Promise<void> {
  const { subject, ask, emitEvent, getRecord, write, writeShared, note } = copy
  const { listId } = subject
  const { created_at, nextDeletedEntriesWatermark: watermark } = getRecord()
  const body = { watermark, excludeDeletedBefore: created_at }
  const { listEntries, nextWatermark } = await ask('POST lists/:listAllId/deleted-entries/sync', body, {
    listAllId: listId,
  })
  const uuids = listEntries.map(({ uuid }) => uuid)
  if (uuids.length) {
    const ids = new Set<number>()
    const taken: ListEntry[] = []
    await write(step => {
      for (const { uuid, isTakenFromAuthor } of listEntries) {
        const entry = step.get('LIST_ENTRY', { listId, uuid })
        if (entry?.id) ids.add(entry.id)
        if (entry && isTakenFromAuthor) taken.push(entry)
        step.set('LIST_ENTRY', { listId, uuid }, null)
      }
      dropActivitiesOfEntries(step, listId, uuids)
    }, uuids)
    for (const { displayString } of taken)
      emitEvent({ name: 'legacyEvent', args: ['tavrik-new-entry-taken', { title: shorten(displayString) }] })
    if (ids.size) await writeShared(step => dropNotifications(step, ({ listEntryId }) => ids.has(listEntryId ?? 0)))
  }
  await renewNeighbours(copy, uuids)
  if (nextWatermark) await note({ nextDeletedEntriesWatermark: nextWatermark })
}

export default defineReplicas({
  list: {
    entries: {
      isOutdated: (record, times) => hasNewEntries(record, times) || hasNewDeletions(record, times),
      async update(copy, times) {
        const { nextWatermark } = copy.getRecord()
        const areNew = !times || hasNewEntries(copy.getRecord(), times)
        if (areNew) await copyEntries(copy, times)
        // The times know nothing of one that went while its page was on the way. After a first copy they are asked anew.
        if (!times || (areNew && nextWatermark) || hasNewDeletions(copy.getRecord(), times))
          await removeDeletedEntries(copy)
      },
    },
  },
})
