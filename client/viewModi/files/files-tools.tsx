import type { ComponentChildren } from 'preact'
import { component, directive, type Observable, type ObservableValue, peek, text } from '#client/core'
import { Button, FileInput, type MenuItems, MenuToggle, marksWhenFull, SearchField, Slider } from '#client/ui'
import { type GroupingOption, maxFileWidthPx, minFileWidthPx, type OrderOption, orderOptions } from './files-settings'

interface FilesToolsProps {
  groupings: readonly GroupingOption[]
  groupBy$: Observable<GroupingOption | null>
  orderBy$: Observable<OrderOption>
  width$: ObservableValue<number>
  searchQuery$?: ObservableValue<string>
  onGroupBy: (option: GroupingOption | null) => void
  onOrderBy: (option: OrderOption) => void
  onDirection: (direction: OrderOption['direction']) => void
  /** False where the bar has one already. */
  hasSearch?: boolean
  canUpload: boolean
  onUpload: (files: File[]) => void
  children?: ComponentChildren
}

/** How files are grouped, ordered, sized and searched, and the way to bring new ones. */
export const FilesTools = component<FilesToolsProps>('tavrikFilesTools', props => {
  const { groupings$, groupBy$, orderBy$, width$, searchQuery$, onGroupBy, onOrderBy, onDirection } = props
  const hasSearch = peek(props.hasSearch$) !== false
  const line = directive(marksWhenFull)
  const groupItems = (): MenuItems => [
    {
      title: text('FILES_VIEW.NO_GROUPS'),
      isSelected: groupBy$.getValue() === null,
      onPress: () => onGroupBy(null),
    },
    ...groupings$.getValue().map(option => ({
      title: text(option.name),
      icon: option.icon,
      isSelected: option.key === groupBy$.getValue()?.key,
      onPress: () => onGroupBy(option),
    })),
  ]
  const orderItems = (): MenuItems => [
    ...orderOptions.map(option => ({
      title: text(option.name),
      icon: option.icon,
      isSelected: option.key === orderBy$.getValue().key,
      onPress: () => onOrderBy(option),
    })),
    'line',
    ...(['asc', 'desc'] as const).map(direction => ({
      title: text(`FILES_VIEW.${direction === 'asc' ? 'ASCENDING' : 'DESCENDING'}`),
      icon: `sort-${direction === 'asc' ? 'ascending' : 'descending'}` as const,
      isSelected: direction === orderBy$.getValue().direction,
      onPress: () => onDirection(direction),
    })),
  ]
  return () => (
    <div ref={line} class="tavrik-files__tools">
      <MenuToggle items={groupItems}>
        <Button kind="quiet" icon="category">
          <span class="ui-word">{text(groupBy$.getValue()?.name ?? 'FILES_VIEW.NO_GROUPS')}</span>
        </Button>
      </MenuToggle>
      <MenuToggle items={orderItems}>
        <Button kind="quiet" icon={orderBy$.getValue().direction === 'asc' ? 'sort-ascending' : 'sort-descending'}>
          <span class="ui-word">{text(orderBy$.getValue().name)}</span>
        </Button>
      </MenuToggle>
      {props.children$.getValue()}
      <span class="ui-push" />
      <span class="tavrik-files__size">
        <Slider
          value$={width$}
          label={text('FILES_VIEW.TILE_SIZE')}
          min={minFileWidthPx}
          max={maxFileWidthPx}
          isInteger
        />
      </span>
      {hasSearch && (
        <span class="tavrik-files__search">
          <SearchField value$={searchQuery$ as ObservableValue<string>} placeholder={text('FILES_VIEW.SEARCH')} />
        </span>
      )}
      {props.canUpload$.getValue() && (
        <FileInput kind="primary" icon="upload" allowMultiple onChange={files => props.onUpload(files)}>
          <span class="ui-word">{text('FILES_VIEW.UPLOAD')}</span>
        </FileInput>
      )}
    </div>
  )
})
