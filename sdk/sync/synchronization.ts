/**
 * Keeps lists and workspaces on this device, and up to date. Each has a record from the moment in which somebody wanted it here;
 * what is queued in the status is looked at by the next run.
 */
import type { ListTimes, SyncStatus, WorkspaceTimes } from '#contract/synchronization'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Collaborators, Step, Synchronization } from '../interfaces'
import { OfflineError } from '../transport/tavrik-fetch'
import { makeBackground } from './background'
import { makeCopies, SupersededError } from './copies'
import { makeRuns } from './runs'
import { makeStatusHandler } from './status'
import { type CopyOptions, findRecord, isList, keyOf, type ListSubject, type RecordOf, type Subject, setRecord, type WorkspaceSubject } from './subjects'
import { makeThrottle } from './throttle'
import { makeEnsureSynchronizations, type Wanted } from './wanted'

declare module '../interfaces' {
  interface Synchronization {
    getSyncStatus(): SyncStatus
    createWorkspaceSynchronization(workspace: WorkspaceSubject & CopyOptions): Promise<void>
    deleteWorkspaceSynchronization(workspace: WorkspaceSubject): Promise<void>
    /** Fetches all entries of a list again. */
    resyncEntriesOfList(list: ListSubject): Promise<void>
    triggerWorkspaceSynchronization(workspace: WorkspaceSubject): void
    eventuallyTriggerWorkspaceSynchronization(workspace: WorkspaceSubject): void
    ensureSynchronizations(wanted: Wanted): Promise<void>
  }
}

const longestAutomatic = 10_000
/** The server's clock is known to about a second. */
const clockMargin = 2000

/** `pageLength`: so many records are asked for at a time. */
export function makeSynchronization(collaborators: Collaborators, pageLength = 5000): Synchronization {
  const { inMemoryDb, tavrikFetch } = collaborators
  const copies = makeCopies(collaborators, pageLength)
  const status = makeStatusHandler(collaborators, () => runs.start())
  const runs = makeRuns(collaborators, status, synchronize)
  const callThrottled = makeThrottle()
  const find = <S extends Subject>(subject: S) => findRecord(inMemoryDb.getData(), subject)
  const note = <S extends Subject>(subject: S, values: Partial<RecordOf<S>>) =>
    inMemoryDb.update(step => {
      const record = findRecord(step, subject)
      if (record) setRecord(step, subject, { ...record, ...values } as RecordOf<S>)
    })

  const newRecord = <S extends Subject>(subject: S, { activitiesFilter, wasCreatedAutomatically = false }: CopyOptions) =>
    ({
      ...subject,
      created_at: new Date(tavrikFetch.serverTime().getTime() - clockMargin).toISOString(),
      last_completed_at: null,
      wasSynchronizedAtLeastOnce: false,
      activitiesFilter: activitiesFilter ?? activityTypes.FILTER.CHAT,
      wasCreatedAutomatically,
    }) as unknown as RecordOf<S>

  async function create(subject: Subject, options: CopyOptions): Promise<void> {
    await inMemoryDb.initialLoad
    if (!inMemoryDb.isIndexedDBSupported()) throw new Error('IndexedDB is not supported')
    await inMemoryDb.update(step => setRecord(step, subject, newRecord(subject, options)))
  }
  /** The fields of a list and the views of a workspace serve whoever has it open. */
  const clear = (subject: Subject, write: (step: Step) => void) => inMemoryDb.clearRecordsOf(subject, ['LIST_ELEMENTS', 'WORKSPACE_VIEWS' as never], write)
  const remove = (subject: Subject) => clear(subject, step => setRecord(step, subject, null))
  const deactivate = (list: ListSubject) => clear(list, step => setRecord(step, list, { ...list, deactivated_at: new Date().toISOString() }))

  const startOver = (list: ListSubject, values: Partial<RecordOf<ListSubject>>) =>
    clear(list, step => setRecord(step, list, { ...newRecord(list, findRecord(step, list) ?? {}), ...values }))

  /** The server doesn't offer it to this person any more. */
  const forgetList = (list: ListSubject) =>
    inMemoryDb.clearRecordsOf(list, [], step => {
      step.set('LIST', { id: list.listId }, null)
      setRecord(step, list, null)
    })

  async function prepareList(list: ListSubject, times: ListTimes | null): Promise<void> {
    const { wasCreatedAutomatically, wasSynchronizedAtLeastOnce, syncId } = find(list) ?? {}
    if (!times) await forgetList(list)
    else if (wasCreatedAutomatically && !wasSynchronizedAtLeastOnce && times.listEntryCount > longestAutomatic) await deactivate(list)
    else if (syncId && times.syncId && syncId !== times.syncId) await startOver(list, { syncId: times.syncId })
    else if (times.syncId && !syncId) await note(list, { syncId: times.syncId })
  }

  async function synchronize(subject: Subject, times: ListTimes | WorkspaceTimes | null): Promise<void> {
    try {
      if (find(subject)) await (isList(subject) ? prepareList(subject, times as ListTimes | null) : times || remove(subject))
      if (!times || !copies.isOutdated(subject, times as never)) {
        status.leave(subject)
        return
      }
      const isFirst = !find(subject)?.wasSynchronizedAtLeastOnce
      status.begin(subject)
      await copies.complete(subject, times as never)
      status.finish(subject, 'done')
      // What changed while it was on its way was told to nobody here.
      if (isFirst) status.queue([subject])
    } catch (error) {
      if (error instanceof SupersededError) status.finish(subject, 'done')
      else await fail(subject, error)
    }
  }

  async function fail(subject: Subject, error: unknown): Promise<void> {
    if (!(error instanceof OfflineError)) console.error('Synchronization failed: ', keyOf(subject), error)
    status.finish(subject, 'failed')
    const { name, stack, message, code, description } = error as Error & { code?: string; description?: string }
    // The disk may be what failed.
    await note(subject, { error: { name, stack, message, code, description } }).catch(() => {})
  }

  const trigger = (subject: Subject) => status.queue([subject], { isUrgent: true })
  const eventuallyTrigger = (subject: Subject) => {
    if (!status.isQueued(subject)) callThrottled(keyOf(subject), () => trigger(subject))
  }
  async function createAndTrigger(subject: Subject, options: CopyOptions): Promise<void> {
    await create(subject, options)
    trigger(subject)
  }

  return {
    getSyncStatus: status.get,
    createListSynchronization: ({ listId, ...options }) => createAndTrigger({ listId }, options),
    deleteListSynchronization: ({ listId }) => remove({ listId }),
    deactivateListSynchronization: ({ listId }) => deactivate({ listId }),
    createWorkspaceSynchronization: ({ workspaceId, ...options }) => createAndTrigger({ workspaceId }, options),
    deleteWorkspaceSynchronization: ({ workspaceId }) => remove({ workspaceId }),
    async resyncEntriesOfList({ listId }) {
      if (!find({ listId })) return
      await startOver({ listId }, {})
      trigger({ listId })
    },
    triggerListSynchronization: ({ listId }) => trigger({ listId }),
    triggerWorkspaceSynchronization: ({ workspaceId }) => trigger({ workspaceId }),
    eventuallyTriggerListSynchronization: ({ listId }) => eventuallyTrigger({ listId }),
    eventuallyTriggerWorkspaceSynchronization: ({ workspaceId }) => eventuallyTrigger({ workspaceId }),
    eventuallySynchronizeListEntries({ listId }) {
      const list = { listId }
      if (status.isQueued(list)) return
      callThrottled(`${keyOf(list)}-entries`, () => {
        if (!status.isQueued(list) && find(list)) copies.update(list, 'entries').catch(() => trigger(list))
      })
    },
    ensureSynchronizations: makeEnsureSynchronizations(collaborators, { create, remove, queue: status.queue }),
    ...makeBackground(collaborators, { queue: status.queue }),
    async whenIdle() {
      await runs.whenIdle()
      await copies.whenIdle()
    },
  }
}
