import { module } from '#client/core'
import type texts from '#localization/en/ui.keys.json'
import { makeGlobalShortcutsService } from './global-shortcuts'
import { makeShortcutService } from './shortcut-service'

export default module('tavrik.ui')
  .factory('GlobalShortcutsService', [], makeGlobalShortcutsService)
  .factory('ShortcutService', ['Injector', 'GlobalShortcutsService'], makeShortcutService)

declare module '#client/core' {
  interface Texts extends KeyTexts {}
}
type KeyTexts = typeof texts
