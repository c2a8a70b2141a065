import './dock.css'
import { component, directive, findService, ObservableValue } from '#client/core'
import { classes } from '../styles/classes'
import type { DockMode } from './dock-settings'
import { DraggableEdge } from './draggable-edge'

const Column = 'tavrik-ui-dockable-dialogs-container' as 'div'

/** Dialogs stand here that people have docked: beside the main view (`inner…`) or at the edge of the app (`outer…`). */
export const DockColumn = component<{ mode: Exclude<DockMode, 'none'> }>(
  'tavrikUiDockableDialogsContainer',
  ({ mode$ }, scope) => {
    const mode = mode$.getValue()
    const isOuter = mode.startsWith('outer')
    const side = mode.endsWith('Left') ? 'left' : 'right'
    const dialogs = scope.service('TavrikUiDialogService')
    const events = scope.service('TavrikGlobalEventService')
    const { app$ } = scope.service('DimensionsService')
    const isResizing$ = ObservableValue(false)

    const isVisible$ = scope.ComputedObservableValue(() => {
      const isHere = (key: string | undefined) => dialogs.getDockSettingsForKey(key).dockMode === mode
      const isUsed = dialogs.openDialogContainers$.getValue().some(({ controller }) => isHere(controller.dockableAs))
      // While a dialog is dragged there must be somewhere to drop it.
      return isUsed || (!isOuter && dialogs.dockableDialogsDragInProgress$.getValue())
    })
    const least = mode === 'outerRight' ? 300 : 250
    const getMost = () => Math.round(app$.getValue().width / (mode === 'outerRight' ? 2 : 3))
    /** It may have been chosen in a larger window. */
    const getWidth = () => Math.min(dialogs.getWidthForDockMode(mode), Math.max(least, getMost()))
    const bodyClass = `tavrik-ui-dockable-dialogs-container-is-visible--${isOuter ? 'outer' : 'inner'}-${side}`
    scope.own(isVisible$.stream(isVisible => document.body.classList.toggle(bodyClass, isVisible)))
    scope.own(() => document.body.classList.remove(bodyClass))
    // What floats at the edge of the page keeps clear of the column there.
    const taken$ = scope.ComputedObservableValue(() => (isVisible$.getValue() ? getWidth() : 0))
    if (mode === 'outerRight')
      scope.own(taken$.stream(taken => document.body.style.setProperty('--tav-docked-end', `${taken}px`)))

    const tellsSize = directive((column: HTMLElement) =>
      events.onTransitionEnd({
        element: column,
        eventFilter: ({ target }) => target === column,
        callback: () => events.triggerResize(),
      }),
    )
    /** What docked dialogs place themselves behind. One more than there are names, for the next one to come. */
    const holdsDialogs = directive((inner: HTMLElement) =>
      dialogs.dockSettings$.stream(table => {
        const { length: needed } = [...Object.keys(table), 'next']
        for (let place = inner.querySelectorAll('[sort-order-anchor]').length; place < needed; place++) {
          const anchor = document.createElement('span')
          anchor.setAttribute('sort-order-anchor', String(place))
          inner.append(anchor)
        }
      }),
    )
    /** What was docked the last time is simply there again. */
    const hasStarted = () => Boolean(findService(scope, 'TavrikRouter')?.globals.current.name)

    return () => {
      const isVisible = isVisible$.getValue()
      return (
        <Column
          ref={tellsSize}
          dock-mode={mode}
          class={classes(
            `tavrik-ui-dockable-dialogs-container--${isVisible ? 'visible' : 'hidden'}`,
            hasStarted() && !isResizing$.getValue() && 'tavrik-ui-dockable-dialogs-container--animate',
          )}
          style={{ '--ui-width': `${getWidth()}px` }}
        >
          <div class="tavrik-ui-dockable-dialogs-container__inner" ref={holdsDialogs} />
          {isOuter && isVisible && (
            <DraggableEdge
              position={side === 'left' ? 'right' : 'left'}
              getCurrentSize={getWidth}
              getMinSize={() => least}
              getMaxSize={getMost}
              onSizeChanged={size => dialogs.setWidthForDockMode(mode, size)}
              onResizeStart={() => isResizing$.setValue(true)}
              onResizeEnd={() => isResizing$.setValue(false)}
            />
          )}
        </Column>
      )
    }
  },
)
