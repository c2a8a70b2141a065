import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'

/** The tags that the reader gave an entry, seen by nobody else. */
export interface UserTagAssignment {
  listId: number
  listEntryId: number
  tagIds: readonly number[]
}

/** Whose person, zone and weeks are meant. Guests have the zone of their device, and nothing else. */
export type EntryReader = Pick<User, 'timezone' | 'settings'> & Partial<Pick<User, 'id'>>

/** What a filter tree refers to besides the entry. */
export interface FilterContext {
  listElementsByUuid: Readonly<Record<string, ListElement>>
  currentUser?: EntryReader | null
  /** Only trees that ask for tags need them. */
  userTagAssignments?: readonly UserTagAssignment[] | null
  /** The moment at which "today" is worked out. */
  now?: number
}

export type EntryTest = (entry: NewEntry) => boolean
