/**
 * A part of the screen through which people see a timeline. It stands still where it is put; what is in it is placed by
 * `axis.getX` and moves as the timeline is scrolled, all of it in the same frame.
 */
import './timeline.css'
import type { ComponentChildren, CSSProperties } from 'preact'
import { component, directive, type Observable, peek } from '#client/core'
import { classes } from '#client/ui'
import type { TimeAxis } from './time-axis'

interface TimeWindowProps {
  axis: TimeAxis
  /** For what lies in rows that are scrolled, too. In pixels. */
  scrollTop$?: Observable<number>
  class?: string
  style?: CSSProperties
  children: ComponentChildren
}

export const TimeWindow = component<TimeWindowProps>(
  'tavrikTimeWindow',
  ({ axis$, class$, style$, children$, scrollTop$ }, scope) => {
    const { scrollLeft$, fixedWidth$ } = peek(axis$)
    const moves = directive((element: HTMLElement) => {
      const way = getComputedStyle(element).direction === 'rtl' ? 1 : -1
      const move = () => {
        const left = peek(scrollLeft$) + peek(fixedWidth$)
        element.style.transform = `translate(${way * left}px, ${-(peek(scrollTop$) ?? 0)}px)`
        // For what stays in sight although it begins further away.
        element.style.setProperty('--tavrik-in-sight-from', `${left}px`)
      }
      move()
      const stops = [scrollLeft$, fixedWidth$, scrollTop$].map(source$ => scope.own(source$.onChange(move)))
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
