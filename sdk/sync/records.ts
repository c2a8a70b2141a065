/**
 * The records of what is kept here: from the moment in which somebody wanted a list or workspace until nobody does.
 * With its record goes all that was copied.
 */

import type { ResourceName } from '#contract/define'
import type { CopyOptions } from '#contract/synchronization'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { Collaborators, DataStep } from '../interfaces'
import { findRecord, isLostList, type ListSubject, type RecordOf, type Subject, setRecord } from './subjects'

/** The server's clock is known to about a second. */
const clockMargin = 2000

export function makeRecords({ inMemoryDb, tavrikFetch }: Pick<Collaborators, 'inMemoryDb' | 'tavrikFetch'>) {
  const newRecord = <S extends Subject>(
    subject: S,
    { activitiesFilter, wasCreatedAutomatically = false }: CopyOptions,
  ) =>
    ({
      ...subject,
      copyUuid: createUUID(),
      created_at: new Date(tavrikFetch.serverTime().getTime() - clockMargin).toISOString(),
      last_completed_at: null,
      wasSynchronizedAtLeastOnce: false,
      activitiesFilter: activitiesFilter ?? activityTypes.FILTER.CHAT,
      wasCreatedAutomatically,
    }) as unknown as RecordOf<S>

  /** The fields of a list serve whoever has it open, as long as it is one of theirs. */
  const clear = (subject: Subject, write: (step: DataStep) => void, staying: readonly ResourceName[] = []) =>
    inMemoryDb.clearRecordsOf(
      subject,
      isLostList(inMemoryDb.getData(), subject) ? [] : ['LIST_ELEMENTS', ...staying],
      write,
    )

  return {
    find: <S extends Subject>(subject: S) => findRecord(inMemoryDb.getData(), subject),
    note: <S extends Subject>(subject: S, values: Partial<RecordOf<S>>) =>
      inMemoryDb.update(step => {
        const record = findRecord(step, subject)
        if (record) setRecord(step, subject, { ...record, ...values } as RecordOf<S>)
      }),
    async create(subject: Subject, options: CopyOptions): Promise<void> {
      await inMemoryDb.initialLoad
      if (!inMemoryDb.isIndexedDBSupported()) throw new TavrikError('BAD_REQUEST', 'IndexedDB is not supported')
      await inMemoryDb.update(step => setRecord(step, subject, newRecord(subject, options)))
    },
    remove: (subject: Subject) => clear(subject, step => setRecord(step, subject, null)),
    /** It is not wanted here, also not by itself. */
    deactivate: (list: ListSubject) =>
      clear(list, step => setRecord(step, list, { ...list, deactivated_at: new Date().toISOString() })),
    /**
     * Whoever sees all entries now may go on seeing those that are held, and changing them, until the new copy takes
     * their place.
     */
    startOver: (list: ListSubject, values: Partial<RecordOf<ListSubject>> = {}) =>
      clear(
        list,
        step => setRecord(step, list, { ...newRecord(list, findRecord(step, list) ?? {}), ...values }),
        values.syncId === 'all' ? ['LIST_ENTRIES'] : [],
      ),
    /** The server doesn't offer it to this person any more. */
    forgetList: (list: ListSubject) =>
      inMemoryDb.clearRecordsOf(list, [], step => {
        step.set('LIST', { id: list.listId }, null)
        setRecord(step, list, null)
      }),
  }
}
