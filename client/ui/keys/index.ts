export type { GlobalAction, GlobalShortcutsService } from './global-shortcuts'
export { TavrikShortcutLogic } from './shortcut-logic'
export type { ShortcutService } from './shortcut-service'
export { AMOUNT_AS_MUCH_AS_POSSIBLE, AMOUNT_ONE_PAGE, type ShortcutAction, type ShortcutScopeName } from './shortcuts'
