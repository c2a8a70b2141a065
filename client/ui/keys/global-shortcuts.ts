/**
 * The shortcuts that work everywhere. Each is there as soon as somebody can do what it is for, and not before:
 * until then the browser's own Ctrl+F finds words on the page.
 */
import { scopesFor } from './match'
import { type Shortcut, type ShortcutAction, shortcutScopes } from './shortcuts'

export type GlobalAction = ShortcutAction<'globalScope'>['type']

export interface GlobalShortcutsService {
  /** `run` is what the shortcut does from now on. */
  handle(action: GlobalAction, run: () => void): void
  getGlobalShortcuts(): readonly Shortcut[]
  /** False if nobody handles it. */
  run(action: GlobalAction): boolean

  /** For the menus of the desktop shell and the quick actions of the phone app. */
  readonly isAddEntrySupported: boolean
  readonly isSearchSupported: boolean
  openAddEntryDialog(): void
  openSearchDialog(): void
}

declare module '#client/core' {
  interface Services {
    GlobalShortcutsService: GlobalShortcutsService
  }
}

export function makeGlobalShortcutsService(): GlobalShortcutsService {
  const all: readonly Shortcut[] = scopesFor(shortcutScopes).globalScope.shortcuts
  const handlers = new Map<string, () => void>()
  const run = (action: GlobalAction) => {
    handlers.get(action)?.()
    return handlers.has(action)
  }
  return {
    handle: (action, handler) => void handlers.set(action, handler),
    getGlobalShortcuts: () => all.filter(({ action }) => handlers.has(action)),
    run,
    get isAddEntrySupported() {
      return handlers.has('OPEN_QUICK_ADD')
    },
    get isSearchSupported() {
      return handlers.has('OPEN_GLOBAL_SEARCH')
    },
    openAddEntryDialog: () => void run('OPEN_QUICK_ADD'),
    openSearchDialog: () => void run('OPEN_GLOBAL_SEARCH'),
  }
}
