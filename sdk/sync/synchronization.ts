/**
 * Keeps lists and workspaces on this device, and up to date. Whatever is queued in the status is looked at by the next
 * run.
 */
import type { CopyOptions, ListTimes, SyncStatus, WorkspaceTimes } from '#contract/synchronization'
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators, Synchronization } from '../interfaces'
import { ReplacedStoreError } from '../storage/offline-database'
import { OfflineError } from '../transport/tavrik-fetch'
import { makeBackground } from './background'
import { makeCopies, SupersededError } from './copies'
import { mixedReadScope } from './entries.sync'
import { makeRecords } from './records'
import { makeRuns } from './runs'
import { makeStatusHandler } from './status'
import { isList, keyOf, type ListSubject, type Subject, type WorkspaceSubject } from './subjects'
import { makeThrottle } from './throttle'
import { makeEnsureSynchronizations, type WantedCopies } from './wanted'

declare module '../interfaces' {
  interface Synchronization {
    getSyncStatus(): SyncStatus
    createWorkspaceSynchronization(workspace: WorkspaceSubject & CopyOptions): Promise<void>
    deleteWorkspaceSynchronization(workspace: WorkspaceSubject): Promise<void>
    /** Fetches all entries of a list again. */
    resyncEntriesOfList(list: ListSubject): Promise<void>
    triggerWorkspaceSynchronization(workspace: WorkspaceSubject): void
    eventuallyTriggerWorkspaceSynchronization(workspace: WorkspaceSubject): void
    eventuallySynchronizeListActivities(list: ListSubject): void
    ensureSynchronizations(wanted: WantedCopies): Promise<void>
  }
}

const maxAutomaticEntries = 10_000

/** `pageLength`: so many records are asked for at a time. */
export function makeSynchronization(collaborators: Collaborators, pageLength = 5000): Synchronization {
  const records = makeRecords(collaborators)
  const copies = makeCopies(collaborators, pageLength)
  const status = makeStatusHandler(collaborators, () => runs.start())
  const runs = makeRuns(collaborators, status, synchronize)
  const callThrottled = makeThrottle()

  /** The times name how many entries there are. Somebody may see only a few of them. */
  async function isTooLong({ listId }: ListSubject, { listEntryCount }: ListTimes): Promise<boolean> {
    if (listEntryCount <= maxAutomaticEntries) return false
    const seen = await collaborators.tavrikFetch(
      'POST lists/:listAllId/entries/filter/total',
      {},
      { listAllId: listId },
    )
    return seen.total > maxAutomaticEntries
  }

  /** Follows from what the server says of a list: it may have to go, or to start over. */
  async function prepareList(list: ListSubject, times: ListTimes | null): Promise<void> {
    const { wasCreatedAutomatically, wasSynchronizedAtLeastOnce, syncId } = records.find(list) ?? {}
    if (!times) await records.forgetList(list)
    else if (wasCreatedAutomatically && !wasSynchronizedAtLeastOnce && (await isTooLong(list, times)))
      await records.deactivate(list)
    else if (syncId && times.syncId && syncId !== times.syncId) await records.startOver(list, { syncId: times.syncId })
    else if (times.syncId && !syncId) await records.note(list, { syncId: times.syncId })
  }

  async function synchronize(subject: Subject, times: ListTimes | WorkspaceTimes | null): Promise<void> {
    try {
      if (records.find(subject))
        await (isList(subject) ? prepareList(subject, times as ListTimes | null) : times || records.remove(subject))
      if (!times || !copies.isOutdated(subject, times as never)) {
        status.leave(subject)
        return
      }
      const isFirst = !records.find(subject)?.wasSynchronizedAtLeastOnce
      status.begin(subject)
      await copies.complete(subject, times as never)
      status.finish(subject, 'done')
      // What changed while it was on its way was told to nobody here.
      if (isFirst || isMixed(subject)) status.queue([subject])
    } catch (error) {
      if (error instanceof SupersededError) status.finish(subject, 'done')
      else await fail(subject, error)
    }
  }

  async function fail(subject: Subject, error: unknown): Promise<void> {
    const isKnown = error instanceof OfflineError || error instanceof ReplacedStoreError
    if (!isKnown) console.error('Synchronization failed: ', keyOf(subject), error)
    status.finish(subject, 'failed')
    const { name, stack } = error as Error
    // The disk may be what failed.
    await records.note(subject, { error: { ...TavrikError.from(error).toRecord(), name, stack } }).catch(() => {})
  }

  const isMixed = (subject: Subject) => isList(subject) && records.find(subject)?.syncId === mixedReadScope
  const trigger = (subject: Subject) => status.queue([subject], { isUrgent: true })
  const isNeeded = (subject: Subject) =>
    isList(subject) && collaborators.inMemoryDb.getNeededListIds().includes(subject.listId)
  /** The next run brings it all. That may be minutes away, and what people look at does not wait for it. */
  const isLeftToRun = (list: ListSubject) => status.isQueued(list) && !isNeeded(list)
  const eventuallyTrigger = (subject: Subject) => {
    if (!status.isQueued(subject)) callThrottled(keyOf(subject), () => trigger(subject))
  }
  function eventuallyUpdate(list: ListSubject, kind: string): void {
    if (isLeftToRun(list)) return
    callThrottled(`${keyOf(list)}-${kind}`, () => {
      // A later call of a burst may come after the end of the store.
      if (!collaborators.ended.aborted && !isLeftToRun(list) && records.find(list))
        copies.update(list, kind).then(
          () => isMixed(list) && trigger(list),
          () => trigger(list),
        )
    })
  }
  async function create(subject: Subject, options: CopyOptions): Promise<void> {
    await records.create(subject, options)
    trigger(subject)
  }

  return {
    getSyncStatus: status.get,
    createListSynchronization: ({ listId, ...options }) => create({ listId }, options),
    deleteListSynchronization: ({ listId }) => records.remove({ listId }),
    deactivateListSynchronization: ({ listId }) => records.deactivate({ listId }),
    createWorkspaceSynchronization: ({ workspaceId, ...options }) => create({ workspaceId }, options),
    deleteWorkspaceSynchronization: ({ workspaceId }) => records.remove({ workspaceId }),
    async resyncEntriesOfList({ listId }) {
      if (!records.find({ listId })) return
      await records.startOver({ listId })
      trigger({ listId })
    },
    triggerListSynchronization: ({ listId }) => trigger({ listId }),
    triggerWorkspaceSynchronization: ({ workspaceId }) => trigger({ workspaceId }),
    eventuallyTriggerListSynchronization: ({ listId }) => eventuallyTrigger({ listId }),
    eventuallyTriggerWorkspaceSynchronization: ({ workspaceId }) => eventuallyTrigger({ workspaceId }),
    eventuallySynchronizeListEntries: ({ listId }) => eventuallyUpdate({ listId }, 'entries'),
    eventuallySynchronizeListActivities: ({ listId }) => eventuallyUpdate({ listId }, 'activities'),
    ensureSynchronizations: makeEnsureSynchronizations(collaborators, { ...records, queue: status.queue }),
    ...makeBackground(collaborators, status),
    async whenIdle() {
      await runs.whenIdle()
      await copies.whenIdle()
    },
  }
}
