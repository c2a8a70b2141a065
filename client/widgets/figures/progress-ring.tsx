import './figures.css'
import { component, peek, text } from '#client/core'
import { Icon, Loaded, Skeleton } from '#client/ui'
import type { WidgetProps } from '../framework/widgets'
import { showEntriesOf } from '../reading/widget-filter'
import { countTasks } from './count-tasks'
import { getCombinedVirtualFilter, type RingSettings } from './due-filter'

/** How much of some tasks is done. */
export const ProgressRingWidget = component<WidgetProps>('tavrikProgressRingWidget', (props, scope) => {
  const { widget$, sourceLists$, width$, height$ } = props
  const dashboard = peek(props.dashboard$)
  const question$ = scope.DistinctObservableValue(() => {
    const settings = (widget$.getValue().settings ?? {}) as RingSettings
    const virtualElements = dashboard.virtualElements$.getValue() ?? []
    const hasHours = virtualElements.some(({ resourceRole }) => resourceRole === 'workload')
    return {
      filter: getCombinedVirtualFilter(settings, virtualElements),
      isWorkload: hasHours && settings.aggregationId === 'workload',
      hasTime: Boolean(settings.dueFilter),
    }
  })
  const { counted, figures$ } = countTasks(scope, dashboard, sourceLists$, question$)
  const open = () => showEntriesOf(dashboard, peek(question$).filter, null, peek(sourceLists$))

  return () => {
    const { total = 0, done = 0 } = figures$.getValue() ?? {}
    const { isWorkload, hasTime } = question$.getValue()
    const percentage = total && Math.round((done / total) * 100)
    const paddingX = 15
    const paddingY = Math.max(height$.getValue() / 10, 10)
    const size = Math.max(Math.min(width$.getValue() - 2 * paddingX, height$.getValue() - 2 * paddingY), 50)
    const titleSize = Math.min(Math.max(Math.round(size / 6), 8), 36)
    const radius = size / 2 - 8
    const circumference = 2 * Math.PI * radius
    const nothing = total === 0 && !isWorkload && text(hasTime ? 'WIDGETS.RING.NOTHING_DUE' : 'WIDGETS.TASKS.EMPTY')
    const small = { fontSize: `${Math.max(Math.floor(0.6 * titleSize), 10)}px` }
    const circle = { cx: size / 2, cy: size / 2, r: radius }
    return (
      <Loaded of={counted} skeleton={<Skeleton width="60%" height="60%" />}>
        {() =>
          figures$.getValue() && (
            <button
              type="button"
              class="tavrik-progress-ring"
              aria-description={nothing || text('WIDGETS.RING.LABEL', { percentage, done, total })}
              onClick={open}
            >
              <svg width={size} height={size} aria-hidden="true">
                <circle {...circle} class="tavrik-progress-ring__track" />
                <circle
                  {...circle}
                  class="tavrik-progress-ring__done"
                  stroke-dasharray={`${circumference} ${circumference}`}
                  stroke-dashoffset={circumference - (percentage / 100) * circumference}
                />
              </svg>
              <span class="tavrik-progress-ring__text">
                {done === total && (
                  <span
                    class={total ? 'tavrik-progress-ring__all' : 'ui-muted'}
                    style={{ fontSize: `${Math.floor(1.5 * titleSize)}px` }}
                  >
                    <Icon name="check" />
                  </span>
                )}
                {nothing ? (
                  <span class="ui-muted" style={small}>
                    {nothing}
                  </span>
                ) : (
                  <>
                    <strong style={{ fontSize: `${titleSize}px` }}>{percentage}%</strong>{' '}
                    <span class="ui-muted" style={small}>
                      {done}/{total}
                    </span>
                  </>
                )}
              </span>
            </button>
          )
        }
      </Loaded>
    )
  }
})
