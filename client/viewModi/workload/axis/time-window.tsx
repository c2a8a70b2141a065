/**
 * A part of the screen through which people see a timeline. It stands still where it is put; what is in it is placed by
 * `axis.getX` and moves as the timeline is scrolled, all of it in the same frame.
 */
import './timeline.css'
import type { ComponentChildren, CSSProperties } from 'preact'
import { component, directive, peek } from '#client/core'
import { classes } from '#client/ui'
import type { TimeAxis } from './time-axis'

interface TimeWindowProps {
  axis: TimeAxis
  class?: string
  style?: CSSProperties
  children: ComponentChildren
}

export const TimeWindow = component<TimeWindowProps>(
  'tavrikTimeWindow',
  ({ axis$, class$, style$, children$ }, scope) => {
    const { scrollLeft$, fixedWidth$ } = peek(axis$)
    const moves = directive((element: HTMLElement) => {
      const way = getComputedStyle(element).direction === 'rtl' ? 1 : -1
      const move = () => {
        element.style.transform = `translateX(${way * (peek(scrollLeft$) + peek(fixedWidth$))}px)`
      }
      move()
      const stops = [scrollLeft$.onChange(move), fixedWidth$.onChange(move)].map(stop => scope.own(stop))
      return () => {
        for (const stop of stops) stop()
      }
    })
    return () => (
      <div class={classes('tavrik-time-window', class$.getValue())} style={style$.getValue()}>
        <div class="tavrik-time-window__moved" ref={moves}>
          {children$.getValue()}
        </div>
      </div>
    )
  },
)
