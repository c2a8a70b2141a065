/**
 * Renders those columns of a wide board that are in sight, each in an element of its own, so that it keeps how far it
 * is scrolled and what is typed in it while it stays. One that holds the focus stays wherever the board is scrolled.
 * Stands in the canvas of a scrolled element.
 */
import type { ComponentChildren, VNode } from 'preact'
import { component, directive, type Observable, ObservableValue, peek, TavRepeat } from '#client/core'
import type { RowSource } from './row-source'
import type { VirtualScrollerLogic } from './virtual-scroller-logic'

interface VirtualColumnsProps<T> {
  scroller: VirtualScrollerLogic
  /** As many as the scroller counts. */
  columns$: Observable<RowSource<T>>
  children: (column$: Observable<T>) => ComponentChildren
}

interface PlacedColumn {
  key: string
  column: object
  offset: number
  width: number
}

export const VirtualColumns = component<VirtualColumnsProps<object>>('tavrikUiVirtualColumns', (props, scope) => {
  const scroller = peek(props.scroller$)
  const { columns$, children } = props
  const keyInUse$ = ObservableValue<string | undefined>(undefined)
  const followFocus = directive((element: HTMLElement) => {
    const take = () => {
      const column = document.activeElement?.closest<HTMLElement>('[data-virtual-column]')
      keyInUse$.setValue(column && element.contains(column) ? column.dataset.virtualColumn : undefined)
    }
    scope.listen(element, 'focusin', take)
    // Whatever gets the focus next has it only after this event.
    scope.listen(element, 'focusout', () => scope.after(0, take))
    return undefined
  })

  const placed$ = scope.ComputedObservableValue((): PlacedColumn[] => {
    const columns = columns$.getValue()
    const [first, last] = [scroller.firstRenderedColumnIndex$.getValue(), scroller.lastRenderedColumnIndex$.getValue()]
    scroller.totalWidthOfColumns$.getValue()
    const inUse = columns.placeOf(keyInUse$.getValue() ?? '')
    const indices = Array.from({ length: last - first + 1 }, (_, index) => first + index)
    if (inUse >= 0 && (inUse < first || inUse > last)) indices.push(inUse)
    return indices.flatMap(index => {
      const column = columns.at(index)
      if (!column) return []
      const [offset, width] = [scroller.getOffsetX(index), scroller.getOffsetX(index + 1, index)]
      return [{ key: columns.keyOf(column), column, offset, width }]
    })
  })

  return () => (
    <div class="ui-virtual-columns" role="presentation" ref={followFocus}>
      <TavRepeat each$={placed$} by="key">
        {placed$ => {
          const { key, offset, width } = placed$.getValue()
          return (
            <div
              class="ui-virtual-columns__column"
              role="presentation"
              data-virtual-column={key}
              style={{ insetInlineStart: `${offset}px`, width: `${width}px` }}
            >
              <Column column$={placed$}>{children}</Column>
            </div>
          )
        }}
      </TavRepeat>
    </div>
  )
}) as unknown as <T extends object>(props: VirtualColumnsProps<T>) => VNode

/** Its content hears of its own record only, not of where it stands. */
const Column = component<{
  column$: Observable<PlacedColumn>
  children: (column$: Observable<object>) => ComponentChildren
}>('tavrikUiVirtualColumn', ({ column$: placed$, children }, scope) => {
  const column$ = ObservableValue(peek(placed$).column)
  scope.own(placed$.onChange(({ column }) => column !== peek(column$) && column$.setValue(column)))
  return () => children(column$)
})
