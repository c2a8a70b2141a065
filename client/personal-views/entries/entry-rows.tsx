/** The entries of many lists as one column, under the headings that their view gives them. */
import './entry-rows.css'
import type { ComponentChildren } from 'preact'
import { component, isVirtualOccurrence, type Observable, peek, tavrikIsOnMobile, text } from '#client/core'
import { EntryCard, type EntryCardProps, holdEditedCards } from '#client/lists/card'
import { Button, Count, classes, Loaded, makeVirtualScroller, Notice, Skeleton, VirtualScroller } from '#client/ui'
import { type ColumnRow, cardDrags, columnRows, contentOfGroups, EntryOfRow } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { listenForEntryKeys } from './entry-keys'
import type { GroupedEntries, ShownGroup } from './grouped-entries'
import { makeSourceLine } from './source-line'

interface EntryRowsProps extends Pick<EntryCardProps, 'splitElementsFilter' | 'maxListElements'> {
  entries: GroupedEntries
  /** Names the column for those who can't see it. */
  label: string
  /** Whether each entry says which list it comes from. */
  showsList?: boolean
  /** As boxes, for a narrow panel. */
  isPanel?: boolean
  /** A panel that shows lines nevertheless: those of the page, with what there is room for. */
  isInLines?: boolean
  /**
   * Whether this one can be dragged to another place in its group. Without an answer none can: each list has an order of
   * its own.
   */
  canReorder?: (entry: ListEntry) => boolean
  /** The name of the field that decides on the order. */
  sortedBy?: () => string | undefined
  /** Above all entries, such as the line that adds one. */
  lead?: ComponentChildren
  /** While there is nothing to show. */
  drawEmpty: () => ComponentChildren
  onHeadingPress?: (group: ShownGroup) => void
  /** Whether a press on a heading leads anywhere. */
  hasHeadingLinks?: boolean
}

/** In pixels, of a row that was never in the page. */
const heights = { line: 36, box: 74 }
/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const

export const EntryRows = component<EntryRowsProps>('tavrikEntryRows', (props, scope) => {
  const { drawEmpty, splitElementsFilter, onHeadingPress, canReorder, sortedBy } = props
  const entries = peek(props.entries$)
  const isPanel = peek(props.isPanel$) === true
  const isInLines = !isPanel || peek(props.isInLines$) === true

  const rows$ = scope.ComputedObservableValue(() => {
    const groups = entries.groups$
      .getValue()
      .map(group => ({ ...group, id: String(group.id), title: entries.isGrouped ? group.title : null }))
    const content = contentOfGroups(groups)
    const end = entries.hasMore$.getValue() ? 'more' : 'end'
    return columnRows({ ...content, before: ['lead'], after: [content.entries.total ? end : 'empty'] })
  })
  const rowHeight = isInLines ? heights.line : heights.box
  const scroller = makeVirtualScroller<ColumnRow>(scope, { rows$, rowHeight, preRenderRows: 3 })
  scope.createEffect(() => {
    const last = scroller.logic.lastRenderedRowIndex$.getValue()
    if (last >= rows$.getValue().length - 1) void entries.loadMore()
  })

  const toasts = scope.service('ToastService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const canEdit = ({ listId }: ListEntry) => hasPermissionsInResource({ listId, permissions: ['updateListEntries'] })
  const drags = cardDrags(scope, {
    // Out of a panel nothing leads to the lists in the sidebar.
    canDrag: entry => (!isPanel || canReorder(entry) === true) && canEdit(entry) && !isVirtualOccurrence(entry),
    canReorder: entry => canReorder(entry) === true,
    explain() {
      const field = sortedBy()
      const title = field ? text('COLUMN.IS_SORTED', { field }) : text('PERSONAL_VIEWS.LISTS_ORDER')
      toasts.create({ type: 'warning', title, uniqueKey: 'tavrik-is-sorted', timeout: 'reading' })
    },
  })
  const canMove = (entry: ListEntry) => canReorder(entry) === true && canEdit(entry)
  const directives = [
    drags.join(scope, scroller, undefined),
    holdEditedCards(scope, entries),
    // What stands beside the page leaves the keys to it.
    ...(isPanel ? [] : [listenForEntryKeys(scope, { entries, scroller, canReorder: canMove })]),
  ]

  function renderHeading(id: string): ComponentChildren {
    const group = entries.groups$.getValue().find(each => String(each.id) === id)
    if (!group) return null
    const heading = (
      <>
        {group.title}
        {group.detail && <span>, {group.detail}</span>}
      </>
    )
    return (
      <h2 class="tavrik-entry-rows__heading" dir="auto">
        {props.hasHeadingLinks$.getValue() ? (
          <button type="button" onClick={() => onHeadingPress(group)}>
            {heading}
          </button>
        ) : (
          <span>{heading}</span>
        )}
        {!group.isIncomplete && (
          <Count
            value={group.entries.length}
            label={text('ACTIVITY_ENRICHMENTS.LIST_ENTRY_COUNT', { count: group.entries.length })}
          />
        )}
      </h2>
    )
  }
  function renderExtra(key: string): ComponentChildren {
    if (key === 'lead') return <div class="tavrik-entry-rows__lead">{props.lead$.getValue()}</div>
    if (key === 'empty') return drawEmpty()
    if (key === 'end') return <div class="tavrik-entry-rows__end" />
    return entries.moreError$.getValue() ? (
      <Notice
        kind="error"
        action={
          <Button size="s" onPress={() => void entries.loadMore()}>
            {text('UI.LOADED.TRY_AGAIN')}
          </Button>
        }
      >
        {text('PERSONAL_VIEWS.MORE_FAILED')}
      </Notice>
    ) : (
      <Skeleton />
    )
  }
  const renderRow = (row$: Observable<ColumnRow>): ComponentChildren => {
    const row = row$.getValue()
    if (row.type === 'title') return renderHeading(row.group.id)
    if (row.type === 'extra') return renderExtra(row.key)
    return (
      <EntryOfRow row$={row$}>
        {entry$ => (
          <EntryOfList
            {...{ entry$, listsById$: entries.listsById$, splitElementsFilter }}
            showsList={props.showsList$.getValue()}
            {...{ isPanel, isInLines }}
            maxListElements={props.maxListElements$.getValue() ?? 5}
          />
        )}
      </EntryOfRow>
    )
  }

  return () => (
    <div class={classes('tavrik-entry-rows', isPanel && `tavrik-entry-rows--${isInLines ? 'lines' : 'panel'}`)}>
      <Loaded of={entries.loading}>
        {() => (
          <VirtualScroller
            scroller={scroller}
            role="list"
            label={props.label$.getValue()}
            directives={directives}
            kindOf={row => (row.type === 'extra' ? row.key : row.type)}
          >
            {(row$, placed) => (
              <div
                ref={placed}
                class="ui-virtual-rows__row ui-virtual-rows__row--measured tavrik-entry-rows__row"
                {...listItem}
              >
                {renderRow(row$)}
              </div>
            )}
          </VirtualScroller>
        )}
      </Loaded>
    </div>
  )
})

interface EntryOfListProps extends Pick<EntryCardProps, 'splitElementsFilter' | 'maxListElements'> {
  entry$: Observable<ListEntry>
  listsById$: Observable<Readonly<Record<number, List>>>
  showsList?: boolean
  isPanel: boolean
  isInLines: boolean
}

/** Its list follows it: the row is used again for entries of others. */
const EntryOfList = component<EntryOfListProps>('tavrikEntryOfList', (props, scope) => {
  const { entry$, listsById$, showsList$, isPanel$, isInLines$, maxListElements$, splitElementsFilter } = props
  let last: List | undefined
  const list$ = scope.ComputedObservableValue(() => {
    last = listsById$.getValue()[entry$.getValue().listId] ?? last
    return last as List
  })
  const sourceOf = makeSourceLine(scope)
  return () =>
    list$.getValue() && (
      <EntryCard
        {...{ entry$, list$, splitElementsFilter }}
        oneLine={isInLines$.getValue()}
        imagePosition="none"
        maxListElements={maxListElements$.getValue()}
        customSplitElements={showsList$.getValue() ? sourceOf : () => []}
        openAsModal={isPanel$.getValue() && !tavrikIsOnMobile}
      />
    )
})
