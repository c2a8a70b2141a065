import { partition } from 'es-toolkit'
import { fieldViewOf } from '#client/controls'
import { component, ignoreCancel, keepTrying, type Observable, ObservableValue, peek, text } from '#client/core'
import type { ViewSettingsProps } from '#client/lists'
import { findDialog, iconOf, ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'
import { CardSettings } from '#client/viewModi/framework'
import type { ListElement } from '#contract/lists'
import {
  type Elementcategory,
  elementcategoriesById,
  elementcategoriesByName,
} from '#shared/elements/element-categories'
import { aggregationItems } from './aggregation-menu'
import { canMakeColumns } from './board/combinations'
import { boardLook } from './kanban-cell'
import { chooseAxis, findByShortId, type KanbanSettings, shortIdOf } from './settings'

/** What makes the columns and sections of a board, how its cards are sorted, and what its heads count. */
export const KanbanViewSettings = component<ViewSettingsProps>('tavrikKanbanViewSettings', (props, scope) => {
  const view = peek(props.view$)
  const settings$ = view.settings$ as Observable<KanbanSettings>
  const listElements$ = ObservableValue<readonly ListElement[]>([])
  const listId = peek(props.list$).id
  const elements = scope.service('TavrikStore').elements({ listId })
  const create = findDialog(scope, 'CreateElementDialog')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  scope.own(elements.subscribe(({ elements }) => listElements$.setValue(elements)))
  keepTrying(scope, () => elements.load().then(loaded => listElements$.setValue(loaded)))()
  const find = (shortId: unknown) => findByShortId(listElements$.getValue(), shortId)
  const sorting = () => {
    const criterion = settings$.getValue().orderBy?.find(each => 'elementShortId' in each) as
      | { elementShortId: string; direction: string }
      | undefined
    return { element: find(criterion?.elementShortId), direction: criterion?.direction.toUpperCase() ?? 'ASC' }
  }

  const fieldItem = (element: ListElement, isSelected: boolean, settings: Partial<KanbanSettings> | undefined) => ({
    title: element.name,
    icon: iconOf(fieldViewOf(element).iconClassNames),
    isSelected,
    onPress: () => settings && view.extendSettings(settings),
  })
  /** Makes one and takes it at once. */
  const newField = (
    selectableElementcategories: readonly Elementcategory[],
    settingsWith: (element: ListElement) => Partial<KanbanSettings> | undefined,
  ) =>
    create &&
    hasPermissionsInResource({ listId, permissions: ['createListElements'] }) && {
      title: text('VIEWS.NEW_FIELD'),
      icon: 'plus' as const,
      hasMore: true,
      onPress: () =>
        void create({ listId, selectableElementcategories })
          .open()
          .then(element => {
            listElements$.setValue([...peek(listElements$), element])
            view.extendSettings(settingsWith(element) ?? {})
          })
          .catch(ignoreCancel),
    }
  const axisItems = (axis: 'x' | 'y') => (): MenuItems => {
    const settings = settings$.getValue()
    const present = axis === 'x' ? settings.sortByX : settings.sortByY
    const fields = listElements$
      .getValue()
      .filter(element => canMakeColumns(element) && (axis === 'x' || shortIdOf(element) !== settings.sortByX))
    return [
      axis === 'y' && {
        title: text('KANBAN_VIEW.VIEW_SETTINGS.NONE'),
        isSelected: !present,
        onPress: () => view.extendSettings({ sortByY: null }),
      },
      ...fields.map(element =>
        fieldItem(element, shortIdOf(element) === present, chooseAxis(settings, axis, shortIdOf(element))),
      ),
      newField([elementcategoriesByName.Categories, elementcategoriesByName.Persons], element =>
        chooseAxis(settings, axis, shortIdOf(element)),
      ),
    ]
  }
  const sortItems = (): MenuItems => {
    const { element: present, direction } = sorting()
    const turned = direction === 'ASC' ? 'DESC' : 'ASC'
    const toItem = (element: ListElement) =>
      fieldItem(element, element === present, { orderBy: [{ elementShortId: shortIdOf(element), direction }] })
    const [ofSystem, own] = partition(
      listElements$.getValue(),
      ({ elementcategory }) => elementcategoriesById[elementcategory].isStatic === true,
    )
    return [
      {
        title: text('KANBAN_VIEW.VIEW_SETTINGS.BY_HAND'),
        icon: 'hand-move',
        isSelected: !settings$.getValue().orderBy,
        onPress: () => view.extendSettings({ orderBy: null }),
      },
      present && {
        title: text(turned === 'ASC' ? 'KANBAN_VIEW.VIEW_SETTINGS.ASCENDING' : 'KANBAN_VIEW.VIEW_SETTINGS.DESCENDING'),
        icon: turned === 'ASC' ? 'sort-ascending' : 'sort-descending',
        onPress: () => view.extendSettings({ orderBy: [{ elementShortId: shortIdOf(present), direction: turned }] }),
      },
      'line',
      ...own.map(toItem),
      'line',
      ...ofSystem.map(toItem),
    ]
  }
  const sumItems = (): MenuItems => {
    const { aggregateBy } = settings$.getValue()
    return [
      {
        title: text('KANBAN_VIEW.VIEW_SETTINGS.NONE'),
        isSelected: aggregateBy === null,
        onPress: () => view.extendSettings({ aggregateBy: null }),
      },
      ...aggregationItems(settings$.getValue(), listElements$.getValue(), aggregateBy =>
        view.extendSettings({ aggregateBy }),
      ),
      newField([elementcategoriesByName.Number, elementcategoriesByName.Formula], element => ({
        aggregateBy: shortIdOf(element),
      })),
    ]
  }
  const row = (title: string, items: () => MenuItems, value: string) => (
    <MenuToggle items={items} heading={title}>
      <ListRow tag="button" opens="dropdown" title={title} right={value} />
    </MenuToggle>
  )
  return () => {
    const { sortByX, sortByY, aggregateBy } = settings$.getValue()
    const none = text('KANBAN_VIEW.VIEW_SETTINGS.NONE')
    const sumOf =
      aggregateBy === null ? none : (find(aggregateBy)?.name ?? text('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'))
    return (
      <>
        <ListSection>
          {row(text('KANBAN_VIEW.VIEW_SETTINGS.COLUMNS'), axisItems('x'), find(sortByX)?.name ?? '')}
          {row(text('KANBAN_VIEW.VIEW_SETTINGS.SECTIONS'), axisItems('y'), find(sortByY)?.name ?? none)}
          {row(
            text('KANBAN_VIEW.VIEW_SETTINGS.SORT_BY_ELEMENT'),
            sortItems,
            sorting().element?.name ?? text('KANBAN_VIEW.VIEW_SETTINGS.BY_HAND'),
          )}
          {row(text('KANBAN_VIEW.VIEW_SETTINGS.CHOOSE_AGGREGATION'), sumItems, sumOf)}
        </ListSection>
        <CardSettings view={view} list={peek(props.list$)} usual={boardLook} />
      </>
    )
  }
})
