import type { Scope } from '#client/core'
import { peek } from '#client/core'

/**
 * Enter begins a new block unless the person has chosen otherwise. What the app suggests for the setting does not
 * count: who has never seen it expects a new line of the outline.
 */
export const createsBlockOnEnter = (scope: Scope): boolean =>
  peek(scope.service('AuthenticationService').currentUser$)?.settings?.quillbrookNewBlockOnEnter !== false
