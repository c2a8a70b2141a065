/** Brings the copies of lists and workspaces up to date, kind by kind. */
import { partition } from 'es-toolkit'
import type { Collaborators, Data, DataStep } from '../interfaces'
import { askUntilCurrent } from '../storage/overtaken'
import type { Replica, ReplicaKind, Replicas } from './replicas'
import { findRecord, isList, isSameCopy, keyOf, type RecordOf, type Subject, setRecord, type TimesOf } from './subjects'

const files = Object.values(import.meta.glob<Replicas>('../*/*.sync.ts', { eager: true, import: 'default' }))
const kindsOf = <S extends Subject>(subject: S) => {
  const kinds = files.flatMap(file =>
    Object.entries((isList(subject) ? file.list : file.workspace) ?? {}),
  ) as unknown as [string, ReplicaKind<S>][]
  return partition(kinds, ([, { isFirst }]) => isFirst === true).flat()
}

/** The copy was given up, or begun anew, since this one was opened. */
export class SupersededError extends Error {
  override name = 'SupersededError'
}

export interface Copies {
  /** Also a copy that was never completed, where nothing is to be fetched. */
  isOutdated<S extends Subject>(subject: S, times: TimesOf<S>): boolean
  /** Fetches all that is outdated by these time stamps. From then on it can be used offline. */
  complete<S extends Subject>(subject: S, times: TimesOf<S>): Promise<void>
  /** Fetches what is new of one kind. */
  update(subject: Subject, kind: string): Promise<void>
  /** Settles when nothing is under way. */
  whenIdle(): Promise<void>
}

export function makeCopies(
  {
    inMemoryDb,
    tavrikFetch,
    letPagesGoFirst,
    emitEvent,
  }: Pick<Collaborators, 'inMemoryDb' | 'tavrikFetch' | 'letPagesGoFirst' | 'emitEvent'>,
  pageLength: number,
): Copies {
  /** The last update of each copy. */
  const updates = new Map<string, Promise<void>>()

  function openCopy<S extends Subject>(subject: S): Replica<S> {
    const started = findRecord(inMemoryDb.getData(), subject)
    const getRecord = (data: Data = inMemoryDb.getData()) => {
      const record = findRecord(data, subject)
      if (!record || !started || !isSameCopy(record, started))
        throw new SupersededError(`${keyOf(subject)} is no longer the copy that it was`)
      return record
    }
    const checked = (write: (step: DataStep) => void) => (step: DataStep) => {
      getRecord(step)
      write(step)
    }
    return {
      subject,
      ask: (async (...question: Parameters<typeof tavrikFetch>) => {
        await letPagesGoFirst()
        getRecord()
        return tavrikFetch(...question)
      }) as typeof tavrikFetch,
      emitEvent,
      loadCurrent: (resource, load) => askUntilCurrent(inMemoryDb, [resource], load, subject),
      pageLength,
      arrivedPages: inMemoryDb.arrivedPages,
      getRecord: () => getRecord(),
      note: marks =>
        inMemoryDb.update(step => setRecord(step, subject, { ...getRecord(step), ...marks } as RecordOf<S>)),
      async write(write, uuids = []) {
        await letPagesGoFirst()
        await inMemoryDb.updateCopy(subject, uuids, checked(write))
      },
      writeShared: write => inMemoryDb.update(checked(write)),
    }
  }

  async function fetchKinds<S extends Subject>(
    copy: Replica<S>,
    kinds: readonly (readonly [string, ReplicaKind<S>])[],
    times?: TimesOf<S>,
  ): Promise<void> {
    const failures: unknown[] = []
    // One that fails holds none of the others back.
    for (const [, kind] of kinds) await kind.update(copy, times).catch(error => failures.push(error))
    if (failures.length) throw failures.find(error => error instanceof SupersededError) ?? failures[0]
  }
  const findOutdated = <S extends Subject>(subject: S, record: RecordOf<S>, times: TimesOf<S>) =>
    kindsOf(subject).filter(([, kind]) => kind.isOutdated(record, times))

  /** One after the other, so that no kind is laid over what came later. */
  function inTurn<S extends Subject>(subject: S, run: (copy: Replica<S>) => Promise<void>): Promise<void> {
    const key = keyOf(subject)
    // The copy of this moment is meant, not one that may have taken its place when it is its turn.
    const copy = openCopy(subject)
    const updated = (updates.get(key) ?? Promise.resolve()).then(() => run(copy))
    const settled = updated.catch(() => {}).then(() => void (updates.get(key) === settled && updates.delete(key)))
    updates.set(key, settled)
    return updated
  }

  return {
    isOutdated(subject, times) {
      const record = findRecord(inMemoryDb.getData(), subject)
      return Boolean(record && (!record.wasSynchronizedAtLeastOnce || findOutdated(subject, record, times).length))
    },
    complete: (subject, times) =>
      inTurn(subject, async copy => {
        await fetchKinds(copy, findOutdated(subject, copy.getRecord(), times), times)
        const completed = { wasSynchronizedAtLeastOnce: true, last_completed_at: new Date().toISOString(), error: null }
        await copy.note(completed as Partial<RecordOf<typeof subject>>)
      }),
    update: (subject, name) =>
      inTurn(subject, copy =>
        fetchKinds(
          copy,
          kindsOf(subject).filter(([each]) => each === name),
        ),
      ),
    async whenIdle() {
      while (updates.size) await Promise.all(updates.values())
    },
  }
}
