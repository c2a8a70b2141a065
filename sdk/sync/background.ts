/** Looks at all that is kept here every five minutes, and whenever the connection is back. */
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators, Synchronization } from '../interfaces'
import { findRecord, type Subject } from './subjects'

const every = 300_000

type Dependencies = Pick<Collaborators, 'inMemoryDb' | 'connectionChecker' | 'ended'>
type Background = Pick<Synchronization, 'startBackgroundSynchronization' | 'triggerBackgroundSynchronization'>

export function makeBackground(
  { inMemoryDb, connectionChecker, ended }: Dependencies,
  { queue }: { queue(subjects: readonly Subject[]): void },
): Background {
  let isStarted = false

  async function queueAll(): Promise<void> {
    if (!connectionChecker.isOnline()) throw new TavrikError('NOT_AVAILABLE_OFFLINE', 'Cannot sync when offline.')
    await inMemoryDb.initialLoad
    const data = inMemoryDb.getData()
    if (!data.get('ACCESS_TOKEN', {}))
      throw new TavrikError('UNAUTHENTICATED', 'Cannot sync without an authentication token.')
    const lists = Object.values(data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}).map(({ listId }) => ({ listId }))
    const workspaces = Object.values(data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {}).map(({ workspaceId }) => ({
      workspaceId,
    }))
    queue([...lists, ...workspaces].filter(subject => findRecord(data, subject)))
  }

  return {
    triggerBackgroundSynchronization: queueAll,
    startBackgroundSynchronization() {
      if (isStarted) return null
      isStarted = true
      // Refused now, it is done when the connection is there.
      const tryAgain = () => void queueAll().catch(() => {})
      const timer = setInterval(tryAgain, every)
      let wasOnline = connectionChecker.isOnline()
      const stop = connectionChecker.onConnectionChanged(({ onLine }) => {
        if (onLine && !wasOnline) tryAgain()
        wasOnline = onLine
      })
      ended.addEventListener('abort', () => {
        clearInterval(timer)
        stop()
      })
      return queueAll().then(() => null)
    },
  }
}
