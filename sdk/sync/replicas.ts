/**
 * What a copy consists of: a row for each kind of record that a list or workspace has. Files `<area>.sync.ts`, in any
 * folder of the store, hold those of an area. A time stamp for which there is no row is left alone.
 */
import type { ResourceName } from '#contract/define'
import type { UserResourceTimes } from '#contract/synchronization'
import type { Ask, Collaborators, DataStep, InMemoryDb } from '../interfaces'
import type { Uuids } from '../storage/device'
import type { ListSubject, RecordOf, Subject, TimesOf, WorkspaceSubject } from './subjects'

/**
 * A copy while it is brought up to date. Its members throw when another one has taken its place, or somebody else works
 * here.
 */
export interface Replica<S extends Subject> {
  readonly subject: S
  readonly ask: Ask
  readonly emitEvent: Collaborators['emitEvent']
  /** Asks again where this resource has changed meanwhile: the answer may know nothing of that, and would take it back. */
  loadCurrent<T>(resource: ResourceName, load: () => Promise<T>): Promise<T>
  /** For kinds of which there are many. A page that is not full is the last one. */
  readonly pageLength: number
  readonly arrivedPages: InMemoryDb['arrivedPages']
  getRecord(): RecordOf<S>
  /**
   * Lays in what has come. Of the entries of a list, the step has those that `uuids` names. Set all of it, also what is
   * held already: the device may not have it.
   */
  write(write: (step: DataStep) => void, uuids?: Uuids): Promise<void>
  /** For what comes with it but is no part of the list or workspace, such as people. */
  writeShared(write: (step: DataStep) => void): Promise<void>
  /** Notes how far it has come: after what was written until then, so that nothing is taken to be here that is not. */
  note(marks: Partial<RecordOf<S>>): Promise<void>
}

export interface ReplicaKind<S extends Subject> {
  /** Others hold copies of what these say, and come after them. */
  isFirst?: true
  isOutdated(record: RecordOf<S>, times: TimesOf<S>): boolean
  /** Without `times` somebody said that there is news. */
  update(copy: Replica<S>, times?: TimesOf<S>): Promise<void>
}
/** What belongs to the person, and to no list or workspace. */
export interface PersonKind {
  /** It is fetched when one of these is other than at the last time. */
  times: readonly (keyof UserResourceTimes)[]
  /** `write` does nothing for somebody who has signed out meanwhile. */
  update(collaborators: Collaborators, write: (write: (step: DataStep) => void) => Promise<void>): Promise<unknown>
}

export interface Replicas {
  person?: Readonly<Record<string, PersonKind>>
  list?: Readonly<Record<string, ReplicaKind<ListSubject>>>
  workspace?: Readonly<Record<string, ReplicaKind<WorkspaceSubject>>>
}
export const defineReplicas = (kinds: Replicas): Replicas => kinds

/** Null: the server has nothing of that kind. */
export const isNewer = (time: string | null | undefined, mark: string | undefined): boolean =>
  time !== null && !(time && mark && Date.parse(time) <= Date.parse(mark))

type KeyWith<T, Value> = { [Key in keyof T]-?: Exclude<T[Key], undefined> extends Value ? Key : never }[keyof T]

interface WholeKind<S extends Subject, T> {
  /** The server's time stamp, and where it is noted once its records are here. */
  time: KeyWith<TimesOf<S>, string | null>
  mark: KeyWith<RecordOf<S>, string>
  isFirst?: true
  /** Its place, which what is loaded replaces as a whole. */
  resource: ResourceName
  load(copy: Replica<S>): Promise<T>
  take(step: DataStep, subject: S, loaded: T): void
  /** Which entries `take` needs. */
  uuids?: Uuids
}

/** A kind of which there are so few records that all of them are fetched when one has changed. */
export const wholeKind = <S extends Subject, T>({
  time,
  mark,
  isFirst,
  resource,
  load,
  take,
  uuids,
}: WholeKind<S, T>): ReplicaKind<S> => ({
  ...(isFirst && { isFirst }),
  isOutdated: (record, times) => isNewer(times[time] as string | null, record[mark] as string | undefined),
  async update(copy, times) {
    const loaded = await copy.loadCurrent(resource, () => load(copy))
    await copy.write(step => take(step, copy.subject, loaded), uuids)
    if (times?.[time]) await copy.note({ [mark]: times[time] } as Partial<RecordOf<S>>)
  },
})
