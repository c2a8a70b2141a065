import './column.css'
import type { ComponentChildren } from 'preact'
import { component, type Observable, peek, text } from '#client/core'
import { Button, makeVirtualScroller, type RowDrags, Skeleton, VirtualScroller } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { type ColumnRow, columnRows, entriesBetween } from './column-rows'
import type { EntryColumn } from './entry-column'

interface ScrollableBadgesProps {
  column: EntryColumn
  /** Names it for those who can't see it. */
  label?: string
  /** Of a card that was never in the page, in pixels. */
  itemHeight?: number
  /** Its cards can be dragged out, and others in. */
  drags?: RowDrags<ColumnRow, string>
  /** What its cards stand for among the columns of the same drags. */
  of?: string
  /** While it holds nothing. */
  drawEmpty?: () => ComponentChildren
  children: (entry$: Observable<ListEntry>) => ComponentChildren
}

/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const

/** The cards of a long column, as high as what they hold. Only those in sight are loaded and in the page. */
export const ScrollableBadges = component<ScrollableBadgesProps>('tavrikScrollableBadges', (props, scope) => {
  const column = peek(props.column$)
  const { children, drawEmpty } = props
  const content$ = scope.ComputedObservableValue(() => ({ entries: column.entries$.getValue() }))
  const rows$ = scope.ComputedObservableValue(() => columnRows(content$.getValue()))
  const scroller = makeVirtualScroller<ColumnRow>(scope, { rows$, rowHeight: peek(props.itemHeight$) ?? 74 })
  const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = scroller.logic
  scope.createEffect(() => {
    const first = firstRenderedRowIndex$.getValue()
    const last = lastRenderedRowIndex$.getValue()
    column.show(...entriesBetween(peek(content$), first, last))
  })
  const drags = peek(props.drags$)
  const directives = drags && [drags.join(scope, scroller, peek(props.of$) ?? '')]

  return () => {
    if (column.error$.getValue() !== undefined && !column.isLoaded$.getValue()) {
      return <FailedLoad retry={column.reload} />
    }
    const isEmpty = column.isLoaded$.getValue() && column.total$.getValue() === 0
    // A column that takes cards takes them while it is empty, too.
    if (isEmpty && !drags) return drawEmpty() ?? null
    return (
      <div class="tavrik-scrollable-badges">
        {isEmpty && drawEmpty()}
        <VirtualScroller
          scroller={scroller}
          role="list"
          label={props.label$.getValue()}
          directives={directives}
          kindOf={({ type }) => type}
        >
          {(row$, placed) => {
            const row = row$.getValue()
            return (
              <div
                ref={placed}
                class="ui-virtual-rows__row ui-virtual-rows__row--measured tavrik-scrollable-badges__row"
                {...listItem}
              >
                {row.type === 'entry' ? <EntryOfRow row$={row$}>{children}</EntryOfRow> : <Skeleton />}
              </div>
            )
          }}
        </VirtualScroller>
        {column.error$.getValue() !== undefined && <FailedLoad retry={column.reload} />}
      </div>
    )
  }
})

/** Follows its own entry: the row is used again for others. */
export const EntryOfRow = component<{
  row$: Observable<ColumnRow>
  children: (entry$: Observable<ListEntry>) => ComponentChildren
}>('tavrikEntryOfRow', ({ row$, children }, scope) => {
  let last: ListEntry | undefined
  const entry$ = scope.ComputedObservableValue(() => {
    const row = row$.getValue()
    if (row.type === 'entry') last = row.entry
    return last as ListEntry
  })
  return () => children(entry$)
})

export const FailedLoad = ({ retry }: { retry: () => void }) => (
  <div class="tavrik-column-failed" role="alert">
    {text('COLUMN.FAILED')}
    <Button onPress={retry}>{text('UI.LOADED.TRY_AGAIN')}</Button>
  </div>
)
