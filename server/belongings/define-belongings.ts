/**
 * What hangs on an entry, a list or a folder goes where that goes. Each area that keeps such things says in a file
 * `<area>.belongings.ts`, as its default export, what becomes of them at each event. Whoever moves, copies, repeats,
 * archives or deletes something asks them all, and knows none of them.
 *
 * Each event wants an answer: a function, or the word that says why there is nothing to do. So an area can't forget one.
 */
import type { EntryValues, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import type { EntryOrigin } from '#shared/entries/data'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import type { EntryWriteStep } from '../entries/step'
import type { WriteContext } from '../rights/rights'
import type { Database, Runtime } from '../runtime'
import type { Translation } from './translation'

type Answer<Handler> =
  | Handler
  /** The new one begins without, or the old one keeps it. */
  | 'stays'
  /** It lies in the thing itself, or is found by it: it goes along unasked. */
  | 'follows'

export interface Successor {
  original: ListEntry
  /** Carries it on. */
  copy: ListEntry
  /** Which field's values went to which field, by their ids. */
  fields: EntryOrigin['fields']
}

export interface BelongingContext extends Consequence {
  /** What is new for what. Areas note what they copy, and later ones find it there. */
  translation: Translation
  /** Nobody is taken along who may not see the new place. */
  sees(userId: number, entry: ListEntry): boolean
}
type ForSuccessors = (what: BelongingContext, successors: readonly Successor[]) => ResourceChange[]
type ForEntries = (what: BelongingContext, entries: readonly ListEntry[]) => ResourceChange[]

export interface EntryEvents {
  /** To another list. The original is archived. */
  moved: Answer<ForSuccessors>
  /** Within its list, or to another one. */
  copied: Answer<ForSuccessors>
  /** The next one of its series has come. */
  repeated: Answer<ForSuccessors>
  archived: Answer<ForEntries>
  restored: Answer<ForEntries>
  /** For good. */
  deleted: Answer<ForEntries>
}

export interface CopyingCall extends WriteContext {
  runtime: Runtime
  user: User
}
export interface CopiedList {
  sourceListId: number
  targetListId: number
  /** Those that the person sees. */
  elements: readonly (readonly [original: ListElement, copy: ListElement])[]
  /** Of all that is copied together. */
  translation: Translation
}
/** With its entries, and what becomes of values that name anything in it. */
export interface FilledList extends CopiedList {
  /** The originals. */
  entries: readonly ListEntry[]
  findCopy(step: EntryWriteStep, original: ListEntry): ListEntry | undefined
  /** Of an entry, or of what entries are made from. */
  copyValues(step: EntryWriteStep, values: EntryValues): EntryValues
}
export interface CopiedFolder {
  sourceWorkspaceId: number
  targetWorkspaceId: number
  /** Of all that was copied along, also in other workspaces. */
  translation: Translation
}
export interface ChangeOfOrganization {
  /** All that went together. */
  listIds: readonly number[]
  from: number | null
  to: number | null
}

interface PlaceEvents<Copied> {
  copied: Answer<(call: CopyingCall, copied: Copied) => ResourceChange[]>
  /** Before its rows go, which they do by themselves wherever they name it. */
  deleted: Answer<(database: Database, id: number) => void>
}
export type FolderEvents = PlaceEvents<CopiedFolder>
export interface ListEvents extends PlaceEvents<FilledList> {
  /** To another folder. */
  moved: Answer<(what: Consequence, list: List) => void>
  /** By itself or with its folder. */
  changedOrganization: Answer<(what: Consequence, moved: ChangeOfOrganization) => ResourceChange[]>
}

export interface Belongings {
  /** Each of the area's tables that names an entry, a list or a folder. */
  tables: readonly string[]
  entry: EntryEvents | 'none'
  list: ListEvents | 'none'
  folder: FolderEvents | 'none'
}
export const defineBelongings = (belongings: Belongings): Belongings => belongings
