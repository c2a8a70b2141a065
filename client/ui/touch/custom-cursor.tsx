import './custom-cursor.css'
import type { ComponentChildren } from 'preact'
import { component, directive, ObservableValue, tavrikIsOnMobile } from '#client/core'

/**
 * Stands in an element, and takes the place of the system's pointer over it, such as the outline of a brush. Fingers
 * need none.
 */
export const CustomCursor = component<{ children: ComponentChildren }>(
  'tavrikUiCustomCursor',
  ({ children$ }, scope) => {
    if (tavrikIsOnMobile) return () => null
    const { clientX$, clientY$ } = scope.service('TavrikGlobalEventService')
    const isOver$ = ObservableValue(false)

    const watch = directive<HTMLElement>(marker => {
      const area = marker.parentElement as HTMLElement
      const stops = [
        scope.listen(area, 'mouseenter', () => isOver$.setValue(true)),
        scope.listen(area, 'mouseleave', () => isOver$.setValue(false)),
      ]
      isOver$.setValue(area.matches(':hover'))
      return () => {
        for (const stop of stops) stop()
      }
    })
    // In front of the page nothing cuts it off or moves it along.
    const bringToFront = (cursor: HTMLElement | null) => cursor?.showPopover()

    return () => (
      <>
        <span hidden ref={watch} />
        {isOver$.getValue() && (
          <div
            class="tavrik-ui-custom-cursor"
            popover="manual"
            ref={bringToFront}
            style={{ left: `${clientX$.getValue()}px`, top: `${clientY$.getValue()}px` }}
          >
            {children$.getValue()}
          </div>
        )}
      </>
    )
  },
)
