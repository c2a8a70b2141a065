/**
 * A chart over many lists and one of a single list differ in what they can be divided by, and in the names of their
 * settings. All else is the same.
 */
import { fieldViewOf } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { findPeopleById, type IconName, iconOf, load, openUnderNotice } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { byId } from '#shared/people/groups'
import type { Dashboard } from '../framework/widgets'
import { axesOfList, axesOfManyLists, type ChartAxis, namesFor } from './axes'
import { type ChartTypeKey, chartTypeOf } from './chart-types'

export interface ChartMeasure {
  key: string
  name: string
  icon?: IconName
  /** The number field that is summed; without the function entries are counted. */
  find?(elements: readonly ListElement[]): ListElement | undefined
  /** Says how the sums are written, where there is one for all of them. */
  field?: ListElement
}

export interface ChartKind {
  axes$: Observable<readonly ChartAxis[] | null>
  measures$: Observable<readonly ChartMeasure[]>
  /** Under which names the settings are stored. */
  names: Readonly<Record<'first' | 'second' | 'measure' | 'filter', string>>
  normalizeKey(key: string): string
}

export interface ChartSettings {
  type: ChartTypeKey
  first: ChartAxis | undefined
  /** Only bars can be divided again. */
  second: ChartAxis | undefined
  measure: ChartMeasure
  /** The chosen one is gone or hidden from the reader: entries are counted instead. */
  lacksMeasure: boolean
  filter: FilterTree | null
  hasLegend: boolean
}

const count = (): ChartMeasure => ({
  key: 'count',
  name: text('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'),
  icon: iconOf('ti ti-number'),
})

const maxUsers = 500
/** The reader is always known. Without an answer charts go on, and don't name the others. */
function followUsers(scope: Scope, dashboard: Dashboard): (id: number) => User | undefined {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const [list] = dashboard.scope === 'listView' ? peek(dashboard.lists$) : []
  const [users, members] = [store.users(), list?.id === undefined ? undefined : store.listUsers({ listId: list.id })]
  const others$ = ObservableValue<readonly User[] | null>(null)
  function loadOthers(): void {
    const { state$, reload } = load(
      scope,
      (): Promise<readonly User[]> =>
        members?.load({ includeParentAccesses: true }) ?? users.loadSuggestionsForAssignmentsView({ limit: maxUsers }),
    )
    scope.own(members ? members.subscribe(reload) : users.onReloadNeeded(reload))
    scope.own(
      state$.stream(state => {
        if (state.at === 'loaded') others$.setValue(state.value)
        else if (state.at === 'failed') others$.setValue(peek(others$) ?? [])
      }),
    )
  }
  const known$ = scope.ComputedObservableValue(() => {
    const user = currentUser$.getValue()
    return byId([...(user ? [user as User] : []), ...(others$.getValue() ?? [])])
  })
  const isAnswered$ = scope.ComputedObservableValue(() => others$.getValue() !== null)
  const find = findPeopleById(scope, { known$, isAnswered$, listId: list?.id })
  let isAsked = false
  return id => {
    const user = find(id)
    // Most charts name nobody. The page is being drawn.
    if (!user && !isAsked) {
      isAsked = true
      queueMicrotask(() => scope.isEnded || loadOthers())
    }
    return user
  }
}

export function openChartKind(scope: Scope, dashboard: Dashboard): ChartKind {
  const names = namesFor(scope, followUsers(scope, dashboard))
  if (dashboard.scope === 'listView') {
    const elements$ = scope.ComputedObservableValue(() => {
      const [list] = dashboard.lists$.getValue()
      return openUnderNotice(dashboard.fields$.getValue())?.[list?.id ?? -1]
    })
    return {
      axes$: scope.ComputedObservableValue(() => {
        const [[list], elements] = [dashboard.lists$.getValue(), elements$.getValue()]
        return list && elements ? axesOfList(names, list, elements) : null
      }),
      measures$: scope.ComputedObservableValue(() => [
        ...(elements$.getValue() ?? [])
          .filter(({ elementcategory }) => elementcategoriesById[elementcategory].name === 'Number')
          .map(
            (element): ChartMeasure => ({
              key: element.uuid,
              name: element.name,
              icon: iconOf(fieldViewOf(element).iconClassNames),
              find: elements => elements.find(({ uuid }) => uuid === element.uuid),
              field: element,
            }),
          ),
        count(),
      ]),
      names: {
        first: 'groupByLevel1ElementUuid',
        second: 'groupByLevel2ElementUuid',
        measure: 'aggregateByElementUuid',
        filter: 'filter',
      },
      normalizeKey: key => key,
    }
  }
  const virtual = scope.service('VirtualElementsService')
  return {
    axes$: scope.ComputedObservableValue(() => {
      const virtualElements = dashboard.virtualElements$.getValue()
      return virtualElements && axesOfManyLists(scope, names, virtualElements)
    }),
    measures$: scope.ComputedObservableValue(() => {
      const workload = dashboard.virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'workload')
      return [
        count(),
        ...(workload
          ? [
              {
                key: workload.key,
                name: workload.name,
                icon: iconOf(fieldViewOf(workload).iconClassNames),
                find: (listElements: readonly ListElement[]) =>
                  virtual.concretizeVirtualElement({ listElements, virtualElement: workload }),
              },
            ]
          : []),
      ]
    }),
    names: {
      first: 'groupByLevel1ElementKey',
      second: 'groupByLevel2ElementKey',
      measure: 'aggregateByKey',
      filter: 'virtualFilterTree',
    },
    normalizeKey: virtual.normalizeVirtualElementKey,
  }
}

/** A field that is gone leaves its place empty: the chart then asks for another. */
export function readChartSettings(
  kind: ChartKind,
  settings: Readonly<Record<string, unknown>> | null | undefined = {},
): ChartSettings {
  const read = (name: keyof ChartKind['names']) => settings?.[kind.names[name]]
  const axes = kind.axes$.getValue() ?? []
  const measures = kind.measures$.getValue()
  const find = <T extends { key: string }>(all: readonly T[], key: unknown) =>
    typeof key === 'string' ? all.find(each => each.key === kind.normalizeKey(key)) : undefined
  const type = chartTypeOf(settings?.chartTypeKey)
  const measure = find(measures, read('measure'))
  return {
    type,
    first: find(axes, read('first')),
    second: type === 'bar' ? find(axes, read('second')) : undefined,
    measure: measure ?? count(),
    lacksMeasure: kind.axes$.getValue() !== null && Boolean(read('measure')) && !measure,
    filter: (read('filter') ?? null) as FilterTree | null,
    hasLegend: settings?.showLegend !== false,
  }
}
