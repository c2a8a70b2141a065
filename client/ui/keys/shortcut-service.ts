import { findService, ignoreCancel, type Needs } from '#client/core'
import type { GlobalAction } from './global-shortcuts'
import { eventMatchesShortcutVariant, getReadableKeysFromVariant, scopesFor } from './match'
import { type ShortcutScope, type ShortcutScopeName, shortcutScopes } from './shortcuts'

export interface ShortcutService {
  /** Those of this device. */
  readonly shortcutsByView: Readonly<Record<ShortcutScopeName, ShortcutScope>>
  eventMatchesShortcutVariant: typeof eventMatchesShortcutVariant
  getReadableKeysFromVariant: typeof getReadableKeysFromVariant
  /** These four also hold while people type: a text field asks them which keys are not its own. */
  isGlobalShortcut(event: KeyboardEvent): boolean
  isUndo(event: KeyboardEvent): boolean
  isRedo(event: KeyboardEvent): boolean
  isGlobalSearch(event: KeyboardEvent): boolean
  /** Shows them all. Asked again while they are shown, it waits for the same end. */
  openDialog(): Promise<unknown>
}

declare module '#client/core' {
  interface Services {
    ShortcutService: ShortcutService
  }
}

export function makeShortcutService({
  Injector,
  GlobalShortcutsService,
}: Needs<'Injector' | 'GlobalShortcutsService'>): ShortcutService {
  const { getGlobalShortcuts } = GlobalShortcutsService
  const transform =
    findService(Injector, 'appConfig')?.get('ShortcutService.transformShortcutScopes') ?? (scopes => scopes)
  const { globalScope, ...others } = transform(scopesFor(shortcutScopes))
  const isGlobal = (event: KeyboardEvent, wanted?: GlobalAction) =>
    getGlobalShortcuts().some(
      ({ action, variants }) =>
        (!wanted || action === wanted) && variants.some(variant => eventMatchesShortcutVariant(event, variant)),
    )
  let opening: Promise<unknown> | undefined

  /** A product may have one of its own. */
  async function showShortcuts(): Promise<void> {
    const makeDialog = findService(Injector, 'appConfig')?.getInContext('ShortcutsDialog')
    const dialog = makeDialog
      ? await makeDialog()
      : Injector.get('TavrikUiDialogService').createDialog('ShortcutsDialog')
    await dialog.open().catch(ignoreCancel)
  }

  return {
    shortcutsByView: {
      globalScope: {
        ...globalScope,
        get shortcuts() {
          return getGlobalShortcuts()
        },
      },
      ...others,
    },
    eventMatchesShortcutVariant,
    getReadableKeysFromVariant,
    isGlobalShortcut: event => isGlobal(event),
    isUndo: event => isGlobal(event, 'UNDO'),
    isRedo: event => isGlobal(event, 'REDO'),
    isGlobalSearch: event => isGlobal(event, 'OPEN_GLOBAL_SEARCH'),
    openDialog() {
      opening ??= showShortcuts().finally(() => {
        opening = undefined
      })
      return opening
    },
  }
}
