import { keepTrying, type Observable, ObservableValue, type Scope, text } from '#client/core'
import type { Toast } from '#client/ui'

export interface OfflineCopy {
  isActive$: Observable<boolean>
  /** Fails when the device could not keep the list; the user was told why, where that is known. */
  set(isActive: boolean): Promise<unknown>
}

/** Whether this device keeps a list, so that it opens without a connection. */
export function followOffline(scope: Scope, listId: number): OfflineCopy {
  const store = scope.service('TavrikStore')
  const isActive$ = ObservableValue(false)
  let toast: Toast | undefined
  keepTrying(scope, async () => isActive$.setValue(Boolean(await store.getListSynchronization({ listId }))))()
  scope.own(
    store.onListSynchronizationChanged(changed => {
      if (changed.listId === listId) isActive$.setValue(Boolean(changed.synchronization))
    }),
  )
  return {
    isActive$,
    async set(isActive) {
      if (!isActive) return store.deactivateListSyncForList({ listId })
      try {
        return await store.activateListSyncForList({ listId })
      } catch (error) {
        if (!(await store.isIndexedDBSupported())) {
          toast ??= scope.service('ToastService').error(text('INDEXED_DB_NOT_SUPPORTED'), {
            onClose: () => (toast = undefined),
          } as never)
        }
        throw error
      }
    },
  }
}
