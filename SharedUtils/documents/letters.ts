/** Single letters of the shared text, each with the number that its writer gave it. */
import * as Y from 'yjs'
import { itemsOf } from './texts'

export const isNext = ({ client, clock }: Y.ID, length: number, next: Y.ID) =>
  client === next.client && clock + length === next.clock

/** What came, as its sender wrote it. */
export type SentUpdate = ReturnType<typeof Y.decodeUpdate>

/** Whether they say of all that they write anew what it stands for. */
export const isFromExact = ({ structs }: SentUpdate): boolean => structs.every(({ id }) => id.client >= firstExactId)

/** The letter as far behind `to` as this one is behind `from`, if it is one of so many. */
export function follow(letter: Y.ID, from: Y.ID, length: number, to: Y.ID): Y.ID | null {
  const offset = letter.clock - from.clock
  return letter.client === from.client && offset >= 0 && offset < length
    ? Y.createID(to.client, to.clock + offset)
    : null
}

export function findLive({ store }: Y.Doc, { client, clock }: Y.ID): Y.Item | null {
  if (clock >= Y.getState(store, client)) return null
  const item = Y.getItem(store, Y.createID(client, clock)) as Y.Item | Y.GC
  return item instanceof Y.Item && !item.deleted ? item : null
}

export const lettersIn = (type: Y.XmlFragment | Y.XmlText): Y.ID[] =>
  [...itemsOf(type)].flatMap(({ deleted, content, id, length }) => {
    if (deleted) return []
    if (content instanceof Y.ContentType) return lettersIn(content.type as Y.XmlFragment)
    if (!(content instanceof Y.ContentString)) return []
    return Array.from({ length }, (_, at) => Y.createID(id.client, id.clock + at))
  })

export function overlap(
  one: Y.ID,
  length: number,
  other: Y.ID,
  otherLength: number,
): { start: number; end: number } | null {
  const start = Math.max(one.clock, other.clock)
  const end = Math.min(one.clock + length, other.clock + otherLength)
  return one.client === other.client && start < end ? { start, end } : null
}

/** Such a document writes each letter right behind the one that its writer saw there. */
export const firstExactId = 2 ** 32
/**
 * Where all texts meet, the numbers are smaller than this. Of two letters at the same place the smaller number stands first: so what
 * comes from there goes before the rest of the word that somebody is still typing.
 */
export const firstPageId = 2 ** 33

/**
 * A document for somebody who writes. The library puts letters behind what is gone, wherever that is. Here they stand behind the
 * letter that their writer saw before them, so that they go along with that one. Its number says that it does: other documents
 * have smaller ones.
 */
export function openExactDocument({ isMeeting = false } = {}): Y.Doc {
  const doc = new Y.Doc()
  doc.clientID += isMeeting ? firstExactId : firstPageId
  return doc
}

export const isExactLetter = ({ client }: Pick<Y.ID, 'client'>): boolean => client >= firstExactId

/** Behind this letter of the text, or at its start. */
export function insertBehind(change: Y.Transaction, text: Y.XmlText, letter: Y.ID | null, words: string): Y.ID {
  const { store, clientID } = change.doc
  const left = letter && Y.getItemCleanEnd(change, store, letter)
  // What is gone from there may stand elsewhere: whatever is written here belongs before what is still there.
  let right = left ? left.right : text._start
  while (right && (right.deleted || !(left || right.countable))) right = right.right
  const id = Y.createID(clientID, Y.getState(store, clientID))
  const content = new Y.ContentString(words)
  new Y.Item(id, left, left?.lastId ?? null, right, right?.id ?? null, text, null, content).integrate(change, 0)
  const { _searchMarker } = text
  if (_searchMarker) _searchMarker.length = 0
  return id
}

export const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`

export function removeLetters(change: Y.Transaction, { client, clock }: Y.ID, length: number): void {
  for (let at = clock; at < clock + length; ) {
    const item = Y.getItemCleanStart(change, Y.createID(client, at))
    if (item.length > clock + length - at)
      Y.getItemCleanEnd(change, change.doc.store, Y.createID(client, clock + length - 1))
    at += item.length
    if (!item.deleted) item.delete(change)
  }
}
