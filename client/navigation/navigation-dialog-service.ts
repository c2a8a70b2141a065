/**
 * `NavigationDialogService`: how the navigation shows. Docked it is the sidebar itself; else a dialog that comes over
 * the screen and goes again.
 */
import { type Needs, ObservableValue, Scope } from '#client/core'

export type NavigationDialogService = ReturnType<typeof makeNavigationDialogService>

declare module '#client/core' {
  interface Services {
    NavigationDialogService: NavigationDialogService
  }
}

const key = 'navigationPanel'
/** In pixels. A narrower window needs all its room for the screen, and for what is docked beside that. */
const minWidthPx = { alone: 800, besideDialog: 1000 }

export function makeNavigationDialogService({
  TavrikUiDialogService: dialogs,
  DimensionsService: { app$ },
}: Needs<'TavrikUiDialogService' | 'DimensionsService'>) {
  const scope = new Scope('NavigationDialogService')
  const isBesideDialog$ = scope.ComputedObservableValue(() =>
    dialogs.openDialogContainers$
      .getValue()
      .some(({ controller }) => dialogs.getDockSettingsForKey(controller.dockableAs).dockMode === 'outerRight'),
  )
  const canDock$ = scope.ComputedObservableValue(
    () =>
      app$.getValue().width >= minWidthPx[isBesideDialog$.getValue() ? 'besideDialog' : 'alone'] &&
      dialogs.enabledDockModes$.getValue().includes('outerLeft'),
  )
  return {
    /** Of the dialog. Setting it opens or closes that. */
    isOpen$: ObservableValue(false),
    canDock$,
    isDocked$: scope.ComputedObservableValue(
      () => canDock$.getValue() && dialogs.getDockSettingsForKey(key).dockMode === 'outerLeft',
    ),
    setDocked: (isDocked: boolean) =>
      dialogs.updateDockSettings({ key, dockMode: isDocked ? 'outerLeft' : 'none', isOpen: isDocked }),
  }
}
