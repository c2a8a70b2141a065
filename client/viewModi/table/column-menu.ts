/** What can be done with a column, from its header. */
import { fieldViewOf } from '#client/controls'
import { peek, text } from '#client/core'
import { type ElementConfig, elementConfigOf } from '#client/lists'
import { iconOf, type MenuItem, type MenuItems } from '#client/ui'
import { foldAllItems } from '#client/viewModi/framework'
import type { OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { canGroupBy } from './groups'
import type { ShownColumn } from './shown-columns'
import type { TableController } from './table-controller'
import { aggregationOf, aggregationsOf, type TableSettings } from './table-data'

/**
 * In pixels, for each press of the entries that widen and narrow.
 */
const step = 40

/** A menu that opens from an item of the menu. */
type OpenMenu = (heading: string, items: () => MenuItems) => void

interface ColumnMenuHost {
  openMenu: OpenMenu
  /** Colleagues may have the same view open. */
  tellOfChange(saved: Promise<unknown>): void
  /** Missing where the user may not add fields. */
  createField?: () => void
}

/**
 * Settings, sort direction, summary and index are read once per call, so the ticks and titles show
 * the state at the time of building. Entries that don't apply become false and stay in the list,
 * as do the separators, so whoever searches the result must expect more than objects.
 */
export function columnMenu(
  table: TableController,
  { element }: ShownColumn,
  { openMenu, tellOfChange, createField }: ColumnMenuHost,
): MenuItems {
  // The column of row numbers has no field, and so no menu.
  if (!element) return []
  const { settings$, view, saveSettings, listElements$ } = table
  const settings = settings$.getValue()
  // The config is set before the save, whose promise goes back to the caller.
  const configure = (field: ListElement, config: ElementConfig) => {
    view.setElementConfig(field, config)
    return view.save()
  }

  // Hiding, sorting and grouping pass their save to tellOfChange; summaries, widths, the tree and
  // frozen columns save without it.
  const setHidden = (field: ListElement, isHidden: boolean) => {
    tellOfChange(configure(field, { isHidden }))
  }
  const arrange = (arrangement: Pick<TableSettings, 'orderBy'> | Pick<TableSettings, 'groupBy'>) => {
    tellOfChange(saveSettings(arrangement))
  }

  // ---- Order and groups
  const { orderBy = [], groupBy = [] } = settings
  const ofThis = (criterion: OrderCriterion) => 'elementId' in criterion && criterion.elementId === element.id
  const direction = orderBy.find(ofThis)?.direction
  /** One of several criteria keeps the others. */
  const sort = (wanted: 'asc' | 'desc') => () => {
    const criterion = { elementId: element.id, direction: wanted }
    const others = direction ? orderBy.filter(each => !ofThis(each)) : []
    // When the last criterion goes, undefined is stored instead of an empty list.
    if (direction === wanted) arrange({ orderBy: others.length ? others : undefined })
    else arrange({ orderBy: direction ? orderBy.map(each => (ofThis(each) ? criterion : each)) : [criterion] })
  }
  // Grouping names fields by uuid, sorting by id; the two can't be swapped.
  const isGrouped = groupBy.includes(element.uuid)

  const chooseFields = () =>
    openMenu(text('TABLE_VIEW.FIELDS'), () =>
      listElements$.getValue().map((field): MenuItem => {
        // Read when this submenu builds its entries, not taken from the settings that the outer
        // menu started with.
        const isHidden = Boolean(elementConfigOf(settings$.getValue(), field).isHidden)
        return {
          title: field.name,
          icon: iconOf(fieldViewOf(field).iconClassNames),
          isSelected: !isHidden || field.isPrimary,
          // Without a column there is no menu that brings one back.
          isDisabled: field.isPrimary,
          staysOpen: true,
          onPress: () => setHidden(field, !isHidden),
        }
      }),
    )

  // ---- Its sum
  const present = aggregationOf(element, settings)
  const aggregations = aggregationsOf(element)
  // Undefined without a summary, and then the entry shows no value.
  const nameOfPresent = aggregations.find(({ id }) => id === present)?.translateId
  const chooseSum = () =>
    openMenu(text('TABLE_VIEW.SUMMARY'), () => [
      ...aggregations.map(({ id, translateId }) => ({
        title: text(translateId),
        isSelected: id === present,
        onPress: () => configure(element, { aggregationId: id }),
      })),
      {
        title: text('TABLE_VIEW.NO_SUMMARY'),
        isSelected: present === null,
        // Null is stored as a choice of its own, and it is what ticks this entry.
        onPress: () => configure(element, { aggregationId: null }),
      },
    ])

  // ---- Its place
  /** The menu stays open, so each press goes on from the width that the last one has left. */
  const resize = (difference: number) => () => {
    const width = peek(table.columns$).find(({ key }) => key === element.uuid)?.width
    // A column that is no longer shown has no width to start from.
    if (width === undefined) return
    // The shown width counts even if none was ever stored, and the result is stored in pixels.
    // With a least width of 60, narrowing from 80 gives 60, not 40.
    view.setWidthOfElement(element, `${Math.max(width + difference, table.leastColumnWidth)}px`)
    void view.save()
  }
  // Row numbers count as a column where they are shown, so the first field stands at 1 with them
  // and at 0 without. The entries for the tree and for folding are therefore offered up to index
  // 1.
  const index = peek(table.columns$).findIndex(({ key }) => key === element.uuid)
  // With two frozen columns the last of them has index 1, and only there does the entry unfreeze.
  const isLastFrozen = index === peek(table.frozenColumnCount$) - 1
  const hasTree = listElements$
    .getValue()
    .some(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)

  return [
    {
      title: text('TABLE_VIEW.SORT_ASCENDING'),
      icon: 'sort-ascending',
      isSelected: direction === 'asc',
      onPress: sort('asc'),
    },
    {
      title: text('TABLE_VIEW.SORT_DESCENDING'),
      icon: 'sort-descending',
      isSelected: direction === 'desc',
      onPress: sort('desc'),
    },
    orderBy.length > 0 &&
      !direction &&
      !table.beside && {
        title: text('TABLE_VIEW.ALSO_SORT'),
        icon: 'arrows-sort',
        // Goes behind the criteria in force, which a plain sort on this field would replace.
        onPress: () => arrange({ orderBy: [...orderBy, { elementId: element.id, direction: 'asc' }] }),
      },
    'line',
    !table.beside &&
      canGroupBy(element) && {
        title: text(isGrouped ? 'TABLE_VIEW.UNGROUP' : 'GROUP_BY'),
        icon: 'stack-2',
        onPress: () =>
          arrange({
            groupBy: isGrouped ? groupBy.filter(uuid => uuid !== element.uuid) : [...groupBy, element.uuid],
          }),
      },
    !table.beside &&
      hasTree &&
      index <= 1 && {
        title: text('TABLE_VIEW.TREE'),
        icon: 'hierarchy',
        isSelected: table.isInTree(),
        onPress: () => saveSettings({ useSubentryHierarchy: !table.isInTree() }),
      },
    ...(index <= 1 && table.canFold() ? foldAllItems(table.openAll, table.closeAll) : []),
    aggregations.length > 0 && {
      title: text('TABLE_VIEW.SUMMARY'),
      icon: 'sum',
      value: nameOfPresent && text(nameOfPresent),
      hasMore: true,
      onPress: chooseSum,
    },
    'line',
    !table.beside && {
      title: text(isLastFrozen ? 'TABLE_VIEW.UNFREEZE' : 'TABLE_VIEW.FREEZE'),
      icon: 'pin',
      // Freezing at index 2 stores 3: this column and all before it. Unfreezing must store 0,
      // since countFrozenColumns takes a missing count for its default of one or two.
      onPress: () => saveSettings({ frozenColumnCount: isLastFrozen ? 0 : index + 1 }),
    },
    { title: text('TABLE_VIEW.WIDER'), icon: 'arrow-autofit-width', staysOpen: true, onPress: resize(step) },
    { title: text('TABLE_VIEW.NARROWER'), icon: 'arrows-diagonal-minimize', staysOpen: true, onPress: resize(-step) },
    'line',
    !element.isPrimary && {
      title: text('TABLE_VIEW.HIDE'),
      icon: 'eye-off',
      onPress: () => setHidden(element, true),
    },
    { title: text('TABLE_VIEW.FIELDS'), icon: 'columns', hasMore: true, onPress: chooseFields },
    createField && { title: text('VIEWS.NEW_FIELD'), icon: 'plus', hasMore: true, onPress: createField },
  ]
}
