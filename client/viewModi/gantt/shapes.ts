/** Where the shapes of a timeline lie, in pixels of its canvas. */
import type { TimeAxis } from '#client/viewModi/workload'
import type { DaySpan } from '#shared/dates/entry-dates'
import type { BarBox } from './arrows'
import type { BarDrag } from './gantt-controller'

/** In pixels. */
export const minTimeSpanWidth = 10
const milestoneWidth = 19
const insetOfUnit = { day: 10, week: 2, month: 0, quarter: 0, year: 0 } as const
/** So far outside of the canvas nobody sees where a shape ends, and browsers can still place it. */
const outside = 4000

export interface GanttRowPlace {
  top: number
  height: number
}

interface BoxOptions {
  insetY?: number
  insetX?: number
  minWidth?: number
  /** Somebody drags it: the box follows the pointer, and lands on whole days. */
  drag?: BarDrag | null
}

/** How far a drag has taken the start and the end. */
const waysOf = (drag: BarDrag | null | undefined) => ({
  start: drag && drag.mode !== 'endDate' ? drag.distance : 0,
  end: drag && drag.mode !== 'startDate' ? drag.distance : 0,
})

/** A read of it follows the timeline. */
export function boxOf(
  axis: TimeAxis,
  { firstDay, lastDay }: DaySpan,
  { top, height }: GanttRowPlace,
  { insetY = 3, insetX = insetOfUnit[axis.unit$.getValue()], minWidth = minTimeSpanWidth, drag }: BoxOptions = {},
): BarBox {
  const most = axis.canvasWidth$.getValue() + outside
  const place = (x: number) => Math.max(-outside, Math.min(x, most))
  const ways = waysOf(drag)
  const left = place(axis.getX(firstDay) + ways.start) + insetX
  const right = place(axis.getX(lastDay + 1) + ways.end) - insetX
  const width = Math.max(right - left, minWidth)
  return {
    // The end that nobody pulls stays.
    left: drag?.mode === 'startDate' ? right - width : left,
    top: top + insetY,
    width,
    height: height - 2 * insetY,
  }
}

/** A diamond in the middle of its day. */
export function boxOfMilestone(
  axis: TimeAxis,
  day: number,
  { top, height }: GanttRowPlace,
  drag?: BarDrag | null,
): BarBox {
  const middle = (axis.getX(day) + axis.getX(day + 1)) / 2 + waysOf(drag).end
  return { left: middle - milestoneWidth / 2, top: top + 3, width: milestoneWidth, height: height - 6 }
}

export const styleOf = ({ left, top, width, height }: BarBox) => ({
  insetInlineStart: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
})
