import './hosts.css'
import { component, directive, ObservableValue, observeSize, peek, text } from '#client/core'
import { Button, Empty, ScrollPane } from '#client/ui'
import { WidgetGrid } from '../framework/widget-grid'
import type { DashboardHost } from './dashboard-host'

interface DashboardWidgetsProps {
  host: DashboardHost
  /** Under it the screen is scrolled to the same place when people come back. */
  name: string
  /** The widgets leave no lower part of the window empty. */
  fillsWindow?: boolean
}

export const DashboardWidgets = component<DashboardWidgetsProps>(
  'tavrikDashboardWidgets',
  ({ host$, name$, fillsWindow$ }) => {
    const { arrangement, dashboard, isFixed$, addWidget, scrollToNew } = peek(host$)
    const height$ = ObservableValue(0)
    const scrolls = directive((element: HTMLElement) => {
      const stop = observeSize({ height$ })(element.parentElement as HTMLElement)
      scrollToNew.run = uuid =>
        element.querySelector(`[widget-uuid="${uuid}"]`)?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
      return () => {
        stop?.()
        scrollToNew.run = undefined
      }
    })
    return () => (
      <ScrollPane axis="y" class="tavrik-dashboard ui-scroll" isPrimary={name$.getValue()}>
        <div ref={scrolls} class="tavrik-dashboard__widgets">
          {arrangement.widgets$.getValue().length ? (
            <WidgetGrid
              {...{ arrangement, dashboard }}
              isFixed={isFixed$.getValue()}
              windowHeight={fillsWindow$.getValue() ? height$.getValue() : 0}
            />
          ) : (
            <Empty icon="layout-dashboard" title={text('WIDGETS.EMPTY.TITLE')} text={text('WIDGETS.EMPTY.TEXT')}>
              {dashboard.canEdit$.getValue() && (
                <Button kind="primary" icon="plus" onPress={() => void addWidget()}>
                  {text('ADD_WIDGET')}
                </Button>
              )}
            </Empty>
          )}
        </div>
      </ScrollPane>
    )
  },
)
