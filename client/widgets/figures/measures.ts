import { text } from '#client/core'
import type { Dashboard } from '../framework/widgets'

type Measure = 'count' | 'workload'

/** Hours only where lists have them. */
export const readMeasures = ({ virtualElements$ }: Dashboard): readonly Measure[] =>
  virtualElements$.getValue()?.some(({ resourceRole }) => resourceRole === 'workload')
    ? ['count', 'workload']
    : ['count']
export const describeMeasure = (measure: Measure) => ({
  title: text(measure === 'count' ? 'KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION' : 'WORKLOAD'),
})
