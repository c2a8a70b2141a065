import { module, Scope, ServicesContext, tavrikIsOnMobile } from '#client/core'
import type { GlobalAction } from './global-shortcuts'
import { TavrikShortcutLogic } from './shortcut-logic'

/** Listens below all screens, from the start on and as long as the page lives. */
export default module('tavrik.shortcut', { requires: ['tavrik.ui'] }).run(
  ['Injector', 'GlobalShortcutsService', 'ShortcutService'],
  ({ Injector, GlobalShortcutsService, ShortcutService }) => {
    GlobalShortcutsService.handle('OPEN_SHORTCUT_DIALOG', () => void ShortcutService.openDialog())
    if (tavrikIsOnMobile) return
    const scope = new Scope('global shortcuts')
    scope.offer(ServicesContext, Injector)
    TavrikShortcutLogic(scope, {
      accessId: 'global-shortcuts',
      getScopeName: () => 'globalScope',
      onShortcut({ type }, event) {
        if (GlobalShortcutsService.run(type as GlobalAction)) event.preventDefault()
      },
    }).requestExclusiveKeyAccess()
  },
)
