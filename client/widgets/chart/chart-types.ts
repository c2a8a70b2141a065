import type { TextKey } from '#client/core'
import type { IconName } from '#client/ui'

/** The keys are stored, and are what the drawing library calls them. */
export const tavrikChartTypes = [
  { key: 'bar', icon: 'chart-bar', translateId: 'WIDGETS.CHART.BAR' },
  { key: 'line', icon: 'chart-line', translateId: 'WIDGETS.CHART.LINE' },
  { key: 'pie', icon: 'chart-pie', translateId: 'WIDGETS.CHART.PIE' },
  { key: 'doughnut', icon: 'chart-donut', translateId: 'WIDGETS.CHART.DOUGHNUT' },
] as const satisfies readonly { key: string; icon: IconName; translateId: TextKey }[]
export type ChartTypeKey = (typeof tavrikChartTypes)[number]['key']

export const chartTypeOf = (stored: unknown): ChartTypeKey =>
  tavrikChartTypes.find(({ key }) => key === stored)?.key ?? 'pie'
export const hasSlices = (type: ChartTypeKey): boolean => type === 'pie' || type === 'doughnut'
