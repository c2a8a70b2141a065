/** Where the shapes of a timeline lie, in pixels of its canvas. */
import type { DayRange, TimeAxis } from '#client/viewModi/workload'
import type { Box } from './arrows'
import type { BarDrag } from './gantt-controller'

/** In pixels. */
export const minTimeSpanWidth = 10
const milestoneWidth = 19
const insetOfUnit = { day: 10, week: 2, month: 0, quarter: 0, year: 0 } as const
/** So far outside of the canvas nobody sees where a shape ends, and browsers can still place it. */
const outside = 4000

export interface RowPlace {
  top: number
  height: number
}

interface BoxOptions {
  insetY?: number
  insetX?: number
  minWidth?: number
}

/** A read of it follows the timeline. */
export function boxOf(
  axis: TimeAxis,
  { firstDay, lastDay }: DayRange,
  { top, height }: RowPlace,
  { insetY = 3, insetX = insetOfUnit[axis.unit$.getValue()], minWidth = minTimeSpanWidth }: BoxOptions = {},
): Box {
  const most = axis.canvasWidth$.getValue() + outside
  const place = (day: number) => Math.max(-outside, Math.min(axis.getX(day), most))
  const left = place(firstDay) + insetX
  return {
    left,
    top: top + insetY,
    width: Math.max(place(lastDay + 1) - left - insetX, minWidth),
    height: height - 2 * insetY,
  }
}

/** A diamond in the middle of its day. */
export function boxOfMilestone(axis: TimeAxis, day: number, { top, height }: RowPlace): Box {
  const middle = (axis.getX(day) + axis.getX(day + 1)) / 2
  return { left: middle - milestoneWidth / 2, top: top + 3, width: milestoneWidth, height: height - 6 }
}

/** The box follows the pointer; on which days it lands follows from `days` of the drag. */
export function draggedBox(box: Box, uuid: string, drag: BarDrag | null): Box {
  if (!drag?.moving.has(uuid)) return box
  const { mode, distance } = drag
  if (mode === 'both') return { ...box, left: box.left + distance }
  const width = Math.max(box.width + (mode === 'endDate' ? distance : -distance), minTimeSpanWidth)
  return mode === 'endDate' ? { ...box, width } : { ...box, width, left: box.left + box.width - width }
}

export const styleOf = ({ left, top, width, height }: Box) => ({
  insetInlineStart: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
})
