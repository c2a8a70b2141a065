/** The rows that the settings of widgets have in common: which lists they draw on, and which entries count. */
import { debounce } from 'es-toolkit'
import { component, ObservableValue, peek, text } from '#client/core'
import {
  DialogToggle,
  findDialog,
  type IconName,
  ListRow,
  ListSection,
  type MenuItems,
  MenuToggle,
  SwitchRow,
} from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List } from '#contract/lists'
import { getAllFilterTerms, isFilterEmpty } from '#shared/filters/filter-tree'
import type { SourceFilter } from '#shared/filters/source-filter'
import { settingOf } from '../reading/widget-filter'
import { sourceFilterOf } from './source-lists'
import type { WidgetSettingsProps } from './widgets'

/** In milliseconds: a filter is typed, and each change asks for all figures anew. */
const afterTyping = 500

/** `tavrikWidgetSourceFilterSettings`: how many of the lists a widget draws on, and which. */
export const WidgetSourceFilterSettings = component<WidgetSettingsProps>(
  'tavrikWidgetSourceFilterSettings',
  ({ settings$, dashboard$, supportedLists$, change }, scope) => {
    const { defaultSourceFilter$ } = peek(dashboard$)
    const sources = scope.service('UserViewSourceSelectionService')
    const edit = findDialog(scope, 'SourceFilterEditDialog')
    return () => {
      const settings = settings$.getValue()
      const lists = supportedLists$.getValue()
      const sourceFilter = sourceFilterOf(settings, defaultSourceFilter$.getValue())
      const matching = sources.filterListsThatMatchSourceFilter({ lists, sourceFilter })
      const isOwn = !defaultSourceFilter$.getValue() || settings.overrideDefaultSourceFilter === true
      const row = (
        <ListRow
          tag="button"
          icon="stack-2"
          opens="page"
          isDisabled={!isOwn}
          title={text('WIDGETS.SOURCES')}
          right={`${matching.length}/${lists.length}`}
        />
      )
      return (
        <ListSection>
          {defaultSourceFilter$.getValue() && (
            <SwitchRow
              title={text('WIDGETS.OWN_SOURCES')}
              value={isOwn}
              onChange={overrideDefaultSourceFilter => change({ overrideDefaultSourceFilter })}
            />
          )}
          {edit && isOwn ? (
            <DialogToggle
              opens={() => edit({ sourceFilter: sourceFilter ?? undefined, selectableLists: lists as List[] })}
              onResult={(chosen: SourceFilter) => change({ sourceFilter: chosen })}
            >
              {row}
            </DialogToggle>
          ) : (
            row
          )}
        </ListSection>
      )
    }
  },
)

interface FilterRowProps extends Omit<WidgetSettingsProps, 'supportedLists$'> {
  /** Under which it is stored. */
  name?: string
  /** What stands there instead of an empty tree. */
  isNullWhenEmpty?: boolean
  /** Says what is asked for, and not only how much. */
  isWrittenOut?: boolean
}

/** `tavrikWidgetVirtualFilterSettings`: what entries have to meet, by the fields that lists have in common. */
export const WidgetVirtualFilterSettings = component<FilterRowProps>(
  'tavrikWidgetVirtualFilterSettings',
  ({ settings$, dashboard$, name$, isNullWhenEmpty$, isWrittenOut$, change }, scope) => {
    const { virtualElements$ } = peek(dashboard$)
    const dialogs = scope.service('TavrikUiDialogService')
    const key = peek(name$) ?? 'virtualFilterTree'
    const virtualFilterTree$ = ObservableValue<FilterTree | null>(settingOf(peek(settings$), key) ?? {})
    const write = (tree: FilterTree | null) =>
      change({ [key]: isFilterEmpty(tree) && peek(isNullWhenEmpty$) ? null : (tree ?? {}) })
    const writeSoon = debounce(write, afterTyping)
    scope.own(virtualFilterTree$.onChange(writeSoon))
    // Whoever has left the filter may save at once.
    const isOpen$ = ObservableValue(false)
    scope.own(isOpen$.onChange(isOpen => isOpen || writeSoon.flush()))
    const opens = () =>
      dialogs.createDialog('VirtualFilterDialog', {
        virtualElements: peek(virtualElements$) ?? [],
        virtualFilterTree$,
        offerToClearFilter: true,
      })
    const words$ = scope.AsyncComputedObservableValue(
      [virtualFilterTree$],
      async filterTree =>
        peek(isWrittenOut$)
          ? scope.service('stringifyFilterTree')({ filterTree, elements: peek(virtualElements$) ?? [] })
          : '',
      '',
    )
    return () => (
      <DialogToggle opens={opens} isOpen$={isOpen$}>
        <ListRow
          tag="button"
          icon="filter"
          opens="page"
          title={text('WIDGETS.FILTER')}
          right={
            (!isFilterEmpty(virtualFilterTree$.getValue()) && words$.getValue()) ||
            describeFilter(virtualFilterTree$.getValue())
          }
        />
      </DialogToggle>
    )
  },
)

/** Dashboards over several lists count tasks, unless they say otherwise. */
export const describeFilter = (
  tree: FilterTree | null,
  named: Parameters<typeof text>[1] = { entryType: 'task' },
): string =>
  isFilterEmpty(tree)
    ? text('ALL_ENTRIES', named)
    : text('FILTER_TERMS_COUNT', { count: getAllFilterTerms(tree).length })

interface ChoiceRowProps<T> {
  title: string
  icon?: IconName
  options: readonly T[]
  /** The present one; none shows that nothing is chosen. */
  value: T | null | undefined
  none?: string
  describe: (option: T) => { title: string; icon?: IconName }
  onChoose: (option: T | null) => void
}

/** One of a few. */
export function ChoiceRow<T>({ title, icon, options, value, none, describe, onChoose }: ChoiceRowProps<T>) {
  const items = (): MenuItems => [
    none !== undefined && { title: none, isSelected: !value, onPress: () => onChoose(null) },
    ...options.map(option => ({
      ...describe(option),
      isSelected: option === value,
      onPress: () => onChoose(option),
    })),
  ]
  return (
    <MenuToggle items={items} heading={title}>
      <ListRow
        tag="button"
        opens="dropdown"
        icon={icon}
        title={title}
        right={value ? describe(value).title : (none ?? text('NO_SELECTION'))}
      />
    </MenuToggle>
  )
}
