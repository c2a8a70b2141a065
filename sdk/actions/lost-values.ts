/**
 * What a user gave to fields that somebody had archived before it arrived: the server leaves that out, and says nothing.
 * Or to an archived entry, which has left the screen.
 */
import { isEqual, uniq } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { ChangedEntry, LostValue } from '#contract/store'
import { writeNumber } from '#shared/exchange/read-number'
import type { Ask, Collaborators } from '../interfaces'
import { findManner } from './describe-change'
import { type ChangedValues, findTyped } from './typed-values'

const isEmpty = (value: unknown) => !value || (Array.isArray(value) && !value.length)
/** The server writes moments in its own way. */
const isSame = (one: unknown, other: unknown): boolean =>
  isEqual(one, other) || (typeof one === 'string' && Date.parse(one) === Date.parse(String(other)))

/** Of one that was gone here too when somebody had finished typing, nothing is held but its words. */
function findFields({ about, payload }: ChangedValues): ChangedEntry['fields'] {
  const known = about?.fields ?? []
  const typed = uniq(Object.keys(payload).flatMap(name => /^([^_]+)_(text|number|link)$/.exec(name)?.[1] ?? []))
  const unknown = typed.filter(uuid => !known.some(field => field.uuid === uuid))
  return [...known, ...unknown.map(uuid => ({ uuid, name: '' }))]
}

/** Fields of which the server's answer lacks something that was given. */
const findSuspects = (change: ChangedValues, entry: ListEntry) =>
  findFields(change).filter(({ uuid }) =>
    Object.entries(change.payload).some(
      ([name, value]) =>
        name.startsWith(`${uuid}_`) && !isEmpty(value) && !isSame(value, entry[name as keyof EntryValues]),
    ),
  )

type FindName = (uuid: string) => string | undefined

/** Only who manages the fields of a list may ask the server for one that was archived. Here its name was known. */
function rememberRemovedFields({ inMemoryDb }: Pick<Collaborators, 'inMemoryDb'>): FindName {
  const names = new Map<string, string>()
  inMemoryDb.onChange(changes => {
    for (const { resource, before, after } of changes)
      if (resource === 'LIST_ELEMENT' && before && !after) {
        const { uuid, name } = before as ListElement
        names.set(uuid, name)
      }
  })
  return uuid => names.get(uuid)
}

/** What was written is saved in an entry that has left the screen meanwhile, and nobody would look for it there. */
export function emitArchivedEvent(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  about: ChangedEntry | undefined,
  { deprecated_at, listId, movedTo }: Pick<ListEntry, 'deprecated_at' | 'listId' | 'movedTo'>,
  written: readonly string[],
): void {
  if (!about || about.isArchived || !deprecated_at) return
  const place = { listId, uuid: about.uuid }
  const value = written.filter(Boolean).join('\n')
  const data: LostValue = { field: '', entry: about.title, value, place, ...(movedTo && { movedTo }) }
  if (data.value) emitEvent({ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data })
}

/** An answer that was lost is asked for again: by then somebody may have deleted the entry. */
export function lostValues(collaborators: Pick<Collaborators, 'emitEvent' | 'inMemoryDb'>) {
  const { emitEvent, inMemoryDb } = collaborators
  const findRemoved = rememberRemovedFields(collaborators)

  return async function tellOfLostValues(ask: Ask, change: ChangedValues, entry: ListEntry | null): Promise<void> {
    if (!entry) return
    const suspects = findSuspects(change, entry).map(field => ({
      ...field,
      name: field.name || findRemoved(field.uuid),
    }))
    if (!suspects.length) return
    // The change itself is saved, whatever becomes of this question.
    const list = { listAllId: entry.listId }
    const elements = await ask('GET lists/:listAllId/elements', list).catch(() => undefined)
    const gone = elements ? suspects.filter(({ uuid }) => elements.every(element => element.uuid !== uuid)) : []
    const isNameMissing = gone.some(({ name }) => !name)
    const archived = isNameMissing ? await ask('GET lists/:listAllId/deprecated-elements', list).catch(() => []) : []
    for (const { uuid, name, value } of gone) {
      const field = name || (archived.find(element => element.uuid === uuid)?.name ?? '')
      const number = change.payload[`${uuid}_number` as keyof EntryValues]
      const typed = typeof number === 'number' ? writeNumber(number, findManner(inMemoryDb.getData())) : undefined
      const data: LostValue = {
        field,
        entry: change.about?.title ?? '',
        value: value ?? typed ?? findTyped(change, uuid),
        place: { listId: entry.listId, uuid: entry.uuid, fieldUuid: uuid },
      }
      if (data.value) emitEvent({ name: 'workerError', workerErrorType: 'FIELD_GONE', data })
    }
  }
}
