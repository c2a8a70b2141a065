/** `SynchronizationService`: how far this device has come with its copies of lists and workspaces. */
import { type Needs, type Observable, ObservableValue } from '#client/core'
import type { SyncStatus } from '#contract/synchronization'

export interface SynchronizationService {
  /** Null until the store has told. */
  syncStatus$: Observable<SyncStatus | null>
  /** Whether it has lasted long enough to be worth a sign. */
  showSyncStatus$: Observable<boolean>
}

declare module '#client/core' {
  interface Services {
    SynchronizationService: SynchronizationService
  }
}

const slowSyncMs = 2000

export function makeSynchronizationService({
  TavrikStore,
  PageScope,
}: Needs<'TavrikStore' | 'PageScope'>): SynchronizationService {
  const syncStatus$ = ObservableValue<SyncStatus | null>(null)
  const showSyncStatus$ = ObservableValue(false)
  let stopWaiting: (() => void) | undefined
  function take(status: SyncStatus): void {
    syncStatus$.setValue(status)
    if (status.inProgress) {
      stopWaiting ??= PageScope.after(slowSyncMs, () => showSyncStatus$.setValue(true))
      return
    }
    stopWaiting?.()
    stopWaiting = undefined
    showSyncStatus$.setValue(false)
  }
  PageScope.own(TavrikStore.onSyncStatusChanged(take))
  TavrikStore.getSyncStatus().then(
    status => syncStatus$.getValue() ?? take(status),
    // Whatever comes next is told.
    () => {},
  )
  return { syncStatus$: syncStatus$.readOnly(), showSyncStatus$: showSyncStatus$.readOnly() }
}
