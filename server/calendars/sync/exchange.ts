/**
 * One round between a list and its calendar: first what has changed there, then what has changed here.
 *
 * Each pair of entry and event remembers what both were like when they were last alike. So a change goes over once and does
 * not come back, and two people who change different things of one appointment both keep theirs. Of the same thing the
 * later change wins.
 *
 * Always true: only what a side reports as removed is removed on the other. What is merely not to be found stays.
 */
import { groupBy, sortBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { uuidFrom } from '../../core/uuid-from'
import { heldLists } from '../../entries/held-lists'
import { getVisibleList } from '../../entries/visible-list'
import { permits } from '../../rights/rights'
import type { Caller, Runtime } from '../../runtime'
import { type CalendarSync, changeSync, dropItem, findItem, findSync, keepItem, type SyncedItem } from './connections'
import {
  type ContentPart,
  contentOfEntry,
  contentOfEvent,
  contentParts,
  type EventContent,
  isCut,
  type SyncedFields,
  toEntry,
  toEvent,
} from './content'
import { CalendarFailure, type GoogleCalendar, type GoogleEvent } from './google-calendar'

const day = 86_400_000
/** Of series that go on for ever so much is shown here. What comes nearer is found by reading all once a month. */
const aheadMs = 366 * day
const readFullyEveryMs = 30 * day

const differing = (one: EventContent, other: EventContent): ContentPart[] =>
  contentParts.filter(part => JSON.stringify(one[part]) !== JSON.stringify(other[part]))
const read = (content: string): EventContent => JSON.parse(content)

/** What a user may not do here, or what no entry can hold, is left alone, and does not stop the rest. */
const isRefusal = (error: unknown) => error instanceof TavrikError && error.key !== 'UNKNOWN_ERROR'

/** Ids that the calendar takes over: an event that was added without anybody hearing of it is known again. */
const idPrefix = 'tavrik'
const eventIdFor = (entryUuid: string) => idPrefix + entryUuid.replaceAll('-', '').toLowerCase()
const entryUuidFrom = (eventId: string): string | undefined => {
  const [, a, b, c, d, e] = /^tavrik([\da-f]{8})([\da-f]{4})([\da-f]{4})([\da-f]{4})([\da-f]{12})$/.exec(eventId) ?? []
  return a && [a, b, c, d, e].join('-')
}

/** A day is compared with the day that begins there where the user is. */
const isBefore = ({ end, hasTime }: EventContent['date'], fromDate: string | null) =>
  fromDate !== null && (hasTime ? Date.parse(end) < Date.parse(fromDate) : end < fromDate.slice(0, 10))

interface Exchange {
  runtime: Runtime
  sync: CalendarSync
  user: User
  fields: SyncedFields
  calendar: GoogleCalendar
  signal: AbortSignal
}

export async function exchangeOnce({ runtime, sync, user, fields, calendar, signal }: Exchange): Promise<void> {
  const { database } = runtime
  const { id: syncId, listId, calendarId } = sync
  const caller: Caller = { user, isCalendarSync: true }
  const act = runtime.actAs(caller)
  const writeAs = runtime.writeAs(caller)
  const look = () => getVisibleList({ database, caller }, listId)
  const note = (change: () => void) => writeAs(() => ({ result: change() }))
  const now = Date.now()

  /** Whoever disconnects the list in the middle of a round ends it. */
  const check = () => {
    signal.throwIfAborted()
    if (findSync(database, listId)?.id !== syncId) throw new CalendarFailure('stale')
  }
  const keep = (entryUuid: string, event: GoogleEvent, entryContent: EventContent, eventContent: EventContent) =>
    note(() =>
      keepItem(database, syncId, {
        entryUuid,
        eventId: event.id,
        etag: event.etag ?? null,
        entryContent: JSON.stringify(entryContent),
        eventContent: JSON.stringify(eventContent),
      }),
    )
  const findEntry = (uuid: string): ListEntry | undefined => {
    const { list, sees } = look()
    const entry = list.get(uuid)
    return entry && sees(entry) ? entry : undefined
  }

  async function take(event: GoogleEvent): Promise<void> {
    const item = findItem(database, syncId, 'eventId', event.id)
    if (event.status === 'cancelled') return item && archive(item)
    const content = contentOfEvent(event)
    if (!content) return
    if (item) return follow(event, content, item)
    const isTooFar = event.recurringEventId && Date.parse(content.date.start) > now + aheadMs
    if (isTooFar) return
    await adopt(event, content)
  }
  async function archive({ entryUuid }: SyncedItem): Promise<void> {
    const entry = findEntry(entryUuid)
    if (entry && !entry.deprecated_at) await act('DEPRECATE_LIST_ENTRY', { listId, uuid: entryUuid }, {})
    await note(() => dropItem(database, syncId, entryUuid))
  }

  /** An event that nobody here knows; or that was known before the list was disconnected for a while. */
  async function adopt(event: GoogleEvent, content: EventContent): Promise<void> {
    const { list } = look()
    const isLive = (uuid: string | undefined) => uuid !== undefined && list.get(uuid)?.deprecated_at === null
    const own = entryUuidFrom(event.id)
    const known = [0, 1, 2, 3, 4].map(turn => uuidFrom('event', listId, calendarId, event.id, turn))
    // One that was archived here meanwhile stays in the archive: taking it would remove the event over there.
    const uuid = isLive(own) ? own : known.find(each => !list.get(each) || isLive(each))
    if (!uuid) return
    const isNew = !list.get(uuid)
    if (isNew) {
      const origin = { originProvider: 'calendarSync', originData: { eventId: event.id } }
      await act('CREATE_LIST_ENTRY', { listId, uuid }, { ...toEntry(content, fields), ...origin })
    } else {
      const entry = findEntry(uuid)
      if (!entry || (findItem(database, syncId, 'entryUuid', uuid)?.eventId ?? event.id) !== event.id) return
      const held = contentOfEntry(entry, fields)
      const isNewer = Date.parse(event.updated ?? '') > Date.parse(entry.updated_at ?? '')
      if (held && !isNewer) {
        // What differs here is sent there.
        await keep(uuid, event, content, content)
        return
      }
      // What is alike stays as it is written here: events hold neither formats nor long texts.
      const changed = held && differing(content, held).filter(part => !isCut(held, part))
      const values = toEntry(content, fields, changed)
      if (Object.keys(values).length) await act('UPDATE_LIST_ENTRY', { listId, uuid }, values)
    }
    await keep(uuid, event, contentOfEntry(findEntry(uuid) as ListEntry, fields) ?? content, content)
  }

  async function follow(event: GoogleEvent, content: EventContent, item: SyncedItem): Promise<void> {
    const entry = findEntry(item.entryUuid)
    const changedThere = differing(content, read(item.eventContent))
    if (!entry || !changedThere.length) {
      if (event.etag !== item.etag) await note(() => keepItem(database, syncId, { ...item, etag: event.etag ?? null }))
      return
    }
    const before = read(item.entryContent)
    const held = contentOfEntry(entry, fields)
    const changedHere = held ? differing(held, before) : contentParts
    const isNewer = Date.parse(event.updated ?? '') > Date.parse(entry.updated_at ?? '')
    const taken = changedThere.filter(part => (isNewer || !changedHere.includes(part)) && !(held && isCut(held, part)))
    const values = toEntry(content, fields, taken)
    if (Object.keys(values).length && !entry.deprecated_at)
      await act('UPDATE_LIST_ENTRY', { listId, uuid: item.entryUuid }, values)
    const after = contentOfEntry(findEntry(item.entryUuid) ?? entry, fields) ?? content
    // What was changed here and not taken from there still waits to be sent.
    const known = { ...before, ...Object.fromEntries(taken.map(part => [part, after[part]])) }
    await keep(item.entryUuid, event, known, content)
  }

  async function give(uuid: string): Promise<void> {
    const item = findItem(database, syncId, 'entryUuid', uuid)
    const { list, sees } = look()
    const entry = list.get(uuid)
    // Deleted for good, or hidden from whoever connected the calendar: neither is a reason to remove an event.
    if (!entry || !sees(entry)) return
    const content = entry.deprecated_at ? undefined : contentOfEntry(entry, fields)
    if (!content) return item && remove(item)
    if (!item) return add(entry, content)
    const changed = differing(content, read(item.entryContent))
    if (!changed.length) return
    try {
      const event = await calendar.changeEvent(calendarId, item.eventId, toEvent(content, changed), item.etag)
      await keep(uuid, event, content, contentOfEvent(event) ?? content)
    } catch (error) {
      if (!(error instanceof CalendarFailure) || error.kind !== 'gone') throw error
      await note(() => dropItem(database, syncId, uuid))
      await add(entry, content)
    }
  }
  async function remove({ eventId, entryUuid }: SyncedItem): Promise<void> {
    await calendar.deleteEvent(calendarId, eventId).catch(error => {
      if (!(error instanceof CalendarFailure) || error.kind !== 'gone') throw error
    })
    await note(() => dropItem(database, syncId, entryUuid))
  }
  async function add({ uuid }: ListEntry, content: EventContent): Promise<void> {
    if (isBefore(content.date, sync.fromDate)) return
    const draft = toEvent(content)
    const id = eventIdFor(uuid)
    const event = await calendar.addEvent(calendarId, { ...draft, id }).catch(error => {
      if (!(error instanceof CalendarFailure) || error.kind !== 'exists') throw error
      // It was added before, or removed and is wanted again.
      return calendar.changeEvent(calendarId, id, { ...draft, status: 'confirmed' })
    })
    await keep(uuid, event, content, contentOfEvent(event) ?? content)
  }

  async function readEvents() {
    const isFull = !sync.syncToken || sync.readFully_at < now - readFullyEveryMs
    const all = () => calendar.readEvents(calendarId, { timeMin: sync.fromDate })
    if (isFull || !sync.syncToken) return { ...(await all()), isFull: true }
    try {
      return { ...(await calendar.readEvents(calendarId, { syncToken: sync.syncToken })), isFull: false }
    } catch (error) {
      // Its memory does not reach back that far. A calendar that is gone says so again.
      if (!(error instanceof CalendarFailure) || error.kind !== 'gone') throw error
      return { ...(await all()), isFull: true }
    }
  }

  const { events, syncToken, isFull } = await readEvents()
  for (const event of events) {
    check()
    await take(event).catch(error => {
      if (!isRefusal(error)) throw error
    })
  }
  await note(() => changeSync(database, syncId, { syncToken: syncToken ?? null, ...(isFull && { readFully_at: now }) }))

  if (!permits(look().right, 'getListEntries')) return
  const { list } = look()
  const changed = heldLists(database)
    .rows.findChanged(listId, sync.pushedTo)
    .flatMap(uuid => list.get(uuid) ?? [])
  // Entries of one write bear the same time.
  for (const [time, entries] of Object.entries(
    groupBy(sortBy(changed, ['updated_at']), each => each.updated_at ?? ''),
  )) {
    for (const { uuid } of entries) {
      check()
      await give(uuid).catch(error => {
        if (!(error instanceof CalendarFailure) || error.kind !== 'refused') throw error
      })
    }
    await note(() => changeSync(database, syncId, { pushedTo: time }))
  }
}
