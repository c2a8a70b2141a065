/** What has happened in a list since a moment, for devices that show it without keeping a copy. */
import { groupBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { Delta, RecentChanges } from '#contract/entry-queries'
import type { Stored } from '#contract/lists'
import { seesElement } from '#shared/lists/sees-element'
import { findRecentActivities } from '../activities/feeds'
import { MadeInParts, type Sendable } from '../core/formats'
import { readArchivedElements } from '../elements/elements'
import { readDeletedEntries } from '../entries/synchronization'
import type { VisibleList } from '../entries/visible-list'
import type { ReadContext } from '../rights/rights'

/** With more, loading anew what is shown costs less. */
const maxNamed = 1000

const toDelta = <T extends Pick<Stored, 'created_at' | 'deprecated_at'>>(
  records: readonly T[],
  since: string,
): Delta<T> =>
  groupBy(records, ({ created_at = '', deprecated_at }) =>
    deprecated_at ? 'deprecated' : created_at >= since ? 'created' : 'updated',
  )

function readEntriesDelta(from: ReadContext, sight: VisibleList, since: string): RecentChanges['listEntriesDelta'] {
  const { list, sees, show } = sight
  const rows = from.database
    .prepare('SELECT uuid FROM entries WHERE listId = ? AND updated_at >= ? ORDER BY updated_at, id LIMIT ?')
    .all(list.listId, since, maxNamed + 1) as { uuid: string }[]
  const deleted = readDeletedEntries(from, sight, { excludeDeletedBefore: since }).listEntries
  if (rows.length + deleted.length > maxNamed) return null
  const entries = rows.map(({ uuid }) => list.get(uuid) as ListEntry)
  return { ...toDelta(entries.filter(sees).map(show), since), deleted }
}

function readActivitiesDelta(from: ReadContext, listId: number, since: string): MadeInParts | null {
  const recent = findRecentActivities(from, listId, since, maxNamed)
  if (!recent) return null
  const delta = Object.entries(toDelta(recent.found, since))
  return new MadeInParts(
    delta.map(([name, some]) => [name, new MadeInParts(recent.read(some))]),
    'record',
  )
}

export function readRecentChanges(from: ReadContext, sight: VisibleList, fromDate: string): Sendable<RecentChanges> {
  const since = new Date(fromDate).toISOString()
  const archived = readArchivedElements(from.database, sight.list.listId).filter(element =>
    seesElement(sight.right, element),
  )
  const elements = [...sight.elements, ...archived].filter(({ updated_at = '' }) => updated_at >= since)
  return {
    listEntriesDelta: readEntriesDelta(from, sight, since),
    listElementsDelta: toDelta(elements, since),
    listActivitiesDelta: readActivitiesDelta(from, sight.list.listId, since),
  }
}
