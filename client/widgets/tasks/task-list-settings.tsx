import { fieldViewOf } from '#client/controls'
import { component, peek, text } from '#client/core'
import type { VirtualElement } from '#client/personal-views'
import { iconOf, ListSection } from '#client/ui'
import { ChoiceRow } from '../framework/settings-rows'
import { UsualWidgetSettings } from '../framework/usual-settings'
import type { WidgetSettingsProps } from '../framework/widgets'
import { canGroupBy, readTaskSettings, type TaskListSettings } from './task-settings'

const directions = ['asc', 'desc'] as const

export const TaskListWidgetSettings = component<WidgetSettingsProps>(
  'tavrikTaskListWidgetSettings',
  ({ settings$, dashboard$, supportedLists$, change }, scope) => {
    const dashboard = peek(dashboard$)
    const virtual = scope.service('VirtualElementsService')
    const describe = (element: VirtualElement) => ({
      title: element.name,
      icon: iconOf(fieldViewOf(element).iconClassNames),
    })
    return () => {
      const elements = dashboard.virtualElements$.getValue() ?? []
      const { groupBy, orderBy } = readTaskSettings(
        settings$.getValue() as TaskListSettings,
        elements,
        virtual.normalizeVirtualElementKey,
      )
      return (
        <>
          <UsualWidgetSettings {...{ settings$, dashboard, supportedLists$, change }} />
          <ListSection>
            <ChoiceRow
              title={text('WIDGETS.TASKS.GROUP_BY')}
              options={elements.filter(canGroupBy)}
              value={groupBy}
              none={text('LOCATION')}
              describe={describe}
              onChoose={element => change({ groupByElementKey: element?.key ?? null })}
            />
            <ChoiceRow
              title={text('WIDGETS.TASKS.SORT_BY')}
              options={elements.filter(virtual.offerToOrderByVirtualElement)}
              value={orderBy?.virtualElement}
              none={text('WIDGETS.TASKS.BY_HAND')}
              describe={describe}
              onChoose={element => change({ orderBy: element && [{ elementKey: element.key, direction: 'asc' }] })}
            />
            {orderBy && (
              <ChoiceRow
                title={text('WIDGETS.TASKS.DIRECTION')}
                options={directions}
                value={orderBy.direction}
                describe={direction => ({
                  title: text(
                    direction === 'asc' ? 'TABLE_VIEW.SORT_DIRECTIONS.ASC' : 'TABLE_VIEW.SORT_DIRECTIONS.DESC',
                  ),
                })}
                onChoose={direction =>
                  change({ orderBy: [{ elementKey: orderBy.virtualElement.key, direction: direction ?? 'asc' }] })
                }
              />
            )}
          </ListSection>
        </>
      )
    }
  },
)
