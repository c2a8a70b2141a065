/** From the entries of a list to the rows and sums of its table. Knows neither cells nor the page. */
import { isEqual } from 'es-toolkit'
import { type CellContext, getValueText } from '#client/controls'
import { getLocale, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { elementConfigOf, type OpenEntries, reportVisibleEntries, type ViewSettings } from '#client/lists'
import { SubentriesLogic } from '#client/viewModi/framework'
import type { ListEntry, OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName } from '#shared/elements/element-categories'
import { isUnknown } from '#shared/expressions/gaps'
import {
  type TableViewAggregationId,
  tableViewAggregations,
  tableViewNumberAggregations,
} from '#shared/formats/aggregations'
import { findChanges } from '#shared/sorting/entry-changes'
import { compileOrder } from '#shared/sorting/entry-order'
import { getFormattedNumberText } from '#shared/text/numbers'
import { isNameOfYears } from '#shared/text/years'
import type { TableContext } from './beside'
import { type ColumnSums, makeColumnSums, type SummedColumn } from './column-sums'
import type { FittedColumns } from './columns'
import { makeEntryGrouping } from './entry-grouping'
import { arrangeTree, type EntryTree } from './entry-tree'
import { findTelling, fitWholeTexts, fitWidth } from './fitting-widths'
import { canGroupBy, firstGroupKeyOf } from './groups'
import { buildTableRows } from './rows'

export interface TableSettings extends ViewSettings {
  groupBy?: readonly string[]
  collapsedGroupKeys?: readonly string[]
  orderBy?: readonly OrderCriterion[]
  useSubentryHierarchy?: boolean
  /** Of several, the field that makes the tree. */
  subentriesElementShortId?: string
}

/** The figures that a field offers below its column, in the order of their menu. System fields have none. */
export function aggregationsOf({ elementcategory }: ListElement) {
  const { name, isStatic } = elementcategoriesById[elementcategory]
  if (isStatic) return []
  const kinds = name === 'Number' || name === 'Formula' ? tableViewNumberAggregations : tableViewAggregations
  return Object.values(kinds).toSorted((one, other) => one.sortOrder - other.sortOrder)
}
const counts: readonly TableViewAggregationId[] = ['not_empty', 'empty']
/** What the view keeps for the column. Numbers are added up unasked; how many values there are is rarely a question. */
export function aggregationOf(element: ListElement, settings: ViewSettings): TableViewAggregationId | null {
  const stored = elementConfigOf(settings, element).aggregationId
  const offered: readonly { id: TableViewAggregationId }[] = aggregationsOf(element)
  if (stored === null || (!stored && isNameOfYears(element.name))) return null
  return offered.find(({ id }) => id === stored)?.id ?? offered.find(({ id }) => !counts.includes(id))?.id ?? null
}

/** In milliseconds. */
const soon = 100
/** In pixels: what the deepest entry of a tree keeps of the title's column. */
const minTitleWidthPx = 160
/** The same: of the tick, the numbers and the button that stand in its cell. */
const signsOfTitlePx = 64

interface TableDataInputs {
  context: TableContext
  entries: OpenEntries
  cellContext$: Observable<CellContext>
  heights: { header: number; groupHeader: number; entry: number; default: number }
}

export function makeTableData(scope: Scope, { context, entries, cellContext$, heights }: TableDataInputs) {
  const { list$, listElements$, view, rights } = context
  const { currentUser$ } = scope.service('AuthenticationService')
  const settings$ = view.settings$ as Observable<TableSettings>
  const decimalFormat$ = scope.ComputedObservableValue(() => cellContext$.getValue().settings.decimalFormat)
  const setting = <Name extends keyof TableSettings>(name: Name) =>
    scope.DistinctObservableValue(() => settings$.getValue()[name])

  // ---- What the settings say, as far as the list still has those fields
  const groupBy$ = setting('groupBy')
  const orderBy$ = setting('orderBy')
  const usesTree$ = setting('useSubentryHierarchy')
  const groupByElements$ = scope.ComputedObservableValue([listElements$, groupBy$], (elements, groupBy = []) =>
    groupBy.flatMap(uuid => elements.find(element => element.uuid === uuid && canGroupBy(element)) ?? []),
  )
  const subentriesElement$ = scope.ComputedObservableValue(
    [listElements$, usesTree$, setting('subentriesElementShortId')],
    (elements, usesTree, shortId) => {
      const trees = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
      return (usesTree && (trees.find(element => element.shortId === shortId) ?? trees[0])) || null
    },
  )
  const summedColumns$ = scope.DistinctObservableValue([listElements$, settings$], (elements, settings) =>
    elements.flatMap((element): SummedColumn[] => {
      const kind = elementConfigOf(settings, element).isHidden ? null : aggregationOf(element, settings)
      return kind === null ? [] : [{ element, kind }]
    }),
  )

  // ---- Entries become groups
  const titleWidth$ = ObservableValue(Number.POSITIVE_INFINITY)
  const subentries = SubentriesLogic({
    availableWidth$: titleWidth$,
    minWidthOfDomElements: minTitleWidthPx,
    filteredEntries$: entries.entries$,
    subentriesElement$,
    dragAndDropEnabled$: rights.canEdit$,
    collapsedEntryUuids$: scope.PersistedObservableValue<readonly string[]>({
      key: `tavrik-collapsed-entry-uuids--list-${peek(list$).id}`,
      value: [],
    }),
  })
  scope.own(subentries.destroy)
  const grouping$ = scope.ComputedObservableValue(
    [groupByElements$, decimalFormat$, orderBy$, listElements$, currentUser$],
    (elements, decimalFormat, orderBy, listElements, currentUser) =>
      makeEntryGrouping(
        {
          elements,
          decimalFormat,
          texts: {
            noValue: ({ name }) => text('NO_VALUE_FOR_ELEMENT', { element: name }),
            untitled: () => text('UNTITLED'),
            // As in the cells.
            noAccess: () => text('ERRORS.FORBIDDEN.NAME'),
          },
        },
        compileOrder((orderBy ?? null) as never, { listElements, currentUser }),
      ),
  )
  const tree$ = scope.ComputedObservableValue(
    [entries.entries$, subentriesElement$, orderBy$],
    (all, element, orderBy) => (element ? arrangeTree(all, element, Boolean(orderBy?.length)) : null),
  )
  /** Would belong to a group that people want to type in. */
  const wantedEntry$ = ObservableValue<ListEntry | null>(null)
  const groups$ = scope.ComputedObservableValue(
    [entries.entries$, tree$, grouping$, wantedEntry$],
    (all, tree, grouping, wanted) => grouping.update(tree?.topLevelEntries ?? all, wanted),
  )

  // ---- Groups become rows
  const hierarchyOf = ({ sortedEntriesByDirectParent }: EntryTree) => ({
    sortedEntriesByDirectParent,
    isBelowCollapsed: (entry: ListEntry) => subentries.getParentUuids(entry).some(subentries.isEntryCollapsed),
  })
  /** Each folds for themselves: what they don't look at now is where a colleague is writing. */
  const ownFolds$ = scope.PersistedObservableValue<readonly string[] | null>({
    key: `tavrik-collapsed-group-keys--view-${view.uuid}`,
    value: null,
  })
  const collapsedGroupKeys$ = scope.ComputedObservableValue(
    [ownFolds$, setting('collapsedGroupKeys')],
    (own, ofView = []): readonly string[] => own ?? ofView,
  )
  const rows$ = scope.ComputedObservableValue(() =>
    buildTableRows({
      heights,
      groups: groups$.getValue(),
      listElements: listElements$.getValue(),
      collapsedGroupKeys: new Set(collapsedGroupKeys$.getValue()),
      hierarchy: tree$.getValue() && hierarchyOf(tree$.getValue() as EntryTree),
      offerInlineCreationOfEntries: rights.canCreate$.getValue(),
    }),
  )

  const visible$ = scope.ComputedObservableValue([rows$], rows => rows.listEntries())
  reportVisibleEntries(scope, context, entries, visible$)

  // ---- Sums
  const sums$ = ObservableValue<ColumnSums>(makeColumnSums([], () => ''))
  let summed: readonly ListEntry[] = []
  let forgetLater = () => {}
  const addUp = (all: readonly ListEntry[], columns: readonly SummedColumn[], elements: readonly ListElement[]) => {
    forgetLater()
    const sums = peek(sums$)
    const isSame = sums.columns === columns && sums.elements === elements
    const next = isSame ? sums : makeColumnSums(columns, entry => firstGroupKeyOf(entry, elements), elements)
    const changes = isSame ? findChanges(summed, all) : null
    const update = () => {
      next.update(all, changes)
      summed = all
      sums$.setValue(next)
    }
    // Whoever types a search in a long list sees the rows first.
    if (isSame && !changes) forgetLater = scope.after(soon, update)
    else update()
  }
  scope.own(ObservableValue.stream([entries.entries$, summedColumns$, groupByElements$], addUp))

  /** While a filter is on: what the sums are without it. */
  const sumsOfAll$ = ObservableValue<ColumnSums | null>(null)
  let addedUp: readonly ListEntry[] = []
  let forgetAll = () => {}
  const addUpAll = (columns: readonly SummedColumn[], elements: readonly ListElement[], filter: object | null) => {
    forgetAll()
    if (!filter || !columns.length) return sumsOfAll$.setValue(null)
    forgetAll = scope.after(soon, () => {
      const all = [...entries.getAll()]
      const sums = peek(sumsOfAll$)
      const isSame = sums?.columns === columns && sums.elements === elements
      const next = isSame ? sums : makeColumnSums(columns, entry => firstGroupKeyOf(entry, elements), elements)
      next.update(all, isSame ? findChanges(addedUp, all) : null)
      addedUp = all
      sumsOfAll$.setValue(next)
    })
  }
  scope.own(ObservableValue.stream([summedColumns$, groupByElements$, context.filterTree$, entries.entries$], addUpAll))

  /** What stands below a column, or in it beside the title of a group of the first level. */
  function readSum(element: ListElement, groupKey?: string): { text: string; title: string } | undefined {
    const sums = sums$.getValue()
    const column = sums.columns.findIndex(each => each.element.uuid === element.uuid)
    const kind = aggregationsOf(element).find(({ id }) => id === sums.columns[column]?.kind)
    if (!kind || isUnknown(element) || !entries.total$.getValue()) return undefined
    const number = sums.read(column, groupKey)
    const write = (value: number | undefined) => {
      if (value === undefined) return text('AGGREGATION_MODI.EMPTY')
      if (!counts.includes(kind.id))
        return getFormattedNumberText({
          number: value,
          listElement: element,
          decimalFormat: decimalFormat$.getValue(),
        })
      const count = value.toLocaleString(getLocale())
      return text(kind.id === 'empty' ? 'TABLE_VIEW.COUNT_EMPTY' : 'TABLE_VIEW.COUNT_FILLED', { count })
    }
    const ofAll = sumsOfAll$.getValue()
    const whole = ofAll?.columns === sums.columns ? ofAll.read(column, groupKey) : undefined
    const percentage = whole ? Math.round(((number ?? 0) / whole) * 100) : 100
    return {
      text: write(number),
      title:
        whole === undefined
          ? `${text(kind.translateId)} (${element.name})`
          : text('TABLE_VIEW.AGGREGATION.FILTERED_TITLE', { percentage, amount: write(whole) }),
    }
  }

  // ---- Columns whose width nobody has set are as wide as what they hold. They only grow: nothing moves while people write.
  const unfitted: Required<FittedColumns> = { fittedWidths: {}, wholeWidths: {} }
  const fitted$ = ObservableValue(unfitted)
  /** Of the whole column, and of each group, whose sum can be the longer one. */
  function writeSums(element: ListElement): string[] {
    const isSum = aggregationOf(element, peek(settings$)) === 'sum'
    const keys = [undefined, ...(isSum ? peek(groups$).map(({ key }) => key) : [])]
    return keys.map(key => readSum(element, key)?.text ?? '')
  }
  function fitColumns(all: readonly ListEntry[], elements: readonly ListElement[]): void {
    const context = peek(cellContext$)
    const before = peek(fitted$)
    const next = { fittedWidths: { ...before.fittedWidths }, wholeWidths: { ...before.wholeWidths } }
    const grow = (widths: Record<string, number>, { uuid }: ListElement, width: number) => {
      widths[uuid] = Math.max(width, widths[uuid] ?? 0)
    }
    for (const element of all.length ? elements : []) {
      if (elementConfigOf(peek(settings$), element).isHidden) continue
      const texts = findTelling(element, all).map(entry => getValueText({ entry, element, context }))
      if (!element.isPrimary) grow(next.fittedWidths, element, fitWidth(element, [...texts, ...writeSums(element)]))
      if (element.elementcategory === elementcategoriesByName.Textfield.id)
        grow(next.wholeWidths, element, fitWholeTexts(texts) + (element.isPrimary ? signsOfTitlePx : 0))
    }
    if (!isEqual(before, next)) fitted$.setValue(next)
  }
  let forgetFitting = () => {}
  scope.own(
    // With what stands below the columns, which follows the entries.
    ObservableValue.stream([entries.entries$, listElements$, sums$], (all, elements) => {
      forgetFitting()
      // The first ones are laid out with their widths; later, whoever writes comes first.
      if (peek(fitted$) === unfitted) fitColumns(all, elements)
      else forgetFitting = scope.after(soon, () => fitColumns(all, elements))
    }),
  )

  return {
    settings$: scope.ComputedObservableValue(
      [settings$, fitted$],
      (settings, fitted): TableSettings & FittedColumns => ({ ...settings, ...fitted }),
    ),
    groupByElements$,
    subentriesElement$,
    subentries,
    titleWidth$,
    groups$,
    /** Shows the group that such an entry belongs to, also while it is empty. */
    showGroupOf: (entry: ListEntry) => wantedEntry$.setValue(entry),
    rows$,
    collapsedGroupKeys$,
    collapseGroups: (keys: readonly string[]) => ownFolds$.setValue(keys),
    sums$: sums$.readOnly(),
    isInTree: () => peek(subentriesElement$) !== null,
    readSum,
  }
}
