import type { ComponentChildren } from 'preact'
import { component, device, ObservableValue, peek, text } from '#client/core'
import { ListRow, ListSection, Loaded, load } from '#client/ui'

/** In milliseconds: the store finishes what it is writing before the page begins anew. */
const reloadDelay = 500

function nameSystem(): string {
  const { isIOS, isAndroid, isMacOS, isWindows } = device
  const names = {
    iOS: isIOS,
    Android: isAndroid,
    macOS: isMacOS,
    Windows: isWindows,
    Linux: /Linux/.test(navigator.userAgent),
  }
  return Object.entries(names).find(([, isIt]) => isIt)?.[0] ?? text('PROFILE.OFFLINE.UNKNOWN')
}

interface OfflineStorageSettingsProps {
  /** Stands below, and comes no sooner: else it would move down. */
  children?: ComponentChildren
}

/** How much this device keeps for work without a connection, and the way to throw it away. */
export const OfflineStorageSettings = component<OfflineStorageSettingsProps>(
  'tavrikOfflineStorageSettings',
  ({ children$ }, scope) => {
    const store = scope.service('TavrikStore')
    const formats = scope.service('TavrikFileService')
    const isCleared$ = ObservableValue(false)
    const kept = load(scope, async () => {
      const [isSupported, size, lists] = await Promise.all([
        store.isIndexedDBSupported(),
        store.getSizeOfStorageInBytes().catch(() => null),
        store.getActiveListSynchronizations().catch(() => ({})),
      ])
      return { isSupported, size, amount: Object.values(lists).filter(list => list?.wasSynchronizedAtLeastOnce).length }
    })

    async function clear(): Promise<void> {
      if (peek(isCleared$)) return
      const title = text('PROFILE.OFFLINE.CLEAR_STORAGE.TITLE')
      const warning = !(await store.isQueueEmpty())
        ? 'PROFILE.OFFLINE.CLEAR_STORAGE.UNSAVED_CHANGES'
        : peek(store.isOnline$)
          ? null
          : 'PROFILE.OFFLINE.CLEAR_STORAGE.OFFLINE'
      if (warning) {
        const isSure = await scope
          .service('TavrikConfirmService')
          .confirmAsBoolean({ title, text: text(warning), okButtonText: title, okButtonClass: 'tavrik-button--danger' })
        if (!isSure) return
      }
      try {
        await store.clearOfflineStorage()
      } catch {
        scope
          .service('ToastService')
          .create({ type: 'error', title: text('PROFILE.OFFLINE.CLEAR_STORAGE.ERROR'), showOkayButton: true })
        return
      }
      isCleared$.setValue(true)
      setTimeout(() => location.reload(), reloadDelay)
    }
    return () => (
      <>
        <Loaded of={kept}>
          {({ isSupported, size, amount }) => (
            <ListSection
              header={text('PROFILE.TABS.OFFLINE_STORAGE')}
              footer={text('PROFILE.OFFLINE.LISTS', { count: amount })}
            >
              <ListRow title={text('PROFILE.OFFLINE.DEVICE')} right={nameSystem()} />
              <ListRow
                title={text('PROFILE.OFFLINE.SIZE')}
                right={size === null ? text('PROFILE.OFFLINE.SIZE_STRING.ERROR') : formats.formatFileSize(size)}
              />
              {isSupported && (
                <ListRow
                  kind="destructive"
                  icon="trash"
                  title={text('PROFILE.OFFLINE.CLEAR_STORAGE.TITLE')}
                  isDisabled={isCleared$.getValue()}
                  onPress={() => void clear()}
                />
              )}
            </ListSection>
          )}
        </Loaded>
        {kept.state$.getValue().at !== 'loading' && children$.getValue()}
      </>
    )
  },
)
