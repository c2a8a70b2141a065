import './virtual-rows.css'
import type { ComponentChildren, RefCallback, VNode } from 'preact'
import { component, directive, type Observable, peek, type Stop } from '#client/core'
import { classes } from '../styles'
import type { VirtualScrollerModel } from './make-virtual-scroller'
import { VirtualRows } from './virtual-rows'

interface VirtualScrollerProps<T extends object> {
  scroller: VirtualScrollerModel<T>
  class?: string
  role?: 'list' | 'tree' | 'presentation'
  label?: string
  /** Done to the scrolled element, such as `drags.join(scope, scroller)`. */
  directives?: readonly ((element: HTMLElement) => Stop | undefined)[]
  kindOf?: (row: T) => string
  /**
   * The row's element takes `placed` as its `ref`, and the class `ui-virtual-rows__row ui-virtual-rows__row--measured`.
   */
  children: (row$: Observable<T>, placed: RefCallback<HTMLElement>) => ComponentChildren
}

/** Scrolls a long column of rows, of which only those in sight are in the page. */
export const VirtualScroller = component<VirtualScrollerProps<object>>('tavrikUiVirtualScroller', props => {
  const scroller = peek(props.scroller$)
  const { kindOf, children } = props
  const attach = directive(scroller.attach, ...(peek(props.directives$) ?? []))
  return () => (
    <div
      class={classes('ui-virtual-scroller ui-scroll', props.class$.getValue())}
      {...{ role: props.role$.getValue(), 'aria-label': props.label$.getValue() }}
      ref={attach}
    >
      <div class="ui-virtual-scroller__canvas" role="presentation">
        <VirtualRows scroller={scroller.logic} rows$={scroller.rows$} measuring={scroller.measuring} kindOf={kindOf}>
          {children}
        </VirtualRows>
      </div>
    </div>
  )
}) as unknown as <T extends object>(props: VirtualScrollerProps<T>) => VNode
