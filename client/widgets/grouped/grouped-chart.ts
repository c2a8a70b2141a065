/** What both charts of personal views share: their choices, and the groups that follow from them. */
import { range } from 'es-toolkit'
import { type Observable, peek, type Scope, text } from '#client/core'
import type { PersonalView, ViewTool } from '#client/personal-views'
import { type Gaps, type MenuItems, mapResult, openUnderNotice, type PartialResult } from '#client/ui'
import type { GroupKey, GroupSource } from '#contract/entry-groups'
import type { List } from '#contract/lists'
import { dayAt, getZone } from '#shared/dates/zones'
import type { ChartAxis } from '../chart/axes'
import { groupingsFor, listsWith } from '../chart/chart-data'
import { openChartKind } from '../chart/chart-kind'
import type { Dashboard } from '../framework/widgets'
import { openManyListsDashboard } from '../hosts/open-dashboard'
import { followGroups } from '../reading/follow-groups'
import { readLists, readWidgetFilter, showEntriesOf } from '../reading/widget-filter'
import { byDueDate } from './axes-of-time'
import { buildGroupTree, type GroupMeasure, type GroupTree } from './group-tree'

/**
 * Bounds the levels that are read from the settings, those offered as tools, and the requests
 * prepared in `depths`.
 */
const maxLevels = 4

/** Tasks of a list that lacks the field stand among those without a value: else the groups would not be all tasks. */
const forAllLists = (axis: ChartAxis): ChartAxis => ({
  ...axis,
  ask: (list, elements) => axis.ask(list, elements) ?? { all: null },
})

export interface GroupedChart {
  dashboard: Dashboard
  axes$: Observable<readonly ChartAxis[]>
  chosen$: Observable<readonly ChartAxis[]>
  measure$: Observable<GroupMeasure>
  tree$: Observable<GroupTree | null>
  error$: Observable<boolean>
  /** What could not be counted. */
  gaps$: Observable<Gaps | null>
  retry(): void
  /** Of one colour only, where that is named. */
  showGroup(path: readonly GroupKey[], color?: GroupKey): void
  tools(): ViewTool[]
}

/**
 * Settings lead to the chosen axes, these to one pair of requests for each depth, and their
 * answers to the tree. The menus change nothing directly: they save settings, from which all of
 * this follows anew.
 */
export function openGroupedChart(scope: Scope, frame: PersonalView, hasColors: boolean): GroupedChart {
  const { settings$, saveSettings, filter, lists$ } = frame
  const selection = scope.service('SelectedOrganizationService')
  const virtual = scope.service('VirtualElementsService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const dashboard = openManyListsDashboard(scope, {
    lists$,
    organizationId$: scope.ComputedObservableValue(() =>
      selection.isAllOrganizationsEnabled() ? null : selection.selectedOrganizationId$.getValue(),
    ),
    canEdit$: scope.ComputedObservableValue(() => true),
  })
  const kind = openChartKind(scope, dashboard)
  // Days are counted in the time zone of the user. They are added as day numbers before going back
  // to a moment, so a day of 23 or 25 hours at a clock change doesn't shift the result.
  const startOf = (days: number) => {
    const zone = getZone(currentUser$.getValue()?.timezone)
    return zone.startOf(dayAt(zone.wallClock(Date.now())) + days)
  }
  // The due date joins the axes once the dashboard has an element with that role. Every axis goes
  // through `forAllLists`, so that no list drops out for lack of a field.
  const axes$ = scope.ComputedObservableValue(() => {
    const dueDate = dashboard.virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'dueDate')
    return [
      ...(kind.axes$.getValue() ?? []).filter(({ key }) => key !== 'taskStatus'),
      ...(dueDate ? [byDueDate(dueDate, virtual, startOf)] : []),
    ].map(forAllLists)
  })
  // Settings can hold anything, so a key that isn't a string finds nothing. The key is normalized
  // before it is compared with those of the axes.
  const find = (key: unknown) =>
    typeof key === 'string'
      ? axes$.getValue().find(axis => axis.key === virtual.normalizeVirtualElementKey(key))
      : undefined
  // Without a stored array, tasks are grouped by list, while an empty array stays empty. Unknown
  // keys are dropped before the cut: of five keys with one unknown, the other four remain.
  const chosen$ = scope.ComputedObservableValue(() => {
    const { groupByElementKeys } = settings$.getValue()
    const keys = Array.isArray(groupByElementKeys) ? groupByElementKeys : ['listId']
    return keys.flatMap(key => find(key) ?? []).slice(0, maxLevels)
  })
  const colorAxis$ = scope.ComputedObservableValue(() =>
    hasColors ? find(settings$.getValue().colorByElementKey ?? 'role:stage') : undefined,
  )
  // Any stored key other than `count` means hours.
  const measure$ = scope.ComputedObservableValue(
    (): GroupMeasure => ((settings$.getValue().aggregateByElementKey ?? 'count') === 'count' ? 'count' : 'hours'),
  )

  // Makes one source per list for the axes that `getAxes` gives. No axes at all (undefined) means
  // no sources, while an empty array asks for the total without groups. The result is null until
  // both lists and axes are there.
  const sourcesFor = (getAxes: () => readonly ChartAxis[] | undefined) =>
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const lists = readLists(dashboard, lists$.getValue())
      const axes = getAxes()
      if (!lists || !kind.axes$.getValue()) return null
      const filterFor = readWidgetFilter(scope, dashboard, filter.debouncedVirtualFilterTree$.getValue())
      // The measure with a `find` is the one that reads a field; counting has none.
      const workload = kind.measures$.getValue().find(({ find }) => find)
      return mapResult(lists, lists =>
        lists.flatMap(({ list, listId, elements }) => {
          // An empty array is truthy, so it passes `axes &&` and yields an empty `groupBy`;
          // undefined falls through and the list is skipped.
          const groupings = axes?.length ? groupingsFor(axes, list, elements) : axes && { groupBy: [] }
          if (!groupings) return []
          // People who share a task share its hours, too.
          const groupBy = (groupings.groupBy ?? []).map(each =>
            each.by === 'field' ? { ...each, isShared: true } : each,
          )
          // A list without a field for the workload still gives its count, with null in place of
          // the field to sum.
          return { listId, filter: filterFor(list, elements), groupBy, sumOf: workload?.find?.(elements)?.id ?? null }
        }),
      )
    })
  // Five depths, 0 to 4, are set up once, and the choices merely decide which of them ask for
  // something. With two axes chosen, depth 0 asks for the total, 1 and 2 for the groups, while 3
  // and 4 have no sources.
  const depths = range(maxLevels + 1).map(depth => {
    const at = () => (depth <= chosen$.getValue().length ? chosen$.getValue().slice(0, depth) : undefined)
    // The colour is added as the last axis, which is where `buildGroupTree` looks for it.
    const withColor = () => {
      const axes = at()
      const color = colorAxis$.getValue()
      return axes && color && [...axes, color]
    }
    return { own: followGroups(scope, sourcesFor(at)), colored: followGroups(scope, sourcesFor(withColor)) }
  })

  // Kept outside of the computed value, so that it outlasts each new computation.
  let shown: GroupTree | null = null
  /** What is shown stays until all that it takes to draw the next one is there. */
  const tree$ = scope.ComputedObservableValue((): GroupTree | null => {
    const fields = openUnderNotice(dashboard.fields$.getValue())
    // Waits for the depths in use alone: one more than the chosen axes, because of the total.
    const answers = depths.slice(0, chosen$.getValue().length + 1).map(({ own, colored }) => {
      const first = own.answer$.getValue()
      const second = colored.answer$.getValue()
      return first && second && { own: first.groups, colored: second.groups }
    })
    if (!fields || answers.includes(undefined)) return shown
    const question = { lists: lists$.getValue(), fields, axes: chosen$.getValue(), colorAxis: colorAxis$.getValue() }
    // An answer's position is its depth, so none may be left out. The check above has made sure of
    // that; the filter here just narrows the type.
    shown = buildGroupTree(
      { ...question, measure: measure$.getValue() },
      answers.filter(answer => answer !== undefined),
    )
    return shown
  })

  // `color` left out means all colours, while null means the entries without a value for the
  // colour, so the two must not be mixed up.
  function showGroup(path: readonly GroupKey[], color?: GroupKey): void {
    const fields = openUnderNotice(peek(dashboard.fields$))
    const colorAxis = color === undefined ? undefined : peek(colorAxis$)
    const axes = [...peek(chosen$).slice(0, path.length), ...(colorAxis ? [colorAxis] : [])]
    // Has to run parallel to `axes`, as both the terms and the lists below pair them by position.
    const values = colorAxis ? [...path, color ?? null] : path
    const terms = axes.flatMap((axis, level) => axis.terms(values[level] ?? null))
    const lists: readonly List[] = fields ? listsWith(axes, values, peek(lists$), fields) : []
    // Without terms the part is null and not an empty AND.
    const part = terms.length ? { AND: { TERMS: terms } } : null
    showEntriesOf(dashboard, peek(filter.virtualFilterTree$), part, lists)
  }

  const levelItems = (level: number) => (): MenuItems => {
    const keys = chosen$.getValue().map(({ key }) => key)
    return [
      ...axes$.getValue().map(({ key, name, icon }) => ({
        title: name,
        icon,
        isSelected: keys[level] === key,
        isDisabled: keys.includes(key) && keys[level] !== key,
        // Replaces the key at this level, or appends it where the level is the next free one: with
        // keys a and b, choosing c at level 1 gives a, c, and at level 2 gives a, b, c.
        onPress: () => saveSettings({ groupByElementKeys: [...keys.slice(0, level), key, ...keys.slice(level + 1)] }),
      })),
      'line',
      level > 0 &&
        level < keys.length && {
          title: text('WIDGETS.GROUPED.REMOVE_LEVEL'),
          // Levels below the removed one move up. The first level has no such item, so one
          // grouping stays.
          onPress: () => saveSettings({ groupByElementKeys: keys.filter((_, place) => place !== level) }),
        },
    ]
  }
  const chooseMeasure = (aggregateByElementKey: string) => () => saveSettings({ aggregateByElementKey })
  return {
    dashboard,
    axes$,
    chosen$,
    measure$,
    tree$,
    showGroup,
    error$: scope.ComputedObservableValue(() => depths.some(({ own }) => own.state$.getValue().at === 'failed')),
    gaps$: scope.ComputedObservableValue(() => {
      // Depth 0 asks for the total whatever is chosen, so its state speaks for the lists as a
      // whole.
      const state = depths[0]?.own.state$.getValue()
      return state?.at === 'loaded' ? state.value : null
    }),
    // Reloads every depth, also those that didn't fail.
    retry() {
      for (const { own, colored } of depths) {
        own.reload()
        colored.reload()
      }
    },
    tools() {
      const chosen = chosen$.getValue()
      // One more than is chosen, for adding a level: two chosen axes give three tools, four give
      // four and nothing to add.
      const levels = Math.min(chosen.length + 1, maxLevels)
      return [
        ...range(levels).map(level => ({
          key: `level ${level}`,
          ...(chosen[level]
            ? { text: chosen[level]?.name, name: text(level ? 'WIDGETS.CHART.THEN_BY' : 'WIDGETS.CHART.GROUP_BY') }
            : { icon: 'plus' as const, label: text('WIDGETS.GROUPED.ADD_LEVEL') }),
          isChoice: chosen[level] !== undefined,
          items: levelItems(level),
        })),
        ...(hasColors
          ? [
              {
                key: 'colors',
                icon: 'palette' as const,
                name: text('WIDGETS.GROUPED.COLOR'),
                text: colorAxis$.getValue()?.name ?? text('NO_SELECTION'),
                isChoice: true,
                items: (): MenuItems =>
                  axes$.getValue().map(({ key, name, icon }) => ({
                    title: name,
                    icon,
                    isSelected: key === colorAxis$.getValue()?.key,
                    onPress: () => saveSettings({ colorByElementKey: key }),
                  })),
              },
            ]
          : []),
        {
          key: 'measure',
          name: text('MEASURE'),
          text: text(measure$.getValue() === 'count' ? 'KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION' : 'WORKLOAD'),
          isChoice: true,
          items: () =>
            kind.measures$.getValue().map(({ key, name, icon, find }) => ({
              title: name,
              icon,
              isSelected: (find === undefined) === (measure$.getValue() === 'count'),
              onPress: chooseMeasure(key),
            })),
        },
      ]
    },
  }
}
