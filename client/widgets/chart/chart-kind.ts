/**
 * A chart over many lists and one of a single list differ in what they can be divided by, and in the names of their
 * settings. All else is the same.
 */
import { keyBy } from 'es-toolkit'
import { fieldViewOf } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { type IconName, iconOf, load, openUnderNotice, retryWhenConnected } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { Dashboard } from '../framework/widgets'
import { axesOfList, axesOfManyLists, type ChartAxis, namesFor } from './axes'
import { type ChartTypeKey, chartTypeOf } from './chart-types'

export interface ChartMeasure {
  key: string
  name: string
  icon?: IconName
  /** The number field that is summed; without the function entries are counted. */
  find?(elements: readonly ListElement[]): ListElement | undefined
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
  filter: FilterTree | null
  hasLegend: boolean
}

const count = (): ChartMeasure => ({
  key: 'count',
  name: text('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'),
  icon: iconOf('ti ti-number'),
})

const maxUsers = 500
/** So many are asked for one by one. */
const maxStrangers = 50

/**
 * Finds the people of a chart. The reader is always known. Whoever sees only one list does not know all who have tasks in
 * it: they are asked for as they turn up. Without an answer charts go on, and don't name the others.
 */
function followUsers(scope: Scope, dashboard: Dashboard): (id: number) => User | undefined {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const [list] = dashboard.scope === 'listView' ? peek(dashboard.lists$) : []
  const [users, members] = [store.users(), list?.id === undefined ? undefined : store.listUsers({ listId: list.id })]
  const known = load(
    scope,
    (): Promise<readonly User[]> =>
      members?.load({ includeParentAccesses: true }) ?? users.loadSuggestionsForAssignmentsView({ limit: maxUsers }),
  )
  scope.own(members ? members.subscribe(known.reload) : users.onReloadNeeded(known.reload))
  const isAnswered$ = scope.ComputedObservableValue(() => known.state$.getValue().at !== 'loading')
  const strangers$ = ObservableValue<readonly User[]>([])
  const usersById$ = scope.ComputedObservableValue(() => {
    const user = currentUser$.getValue()
    const state = known.state$.getValue()
    const found = state.at === 'loaded' ? state.value : []
    return keyBy([...(user ? [user as User] : []), ...found, ...strangers$.getValue()], ({ id }) => id)
  })
  const asked = new Set<number>()
  const failures = new Map<number, TavrikError>()
  async function askFor(id: number): Promise<void> {
    failures.delete(id)
    // Guests are told of nobody but the people of the list.
    if (scope.isEnded || peek(usersById$)[id] || !peek(currentUser$)) return
    try {
      const user = await store.user({ id }).load()
      strangers$.setValue([...peek(strangers$), user])
    } catch (error) {
      failures.set(id, TavrikError.from(error))
    }
  }
  retryWhenConnected(
    scope,
    () => [...failures.values()],
    () => {
      for (const id of [...failures.keys()]) void askFor(id)
    },
  )
  return id => {
    const user = usersById$.getValue()[id]
    if (!user && !asked.has(id) && asked.size < maxStrangers) {
      asked.add(id)
      // The page is being drawn.
      queueMicrotask(() => scope.isEnded || scope.own(ObservableValue.when(isAnswered$, () => void askFor(id))))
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
  return {
    type,
    first: find(axes, read('first')),
    second: type === 'bar' ? find(axes, read('second')) : undefined,
    measure: find(measures, read('measure')) ?? count(),
    filter: (read('filter') ?? null) as FilterTree | null,
    hasLegend: settings?.showLegend !== false,
  }
}
