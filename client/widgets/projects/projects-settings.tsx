import { component, peek, text } from '#client/core'
import { ListSection } from '#client/ui'
import { describeMeasure } from '../figures/measures'
import { ChoiceRow, WidgetSourceFilterSettings } from '../framework/settings-rows'
import type { WidgetSettingsProps } from '../framework/widgets'
import { getTranslatedColumns, readOrder } from './columns'

const measures = ['count', 'workload'] as const
const directions = ['asc', 'desc'] as const

export const ProjectsOverviewWidgetSettings = component<WidgetSettingsProps>(
  'tavrikProjectsOverviewWidgetSettings',
  ({ settings$, dashboard$, supportedLists$, change }) => {
    const dashboard = peek(dashboard$)
    return () => {
      const { aggregateBy, orderBy } = settings$.getValue()
      const stage = dashboard.virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'stage')
      const columns = getTranslatedColumns(stage)
      const order = readOrder(orderBy)
      return (
        <>
          <WidgetSourceFilterSettings {...{ settings$, dashboard, supportedLists$, change }} />
          <ListSection>
            <ChoiceRow
              title={text('MEASURE')}
              options={measures}
              value={aggregateBy === 'count' ? 'count' : 'workload'}
              describe={describeMeasure}
              onChoose={chosen => change({ aggregateBy: chosen })}
            />
            <ChoiceRow
              title={text('WIDGETS.TASKS.SORT_BY')}
              options={columns}
              value={columns.find(({ key }) => key === order.key)}
              describe={({ title }) => ({ title })}
              onChoose={column =>
                column &&
                change({ orderBy: [{ key: column.key, direction: column.type === 'number' ? 'desc' : 'asc' }] })
              }
            />
            <ChoiceRow
              title={text('WIDGETS.TASKS.DIRECTION')}
              options={directions}
              value={order.direction}
              describe={direction => ({
                title: text(direction === 'asc' ? 'TABLE_VIEW.SORT_DIRECTIONS.ASC' : 'TABLE_VIEW.SORT_DIRECTIONS.DESC'),
              })}
              onChoose={direction => change({ orderBy: [{ ...order, direction }] })}
            />
          </ListSection>
        </>
      )
    }
  },
)
