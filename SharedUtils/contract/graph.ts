/** One list as a graph: what its entries hold, over time or by their categories or people. */
import { requests, type } from '#contract/define'
import { filter } from '#contract/entries'
import type { Counts } from '#contract/entry-queries'
import type { List } from '#contract/lists'

/** The figure of each series stands under its identifier. */
export type GraphPoint = { date?: string; groupName?: string | null } & { [identifier: string]: unknown }
export interface GraphData extends Counts {
  list: Pick<List, 'id' | 'shortId' | 'name'>
  graphData: GraphPoint[]
  /** Of a graph over time. */
  minAndMaxValues: { minimum: string; maximum: string } | null
}

export interface GraphParameters {
  xAxisElementParams: readonly { elementId: number; aggregateInterval?: number }[]
  /** `COUNT` as a field counts the entries. */
  yAxisElementParams: readonly { elementId: number | 'COUNT'; aggregateModus?: number; identifier: string }[]
}

const x = {
  type: 'object',
  fields: { elementId: { type: 'number' }, aggregateInterval: { type: ['number', 'absent'] } },
} as const
const identifier = {
  type: 'string',
  max: 100,
  customCheck: (given: string) => !['date', 'groupName', '__proto__'].includes(given),
} as const
const y = {
  type: 'object',
  fields: { elementId: { type: ['number', 'string'] }, aggregateModus: { type: ['number', 'absent'] }, identifier },
} as const
const graphParameters = {
  type: 'object',
  fields: {
    xAxisElementParams: { type: 'array', items: x, max: 1 },
    yAxisElementParams: { type: 'array', items: y, max: 50 },
  },
} as const

export const graphRequests = requests({
  'POST lists/:listAllId/entries/filter/graph': {
    isOpenToGuests: true,
    body: { filter, graphParameters },
    answer: type<GraphData>(),
  },
})
declare module '#contract/define' {
  interface Requests extends GraphRequests {}
}
type GraphRequests = typeof graphRequests
