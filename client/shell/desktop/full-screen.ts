/** Follows whether the desktop app's window fills the screen. In a browser it never does. */
import { type Observable, ObservableValue } from '#client/core'
import type { DesktopShell } from './desktop-shell'

export function followFullScreen(shell: DesktopShell): Observable<boolean> {
  const isFullScreen$ = ObservableValue(false)
  const window = shell.fullscreen ? undefined : shell.getCurrentWindow?.()
  const read = async () => isFullScreen$.setValue(Boolean(await (shell.fullscreen ?? window)?.isFullScreen()))
  shell.fullscreen?.onChange(read)
  window?.on('enter-full-screen', read)
  window?.on('leave-full-screen', read)
  read()
  return isFullScreen$.readOnly()
}
