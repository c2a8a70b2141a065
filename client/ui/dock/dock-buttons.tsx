/*
 * Offers to move a dialog between its free place and the column beside the page. A press only
 * stores the new mode under the dialog's `dockableAs` key; which button is drawn follows from the
 * container's `docked$`.
 */
import { component, text } from '#client/core'
import { Button } from '../button/button'
import type { DialogContainer } from '../dialog/container'

/** In the head of a dialog that can stand beside the page: there and back. */
export const DockButtons = component<{ container: DialogContainer }>('tavrikUiDockButtons', ({ container$ }, scope) => {
  const container = container$.getValue()
  const dialogs = scope.service('TavrikUiDialogService')
  return () => {
    const { dockableAs, mode, alwaysDocked, preferredDockMode } = container.base.options
    // Pages with a way back show neither button.
    if (!dockableAs || mode === 'modal' || container.pages.previousDialog$.getValue()) return null
    // Returns the handler, so `move('none')` undocks on the press and not while drawing.
    const move = (dockMode: typeof preferredDockMode) => () => dialogs.updateDockSettings({ key: dockableAs, dockMode })
    if (container.docked$.getValue()) {
      return (
        !alwaysDocked && (
          <Button kind="quiet" icon="window-maximize" label={text('UI.DIALOG.UNDOCK')} onPress={move('none')} />
        )
      )
    }
    const isOffered = dialogs.enabledDockModes$.getValue().includes(preferredDockMode)
    return (
      isOffered && (
        <Button
          kind="quiet"
          icon="layout-sidebar-right"
          label={text('UI.DIALOG.DOCK')}
          onPress={move(preferredDockMode)}
        />
      )
    )
  }
})
