/** The screen with which somebody wants to begin. */
export type StartScreen =
  | { type: 'inbox' | 'forms' }
  | { type: 'userView'; viewShortId: string }
  | { type: 'workspace'; workspaceShortId: string }
  | { type: 'list'; listShortId: string }

declare module '#shared/settings/settings' {
  interface UserSettings {
    startScreen?: StartScreen | null
  }
}
declare module '#client/shell' {
  interface Hooks {
    /** For those who have chosen none. */
    startScreen: () => StartScreen | null
  }
}

/** Settings may come from another app or version: what is not understood leads nowhere. */
export function startScreenState(
  screen: StartScreen | null | undefined,
): { state: string; params?: object } | undefined {
  if (screen?.type === 'inbox' || screen?.type === 'forms') return { state: screen.type }
  if (screen?.type === 'userView' && screen.viewShortId)
    return { state: 'userView', params: { viewAllId: screen.viewShortId } }
  if (screen?.type === 'workspace' && screen.workspaceShortId)
    return { state: 'workspace', params: { workspaceShortId: screen.workspaceShortId } }
  if (screen?.type === 'list' && screen.listShortId)
    return { state: 'list', params: { listShortId: screen.listShortId } }
  return undefined
}
