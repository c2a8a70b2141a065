import { component, peek, text } from '#client/core'
import { ListSection, SwitchRow } from '#client/ui'
import { ChoiceRow, WidgetSourceFilterSettings, WidgetVirtualFilterSettings } from '../framework/settings-rows'
import type { WidgetSettingsProps } from '../framework/widgets'
import type { RingSettings } from './due-filter'
import { describeMeasure, readMeasures } from './measures'

const dueFilters = ['day', 'week'] as const

export const ProgressRingWidgetSettings = component<WidgetSettingsProps>(
  'tavrikProgressRingWidgetSettings',
  ({ settings$, dashboard$, supportedLists$, change }) => {
    const dashboard = peek(dashboard$)
    const usual = { settings$, supportedLists$, dashboard, change }
    return () => {
      const { assignedToCurrentUser = false, dueFilter, aggregationId } = settings$.getValue() as RingSettings
      return (
        <>
          <WidgetSourceFilterSettings {...usual} />
          <ListSection>
            <WidgetVirtualFilterSettings {...usual} name="filter" isNullWhenEmpty isWrittenOut />
            <SwitchRow
              title={text('WIDGETS.RING.MINE')}
              value={assignedToCurrentUser}
              onChange={mine => change({ assignedToCurrentUser: mine })}
            />
            <ChoiceRow
              title={text('ELEMENT_ROLES.DUEDATE')}
              options={dueFilters}
              value={dueFilter}
              none={text('WIDGETS.RING.ANY_TIME')}
              describe={id => ({ title: text(id === 'day' ? 'DUE_TODAY' : 'DUE_THIS_WEEK') })}
              onChoose={chosen => change({ dueFilter: chosen })}
            />
            <ChoiceRow
              title={text('MEASURE')}
              options={readMeasures(dashboard)}
              value={aggregationId ?? 'count'}
              describe={describeMeasure}
              onChoose={chosen => change({ aggregationId: chosen })}
            />
          </ListSection>
        </>
      )
    }
  },
)
