import type { Scope } from '#client/core'
import { findAction } from './match'
import type { ShortcutAction, ShortcutScopeName } from './shortcuts'

interface ShortcutHandling<Name extends ShortcutScopeName> {
  /** Names who listens: `kanban-shortcut-scope`. */
  accessId: string
  /** Asked at each key press; null while there are no shortcuts. */
  getScopeName: () => Name | null
  /**
   * Whether the browser does what it does with these keys, too, is decided here. `DEFAULT` is a key that was kept from
   * others.
   */
  onShortcut: (action: ShortcutAction<Name> | { type: 'DEFAULT' }, event: KeyboardEvent) => void
  /** False keeps a key from the screens below, although it is no shortcut here. */
  letsThrough?: (event: KeyboardEvent) => boolean
}

interface ShortcutHandler {
  /** Puts this listener before all others. */
  requestExclusiveKeyAccess(): void
  releaseExclusiveKeyAccess(): void
  hasKeyListenerAccess(event?: KeyboardEvent): boolean
}

/**
 * Hears the shortcuts of one screen, while that holds the keyboard and `scope` lasts:
 *
 *     TavrikShortcutLogic(scope, { accessId: 'kanban-shortcut-scope', getScopeName: () => 'kanbanViewScope', onShortcut
 * }).requestExclusiveKeyAccess()
 */
export function TavrikShortcutLogic<Name extends ShortcutScopeName>(
  scope: Scope,
  handling: ShortcutHandling<Name>,
): ShortcutHandler {
  const { accessId, getScopeName, onShortcut, letsThrough = () => true } = handling
  const events = scope.service('TavrikGlobalEventService')
  const { shortcutsByView } = scope.service('ShortcutService')
  const identifier = `shortcuts-${accessId}`

  const find = (event: KeyboardEvent) => {
    const name = getScopeName()
    const found = name && findAction(event, shortcutsByView[name].shortcuts)
    return found ?? (letsThrough(event) ? undefined : { type: 'DEFAULT' })
  }
  const release = () => events.releaseExclusiveKeyListenerAccess(identifier)
  const hasAccess = (event?: KeyboardEvent) => events.hasKeyListenerAccess(identifier, event)

  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const action = hasAccess(event) && find(event)
    if (action) onShortcut(action as ShortcutAction<Name>, event)
  })
  scope.own(release)
  return {
    requestExclusiveKeyAccess: () =>
      void events.requestExclusiveKeyListenerAccess(identifier, event => event instanceof KeyboardEvent && find(event)),
    releaseExclusiveKeyAccess: release,
    hasKeyListenerAccess: hasAccess,
  }
}
