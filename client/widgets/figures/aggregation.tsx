import './figures.css'
import { component, peek, text } from '#client/core'
import { Loaded, Skeleton } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { WidgetProps } from '../framework/widgets'
import { settingOf, showEntriesOf } from '../reading/widget-filter'
import { countTasks } from './count-tasks'

/** One large number. */
export const AggregationWidget = component<WidgetProps>('tavrikAggregationWidget', (props, scope) => {
  const { widget$, sourceLists$, width$, height$ } = props
  const dashboard = peek(props.dashboard$)
  const question$ = scope.DistinctObservableValue(() => {
    const { settings } = widget$.getValue()
    return {
      filter: settingOf<FilterTree>(settings, 'virtualFilterTree') ?? null,
      isWorkload: settingOf(settings, 'aggregateBy') !== 'count',
    }
  })
  const { counted, figures$ } = countTasks(scope, dashboard, sourceLists$, question$)
  const formats = scope.service('FormatService')
  return () => {
    const { total } = figures$.getValue() ?? {}
    const size = Math.floor(0.4 * Math.min(width$.getValue(), height$.getValue()))
    const figure = total === undefined ? '' : formats.formatDecimalNumber(total)
    return (
      <Loaded of={counted} skeleton={<Skeleton width="50%" height="40%" />}>
        {() => (
          <button
            type="button"
            class="tavrik-aggregation"
            style={{ fontSize: `min(${size}px, ${Math.floor((1.5 * width$.getValue()) / (figure.length + 1))}px)` }}
            title={text('WIDGETS.SHOW_ENTRIES')}
            onClick={() => showEntriesOf(dashboard, peek(question$).filter, null, peek(sourceLists$))}
          >
            {figure && question$.getValue().isWorkload ? `${figure}h` : figure}
          </button>
        )}
      </Loaded>
    )
  }
})
