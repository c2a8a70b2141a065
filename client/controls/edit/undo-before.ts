import { findService, type Scope } from '#client/core'
import type { LineDraft } from './line-draft'

/**
 * Whoever opens an editor by a click and takes back means the change before: they have typed nothing here. The browser
 * would take back what was typed in another field, such as a search. Answers whether this was the key.
 */
export function undoBefore(scope: Scope, event: KeyboardEvent, draft: LineDraft): boolean {
  const shortcuts = findService(scope, 'ShortcutService')
  const way = (shortcuts?.isUndo(event) && 'UNDO') || (shortcuts?.isRedo(event) && 'REDO')
  if (!way || draft.isTouched()) return false
  event.preventDefault()
  event.stopPropagation()
  return scope.service('GlobalShortcutsService').run(way)
}
