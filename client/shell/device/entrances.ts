/** Ways into the phone app besides its own icon: the shortcuts at that icon, and what other apps share with it. */
import { type Needs, nameInSentence, ObservableValue, text } from '#client/core'
import type { DeviceShortcut, SharedItem } from './device-shell'

type Dependencies = Needs<
  | 'DeviceShell'
  | 'TavrikMobileIntentService'
  | 'TavrikLanguageService'
  | 'AuthenticationService'
  | 'GlobalShortcutsService'
  | 'Areas'
  | 'appConfig'
>

/** Both need the dialogs, which come with the areas, and somebody who is signed in. */
function whenReady({ AuthenticationService, Areas }: Dependencies, action: () => void): void {
  ObservableValue.when(AuthenticationService.isRegistered$, () => ObservableValue.when(Areas.isAllThere$, action))
}

function findShortcuts({ GlobalShortcutsService: service }: Dependencies): (DeviceShortcut & { run(): void })[] {
  return [
    service.isAddEntrySupported && {
      id: 'GLOBAL_ADD_ENTRIES',
      icon: 'ADD' as const,
      title: text('CREATE_ENTRY', { entryName: nameInSentence(null) }),
      run: service.openAddEntryDialog,
    },
    service.isSearchSupported && {
      id: 'GLOBAL_SEARCH',
      icon: 'SEARCH' as const,
      title: text('GLOBAL_SEARCH.SEARCH'),
      run: service.openSearchDialog,
    },
  ].flatMap(shortcut => shortcut || [])
}

async function offerShortcuts(needed: Dependencies): Promise<void> {
  const { DeviceShell: shell, TavrikMobileIntentService, TavrikLanguageService } = needed
  const plugin = shell?.shortcuts
  if (!plugin || !(await plugin.isSupported())) return
  await TavrikLanguageService.isReady()
  const shortcuts = findShortcuts(needed)
  if (!shortcuts.length) return
  const press = (id: unknown) => {
    const pressed = shortcuts.find(shortcut => shortcut.id === id)
    if (pressed) whenReady(needed, pressed.run)
  }
  if (TavrikMobileIntentService.isSupported())
    TavrikMobileIntentService.registerListener(({ extras }) =>
      press(Object.entries(extras).find(([key]) => key.endsWith('TAVRIK_SHORTCUT_ID'))?.[1]),
    )
  else plugin.onPress?.(press)
  await plugin.set(shortcuts.map(({ id, icon, title }) => ({ id, icon, title })))
}

function takeShares(needed: Dependencies): void {
  const { DeviceShell: shell, TavrikMobileIntentService, appConfig } = needed
  /** One for all: what is shared while its dialog is open joins what stands there. */
  let handle: ReturnType<typeof appConfig.getInContext<'mobileShareHandler'>> = null
  const take = (items: readonly SharedItem[] = []) =>
    items.length > 0 &&
    whenReady(needed, () => {
      handle ??= appConfig.getInContext('mobileShareHandler')
      handle?.({ items })
    })
  TavrikMobileIntentService.registerListener(({ items }) => void take(items))
  shell?.onShare?.(({ items }) => void take(items))
}

export function openEntrances(needed: Dependencies): void {
  takeShares(needed)
  // Which shortcuts there are is known once their areas have come.
  ObservableValue.when(needed.Areas.isAllThere$, () => void offerShortcuts(needed).catch(() => {}))
}
