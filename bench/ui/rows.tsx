/** 100,000 entries in the rows of our table, each as high as its place says. */
import { Application, applicationScope, component, directive, mount, ObservableValue } from '#client/core'
import { nativeScrolling, rowsOf, VirtualRows, VirtualScrollerLogic } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { BodyRow } from '../../client/viewModi/table/body-row'
import type { EntryRow } from '../../client/viewModi/table/rows'
import { showColumns } from '../../client/viewModi/table/shown-columns'
import type { TableController } from '../../client/viewModi/table/table-controller'
import { cellRows } from './cells'
import '../../client/ui/styles/layers.css'
import '../../client/viewModi/table/table-view.css'

const elements = Array.from(
  { length: 8 },
  (_, index): ListElement => ({
    id: index,
    uuid: `field-${index}`,
    name: `Field ${index}`,
    listId: 1,
    elementcategory: 1,
  }),
)
const rows = cellRows(100_000).map(({ key, height, texts }, entryRowIndex): EntryRow => {
  const values = Object.fromEntries(texts.map((text, index) => [`field-${index}_text`, text]))
  return {
    key,
    type: 'entryRow',
    height,
    groupKey: 'root-group',
    groupIsRoot: true,
    groupParentKeys: [],
    entryRowIndex,
    entry: { uuid: key, listId: 1, sortOrder: 0, ...values } as ListEntry,
  }
})

const Page = component('page', (_, scope) => {
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  const columns$ = ObservableValue(
    elements.map(element => ({ key: element.uuid, type: 'elementColumn' as const, listId: 1, element, width: 170 })),
  )
  const scroller = VirtualScrollerLogic({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(170),
    columnCount$: ObservableValue(elements.length),
    rowHeight$: ObservableValue<number | undefined>(34),
    rowHeights$: ObservableValue(rows.map(({ height }) => height)),
    rowCount$: ObservableValue(rows.length),
    preRenderRows: 2,
  })
  const table = {
    cellContext$: ObservableValue({}),
    taskData$: ObservableValue(null),
    list$: ObservableValue({}),
    cells: { range$: ObservableValue(null), isInRange: () => false },
    selection: { isSelected: () => false },
    subentriesElement$: ObservableValue(null),
  } as unknown as TableController
  const shown$ = showColumns(scope, { columns$, frozenColumnCount$: ObservableValue(1), scroller })
  const rows$ = ObservableValue(rowsOf(rows, 'key'))
  const scrolls = directive(nativeScrolling(scope, scroller, viewport))
  return () => (
    <div class="tavrik-table-view__grid ui-table ui-scroll" style={{ height: '100vh' }} ref={scrolls}>
      <div class="tavrik-table-view__canvas">
        <VirtualRows scroller={scroller} rows$={rows$}>
          {(row$, placed, index$) => (
            <BodyRow row$={row$} index$={index$} columns$={shown$} table={table} placed={placed} />
          )}
        </VirtualRows>
      </div>
    </div>
  )
})
mount(applicationScope(new Application()), document.body.appendChild(document.createElement('div')), <Page />)
