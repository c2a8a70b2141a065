/** Who has how much to do on which days, over many lists. */
import { formatDay } from '#client/controls'
import './workload-view.css'
import { isEqual, uniq } from 'es-toolkit'

import {
  component,
  getLanguage,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { type Dialog, faceOf, followCollaborators, Loaded } from '#client/ui'
import {
  followWorkload,
  isTimeUnit,
  makeTimeAxis,
  nameOfUnit,
  readWorkloadTask,
  type TimeAxis,
  unassignedPerson,
  unitItems,
  Workload,
  type WorkloadCell,
  type WorkloadRules,
} from '#client/viewModi/workload'
import type { ListEntry } from '#contract/entries'
import type { UserFilter } from '#contract/people'
import type { User } from '#contract/users'
import { isSourceFilterEmpty, type SourceFilter } from '#shared/filters/source-filter'
import { getTaskData } from '#shared/tasks/tasks'
import { openGroupedEntries } from '../entries/grouped-entries'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame, type ViewTool } from '../frame/view-frame'
import { defaultUserFilter } from './user-filter.dialog'

/** In pixels. */
const widths = tavrikIsOnMobilePhone ? { people: 168, undated: 56 } : { people: 248, undated: 80 }

export const UserWorkloadView = component<PersonalViewProps>('tavrikUserResourcePlanningView', (props, scope) => {
  const frame = openPersonalView(scope, peek(props.initialView$))
  const { settings$, saveSettings, findElement, lists$ } = frame
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { formatDecimalNumber } = scope.service('FormatService')

  // ---- Settings
  const storedUnit = peek(settings$).unit
  const axis = makeTimeAxis(scope, { unit: isTimeUnit(storedUnit) ? storedUnit : 'day' })
  axis.fixedWidth$.setValue(widths.people)
  // Its columns have their places once the page has measured itself.
  const showToday = () => axis.showToday({ allowAnimation: false })
  scope.own(ObservableValue.when(axis.viewportWidth$, () => scope.after(0, showToday)))
  const rules$ = scope.DistinctObservableValue((): WorkloadRules => {
    const { excludeSaturdays, excludeSundays, maxWorkloadPerDayAndUser: hours } = settings$.getValue()
    return {
      excludeSaturdays: excludeSaturdays !== false,
      excludeSundays: excludeSundays !== false,
      maxWorkloadPerDayAndUser: typeof hours === 'number' ? hours : 8,
    }
  })
  const userFilter$ = scope.DistinctObservableValue(
    () => (settings$.getValue().userFilter as UserFilter | undefined) ?? defaultUserFilter,
  )

  // ---- Tasks
  const entries = openGroupedEntries(scope, {
    lists$,
    isReady$: frame.isReady$,
    getFilterTree: ({ listElements }) =>
      findElement('assignments', listElements) && findElement('dueDate', listElements)
        ? frame.buildFilterTree([], listElements)
        : null,
    planned: {
      getDays: () => axis.daysAround$.getValue(),
      findDateElement: ({ listElements }) => findElement('dueDate', listElements),
    },
  })
  // Whatever is missing would be missing from the hours.
  entries.keepWhole()
  const readTask$ = scope.ComputedObservableValue(() => {
    const listsById = entries.listsById$.getValue()
    const fields = entries.listElementsByListId$.getValue() ?? {}
    const timezone = axis.timezone$.getValue()
    const known = new Map(
      Object.entries(fields).flatMap(([listId, listElements]) => {
        const date = findElement('dueDate', listElements)
        const persons = findElement('assignments', listElements)
        const list = listsById[Number(listId)]
        if (!date || !persons || !list) return []
        const workload = findElement('workload', listElements)
        return [
          [Number(listId), { date, persons, workload, taskData: getTaskData({ list, listElements }), timezone }],
        ] as const
      }),
    )
    return (entry: ListEntry) => {
      const given = known.get(entry.listId)
      return given ? readWorkloadTask(entry, given) : null
    }
  })
  const tasks$ = scope.ComputedObservableValue([entries.groups$], groups => groups.flatMap(({ entries }) => entries))
  const statistics$ = followWorkload(scope, { entries$: tasks$, readTask$, daysOff$: rules$ })

  // ---- People: who can reach the lists, and whoever has work in them
  // A device that has opened no list yet knows nobody: it asks, and then looks again.
  const collaborators$ = followCollaborators(scope)
  const question$ = scope.DistinctObservableValue(() => ({
    userFilter: userFilter$.getValue(),
    sourceFilter: settings$.getValue().sourceFilter as SourceFilter,
    collaborators: collaborators$.getValue(),
  }))
  const found$ = scope.AsyncComputedObservableValue(
    [question$],
    async ({ userFilter, sourceFilter }): Promise<{ available: readonly User[]; known: readonly User[] }> => {
      const { filter } = store.users()
      const asked = filter({ userFilter })
      const [known, available] = await Promise.all([
        asked,
        isSourceFilterEmpty(sourceFilter) ? asked : filter({ userFilter, sourceFilter }),
      ])
      return { known, available }
    },
    { available: [], known: [] },
  )
  const busyIds$ = scope.DistinctObservableValue(() => {
    const readTask = readTask$.getValue()
    return uniq(tasks$.getValue().flatMap(entry => readTask(entry)?.userIds ?? []))
  })
  const people$ = scope.ComputedObservableValue(() => {
    const [{ available, known }, busyIds] = [found$.getValue(), new Set(busyIds$.getValue())]
    const shown = new Set(available)
    const people = known.filter(user => shown.has(user) || busyIds.has(user.id))
    return [
      ...people
        .map(user => ({ ...faceOf(user), id: user.id }))
        .toSorted((one, other) => one.name.localeCompare(other.name, getLanguage())),
      unassignedPerson(),
    ]
  })

  // ---- The entries behind a cell
  const selectedCell$ = ObservableValue<WorkloadCell | null>(null)
  // The panel with its tasks takes a part of the room, and would leave the chosen day behind the edge.
  scope.own(
    axis.viewportWidth$.onChange(width => {
      const days = peek(selectedCell$)?.days
      const end = days && axis.getX(days.lastDay + 1) - peek(axis.scrollLeft$)
      if (days && end && end > width) axis.showDate(days.firstDay)
    }),
  )
  let panel: Dialog | undefined
  scope.own(() => void panel?.cancel())
  function showEntries(cell: WorkloadCell): void {
    if (isEqual(cell, peek(selectedCell$))) return void panel?.cancel()
    selectedCell$.setValue(cell)
    if (panel) return
    panel = dialogs.createDialog('WorkloadEntriesDialog', { frame, axis, people$, cell$: selectedCell$ })
    const forget = () => {
      panel = undefined
      selectedCell$.setValue(null)
    }
    panel.open().then(forget, forget)
  }

  // ---- Tools
  function describePeople(): string {
    const { mode, userIds = [], groupIds = [] } = userFilter$.getValue()
    if (mode === 'denyList' && !userIds.length && !groupIds.length) return text('USER_CALENDAR_VIEW.EVERYBODY')
    return text('PLANNING.PEOPLE', { count: people$.getValue().length - 1 })
  }
  const tools = (): readonly ViewTool[] => [
    { key: 'today', text: text('DATE_AND_TIME.TODAY'), onPress: () => axis.showToday() },
    {
      key: 'unit',
      text: nameOfUnit(axis.unit$.getValue()),
      isChoice: true,
      items: () => unitItems(axis, saveSettings),
    },
    {
      key: 'people',
      sign: 'users',
      text: describePeople(),
      isChoice: true,
      opens: () => dialogs.createDialog('UserFilterDialog', { userFilter: peek(userFilter$) }, { mode: 'dropdown' }),
      onResult: (userFilter: UserFilter) => isEqual(userFilter, peek(userFilter$)) || saveSettings({ userFilter }),
    },
  ]
  const lastTools = (): readonly ViewTool[] => [
    {
      key: 'settings',
      icon: 'adjustments-horizontal',
      label: text('PLANNING.SETTINGS'),
      opens: () =>
        dialogs.createDialog(
          'WorkloadSettingsDialog',
          { rules: peek(rules$), save: saveSettings as never },
          { mode: 'dropdown' },
        ),
    },
    {
      key: 'export',
      icon: 'download',
      label: text('PLANNING.EXPORT'),
      opens: () =>
        dialogs.createDialog(
          'UserResourcePlanningCSVExport',
          { axis, people: peek(people$), statistics: peek(statistics$), rules: peek(rules$) },
          { mode: 'dropdown' },
        ),
    },
  ]

  return () => (
    <ViewFrame
      {...{ frame, tools, lastTools }}
      tabs={
        !tavrikIsOnMobilePhone && (
          <span class="ui-meta">
            {text('PLANNING.HOURS_A_DAY', {
              hours: formatDecimalNumber(rules$.getValue().maxWorkloadPerDayAndUser),
            })}
          </span>
        )
      }
    >
      <Loaded of={entries.loading}>
        {() => (
          <Workload
            {...{ axis, people$, statistics$, rules$, selectedCell$ }}
            look="bars"
            title={<MonthInSight axis={axis} />}
            undatedWidth={widths.undated}
            onPressCell={showEntries}
          />
        )}
      </Loaded>
    </ViewFrame>
  )
})

const MonthInSight = component<{ axis: TimeAxis }>('tavrikMonthInSight', ({ axis$ }, scope) => {
  const first$: Observable<number | undefined> = scope.ComputedObservableValue(
    () => axis$.getValue().columns$.getValue()[0]?.firstDay,
  )
  return () => {
    const first = first$.getValue()
    const month = tavrikIsOnMobilePhone ? 'short' : 'long'
    return <span class="ui-truncate">{first === undefined ? '' : formatDay(first, { month, year: 'numeric' })}</span>
  }
})
