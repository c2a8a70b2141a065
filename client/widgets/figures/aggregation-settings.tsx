import { component, peek, text } from '#client/core'
import { ListSection } from '#client/ui'
import { ChoiceRow } from '../framework/settings-rows'
import { UsualWidgetSettings } from '../framework/usual-settings'
import type { WidgetSettingsProps } from '../framework/widgets'
import { describeMeasure, readMeasures } from './measures'

export const AggregationWidgetSettings = component<WidgetSettingsProps>(
  'tavrikAggregationWidgetSettings',
  ({ settings$, dashboard$, supportedLists$, change }) => {
    const dashboard = peek(dashboard$)
    return () => {
      const measures = readMeasures(dashboard)
      return (
        <>
          <UsualWidgetSettings {...{ settings$, dashboard, supportedLists$, change }} />
          <ListSection>
            <ChoiceRow
              title={text('MEASURE')}
              options={measures}
              value={measures.find(each => each === settings$.getValue().aggregateBy) ?? 'count'}
              describe={describeMeasure}
              onChoose={aggregateBy => change({ aggregateBy })}
            />
          </ListSection>
        </>
      )
    }
  },
)
