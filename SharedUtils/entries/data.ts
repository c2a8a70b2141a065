/**
 * What the rules for entries need to know of the data around them. The store and the server each have such a thing,
 * and run the same rules on it: so what a person sees at once equals what the server makes of it.
 */
import type { EntryMap, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'

export interface EntryData {
  /** When the person did what is being carried out, ISO in UTC. */
  readonly now: string
  /** Who did it; nobody for the guest of a public form. */
  readonly userId: number | null
  list(listId: number): List | undefined
  /** The live fields of a list, by uuid. */
  elements(listId: number): Readonly<Record<string, ListElement>> | undefined
  entries(listId: number): EntryMap | undefined
  /** How a person is shown inside an entry. */
  person(userId: number): object | undefined
}

/** One change being made: reads see what it has written so far. */
export interface EntryStep extends EntryData {
  /** Adds the entry, or puts it in place of the one with its uuid. Nobody changes an entry in place. */
  put(entry: ListEntry): void
  remove(listId: number, uuid: string): void
}
