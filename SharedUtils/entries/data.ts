/**
 * What the rules for entries need to know of the data around them. The store and the server each have such a thing, and
 * run the same rules on it: so what a person sees at once equals what the server makes of it.
 */
import type { PublicUser } from '#contract/accounts'
import type { EntryMap, EntryReference, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List, ListElement } from '#contract/lists'
import type { EntryReader } from '../filters/context'
import type { ListEnds } from './ends'

export type EntryPerson = Pick<PublicUser, 'id' | 'displayname' | 'initials'> & Partial<PublicUser>

export interface EntryData {
  /** When the person did what is being carried out, ISO in UTC. */
  readonly now: string
  /** Who did it. */
  readonly user: EntryReader | null
  list(listId: number): List | undefined
  /** The live fields of a list, by uuid. */
  elements(listId: number): Readonly<Record<string, ListElement>> | undefined
  /** As they are now: who writes in between asks again. */
  entries(listId: number): EntryMap | undefined
  /** Where somebody keeps them. */
  ends?(listId: number): ListEnds
  /** How a person is shown inside an entry. */
  person(userId: number): EntryPerson | undefined
  /**
   * How a file is shown inside an entry, where that is known. Files that an entry holds already are taken from there.
   */
  file(fileId: number): StoredFile | undefined
  /**
   * What others in the field's list say of an entry to which it can refer. A device asks where it doesn't hold that one.
   */
  findReference?(element: ListElement, uuid: string): EntryReference | undefined
}

/** What a new entry carries on. What hangs on the other one follows it: files, reminders, comments and so on. */
export interface EntryOrigin {
  /** As it was. */
  entry: ListEntry
  /** Moved: the other one is archived. Repeated: this is the next one of its series. */
  by: 'move' | 'copy' | 'repetition'
  /** Which field's values went to which field, by their ids. */
  fields: ReadonlyMap<number, number>
}

/** One change being made: reads see what it has written so far. When a rule throws, nothing of the step holds. */
export interface EntryStep extends EntryData {
  /**
   * Adds the entry, or puts it in place of the one with its uuid. Nobody changes an entry in place.
   * Answers with it as it is held now: the server gives new ones their `id` and `shortId`.
   */
  put(entry: ListEntry): ListEntry
  remove(listId: number, uuid: string): void
  /** Whoever writes a copy, or brings it more, says of what. The store need not know: what else follows is the server's. */
  noteOrigin?(copy: ListEntry, origin: EntryOrigin): void
  /** Whether this person may make entries of that list refer back. Everybody may where nobody says so. */
  mayReferTo?(listId: number): boolean
  /** Whether whoever led this field to its list may do so today. Asked only where this person may not, as the next ones. */
  mayAuthorRefer?(element: ListElement): boolean
  sees?(listId: number, uuid: string): boolean
  /** Whether they lately made an entry refer no more to the one with this uuid. */
  hasTakenFrom?(entry: ListEntry, uuid: string): boolean
}
