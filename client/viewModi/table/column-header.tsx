import { fieldViewOf } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Icon, iconOf, type MenuItems, MenuToggle } from '#client/ui'
import type { OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { canGroupBy } from './groups'
import { is } from './roles'
import type { ShownColumn } from './shown-columns'
import type { TableController } from './table-controller'

interface ColumnHeaderProps {
  column$: Observable<ShownColumn>
  table: TableController
}

const step = 40

/** One cell of the header: selects all, or says what its column holds and what can be done with it. */
export const ColumnHeader = component<ColumnHeaderProps>('tavrikTableViewColumnHeader', ({ column$, table$ }) => {
  const table = peek(table$)
  const { settings$, selection, saveSettings, view } = table
  const orderOf = ({ id }: ListElement) =>
    ((settings$.getValue().orderBy ?? []) as OrderCriterion[]).find(({ elementId }) => elementId === id)?.direction

  const itemsFor = ({ element, width }: ShownColumn): MenuItems => {
    if (!element) return []
    const direction = orderOf(element)
    const order = (wanted: 'asc' | 'desc') => () =>
      saveSettings({ orderBy: direction === wanted ? undefined : [{ elementId: element.id, direction: wanted }] })
    const groupBy = (settings$.getValue().groupBy ?? []) as string[]
    const isGrouped = groupBy.includes(element.uuid)
    const resize = (difference: number) => () => {
      view.setWidthOfElement(element, `${Math.max(width + difference, step)}px`)
      void view.save()
    }
    const index = peek(table.columns$).findIndex(({ key }) => key === element.uuid)
    const isLastFrozen = index === peek(table.frozenColumnCount$) - 1
    return [
      {
        title: text('TABLE_VIEW.SORT_ASCENDING'),
        icon: 'sort-ascending',
        isSelected: direction === 'asc',
        onPress: order('asc'),
      },
      {
        title: text('TABLE_VIEW.SORT_DESCENDING'),
        icon: 'sort-descending',
        isSelected: direction === 'desc',
        onPress: order('desc'),
      },
      'line',
      canGroupBy(element) && {
        title: text(isGrouped ? 'TABLE_VIEW.UNGROUP' : 'GROUP_BY'),
        icon: 'stack-2',
        onPress: () =>
          saveSettings({
            groupBy: isGrouped ? groupBy.filter(uuid => uuid !== element.uuid) : [...groupBy, element.uuid],
          }),
      },
      {
        title: text(isLastFrozen ? 'TABLE_VIEW.UNFREEZE' : 'TABLE_VIEW.FREEZE'),
        icon: 'pin',
        onPress: () => saveSettings({ frozenColumnCount: isLastFrozen ? 0 : index + 1 }),
      },
      'line',
      { title: text('TABLE_VIEW.WIDER'), icon: 'arrow-autofit-width', staysOpen: true, onPress: resize(step) },
      { title: text('TABLE_VIEW.NARROWER'), icon: 'arrows-diagonal-minimize', staysOpen: true, onPress: resize(-step) },
    ]
  }

  return () => {
    const column = column$.getValue()
    const { element, look, style } = column
    if (!element) {
      const count = selection.count()
      return (
        <div class={look} style={style} {...is.columnHeader()}>
          <input
            type="checkbox"
            class="ui-check"
            aria-label={text('TABLE_VIEW.SELECT_ALL')}
            checked={count > 0 && selection.areAllSelected()}
            indeterminate={count > 0 && !selection.areAllSelected()}
            onChange={table.toggleAll}
          />
        </div>
      )
    }
    const direction = orderOf(element)
    return (
      <div class={look} style={style} {...is.columnHeader(direction)}>
        <MenuToggle items={() => itemsFor(peek(column$))} heading={element.name}>
          <button type="button" class="tavrik-table-view__heading">
            <Icon name={iconOf(fieldViewOf(element).iconClassNames) ?? 'question-mark'} />
            <span class="ui-truncate" dir="auto">
              {element.name}
            </span>
            {direction && <Icon name={direction === 'asc' ? 'arrow-up' : 'arrow-down'} />}
          </button>
        </MenuToggle>
      </div>
    )
  }
})
