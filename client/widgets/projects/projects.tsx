import './projects.css'
import { sumBy } from 'es-toolkit'
import { followNow, getNearDate, toDialogDates, toFieldValue } from '#client/controls'
import { component, ignoreCancel, peek, stateLink, text, writeWithName } from '#client/core'
import {
  Button,
  Empty,
  Icon,
  Loaded,
  type MenuItems,
  MenuToggle,
  mapResult,
  openUnderNotice,
  type PartialResult,
  ResourceIcon,
} from '#client/ui'
import type { EntryGroup, GroupSource } from '#contract/entry-groups'
import type { List } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { toISODateString } from '#shared/dates/days'
import { isListTaskListOfChat } from '#shared/lists/resource-types'
import { getTaskData } from '#shared/tasks/tasks'
import type { WidgetProps } from '../framework/widgets'
import { followGroups } from '../reading/follow-groups'
import { readLists, showEntriesOf } from '../reading/widget-filter'
import {
  findFurtherColumns,
  getTranslatedColumns,
  type Project,
  type ProjectColumn,
  type ProjectFigures,
  readOrder,
  sortProjects,
} from './columns'
import { readProgress } from './progress'
import { daysOfPeriod, periodOf } from './timeline'

/** In hours, of a task that says nothing. */
const usualWorkload = 4

/** Every project with its progress and its period. */
export const ProjectsOverviewWidget = component<WidgetProps>('tavrikProjectsOverviewWidget', (props, scope) => {
  const { widget$, sourceLists$, width$ } = props
  const dashboard = peek(props.dashboard$)
  const virtual = scope.service('VirtualElementsService')
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const formats = scope.service('FormatService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const getTimezone = () => scope.service('AuthenticationService').getTimezone()
  const withRole = (role: string) =>
    dashboard.virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === role)
  const stage$ = scope.ComputedObservableValue(() => withRole('stage'))
  const measure$ = scope.ComputedObservableValue(() =>
    widget$.getValue().settings?.aggregateBy === 'count' ? ('count' as const) : ('hours' as const),
  )

  const counted = followGroups(
    scope,
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const lists = readLists(dashboard, sourceLists$.getValue())
      const stage = stage$.getValue()
      const workload = withRole('workload')
      if (!lists || !dashboard.virtualElements$.getValue()) return null
      return mapResult(lists, lists =>
        lists.map(({ listId, elements }) => {
          const find = (virtualElement: typeof stage) =>
            virtualElement && virtual.concretizeVirtualElement({ listElements: elements, virtualElement })?.id
          const elementId = find(stage)
          return {
            listId,
            groupBy: elementId === undefined ? [] : [{ by: 'field', elementId }],
            sumOf: find(workload) ?? null,
            usually: usualWorkload,
          }
        }),
      )
    }),
  )
  // Somebody can give a task two stages. It stands in both, and is still one task.
  const totals = followGroups(
    scope,
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const lists = readLists(dashboard, sourceLists$.getValue())
      if (!lists) return null
      return mapResult(lists, lists =>
        lists.map(({ list, listId, elements }) => {
          const stageElementId = getTaskData({ list, listElements: elements })?.listElement.id ?? null
          return { listId, groupBy: [{ by: 'taskStatus', stageElementId }] }
        }),
      )
    }),
  )
  const readTotals = (list: List): Pick<ProjectFigures, 'total' | 'done'> | undefined => {
    const state = totals.state$.getValue()
    const groups = state.at === 'loaded' ? openUnderNotice(state.value).groups[list.id] : undefined
    return (
      groups && {
        total: sumBy(groups, ({ count }) => count),
        done: groups.find(({ keys }) => keys[0] === 'completed')?.count ?? 0,
      }
    )
  }
  const { getWorkspaceName } = scope.service('SharedAppLogic')
  const projects$ = scope.ComputedObservableValue((): Project[] => {
    const state = counted.state$.getValue()
    const stage = stage$.getValue()
    const fields = openUnderNotice(dashboard.fields$.getValue())
    const groups = state.at === 'loaded' ? openUnderNotice(state.value).groups : {}
    const readStages = (list: List, found: readonly EntryGroup[]): ProjectFigures['perStage'] => {
      const perStage = new Map<string | null, { count: number; hours: number }>()
      const listElements = fields?.[list.id] ?? []
      const listElement = stage && virtual.concretizeVirtualElement({ listElements, virtualElement: stage })
      for (const { keys, count, sum } of found) {
        const id = keys[0]
        const key =
          typeof id === 'number' && stage && listElement
            ? (virtual.virtualizeConcreteCategoryIds({ categoryIds: [id], virtualElement: stage, listElement })[0] ??
              null)
            : null
        const known = perStage.get(key) ?? { count: 0, hours: 0 }
        perStage.set(key, { count: known.count + count, hours: known.hours + sum })
      }
      return perStage
    }
    const timezone = getTimezone()
    const projects = sourceLists$.getValue().flatMap(list => {
      const found = groups[list.id]
      const counts = readTotals(list)
      const workspace = allWorkspacesById$.getValue()[list.workspaceId]
      // Every chat has a list, and most of them stay empty.
      if (workspace && !counts?.total && isListTaskListOfChat({ list, workspace })) return []
      return {
        list,
        ...daysOfPeriod(list, timezone),
        // On the dashboard of a folder each row would repeat it.
        workspaceName:
          workspace && workspace.id !== dashboard.workspaceId$.getValue() ? getWorkspaceName(workspace) : '',
        figures: found && counts && { ...counts, perStage: readStages(list, found) },
      }
    })
    const { settings } = widget$.getValue()
    return sortProjects(projects, getTranslatedColumns(stage), readOrder(settings?.orderBy))
  })

  function showStage(list: List, key: string | null): void {
    const elementKey = peek(stage$)?.key
    if (elementKey === undefined) return
    const how =
      key === null
        ? { modus: filterTermModi.EMPTY }
        : { modus: filterTermModi.CONTAINS, filterCategories: [key] as readonly unknown[] as number[] }
    showEntriesOf(dashboard, null, { AND: { TERMS: [{ elementKey, negated: false, ...how }] } }, [list])
  }
  function describeTimeline({ start, end }: Project): string {
    if (start === null) return ''
    return [start, end].flatMap(date => (date === null ? [] : formats.dateLocale(date, false))).join(' - ')
  }
  const now$ = followNow(scope)
  /** Until when, which is what there is room for. */
  function drawLastDay({ start, end, figures }: Project) {
    const date = end ?? start
    const timezone = getTimezone()
    const today = toISODateString({ date: now$.getValue(), hasTime: false, timezone })
    const isLate = end !== null && today !== null && end < today && figures && figures.done < figures.total
    const settings = scope.service('AuthenticationService').userSettings$.getValue()
    return (
      <span class={isLate ? 'tavrik-project__late' : undefined}>
        {getNearDate({ date, hasTime: false }, { settings, timezone, now$ })}
      </span>
    )
  }
  async function openTimelineDialog(list: List, toggleElement: HTMLElement): Promise<void> {
    const given = toDialogDates({ ...periodOf(list), hasTime: false }, getTimezone())
    const offered = { showHasTime: false, showDuration: false, showReminder: false, showEndDate: true }
    const chosen = await dialogs
      .createDialog(
        'DateEditDialog',
        { title: text('TIMELINE'), ...given, ...offered },
        { mode: 'dropdown', toggleElement },
      )
      .open()
      .catch(ignoreCancel)
    if (!chosen) return
    const { date, endDate } = toFieldValue({ ...chosen, hasTime: false })
    const settings = { startDate: date ?? null, endDate: endDate ?? null }
    await store.dispatch(store.list({ id: list.id }).update({ settings }))
  }

  function drawBar({ list, figures }: Project) {
    const measure = measure$.getValue()
    const stages = stage$.getValue()?.elementData?.predefinedCategories ?? []
    const pieces = readProgress(stages, key => figures?.perStage.get(key)?.[measure])
    if (figures?.total === 0)
      return (
        <a class="ui-muted ui-small ui-truncate" {...stateLink(scope, urls.getResourceState({ list }))}>
          {text('WIDGETS.TASKS.EMPTY')}
        </a>
      )
    return (
      <span class="tavrik-project__bar" data-color={list.iconColor || 'grey'}>
        {pieces.map(({ key, size, strength }) => {
          const { count = 0, hours = 0 } = figures?.perStage.get(key) ?? {}
          const name = key === null ? text('NO_STAGE') : (stages.find(each => each.key === key)?.name ?? '')
          const label = text('WIDGETS.PROJECTS.SEGMENT', { name, count, hours: formats.formatDecimalNumber(hours) })
          return (
            <button
              key={String(key)}
              type="button"
              style={{ '--strength': `${strength}%`, flexGrow: size }}
              title={label}
              aria-label={label}
              onClick={() => showStage(list, key)}
            />
          )
        })}
      </span>
    )
  }

  const further$ = scope.ComputedObservableValue(() =>
    findFurtherColumns(
      getTranslatedColumns(stage$.getValue()),
      readOrder(widget$.getValue().settings?.orderBy).key,
      width$.getValue(),
    ),
  )
  function drawFurther(project: Project, column: ProjectColumn) {
    const value = column.getValue(project)
    const written = typeof value === 'number' ? formats.formatDecimalNumber(value) : value
    return (
      <span
        key={column.key}
        class="ui-truncate"
        dir="auto"
        title={written ? writeWithName(column.title, written) : undefined}
      >
        {written}
      </span>
    )
  }
  const itemsFor = (list: List): MenuItems => {
    const workspace = allWorkspacesById$.getValue()[list.workspaceId]
    return [
      {
        title: text('LIST_SETTINGS_DIALOG.TABS.SETTINGS'),
        icon: 'settings',
        hasMore: true,
        onPress: () => void dialogs.show('ListDialog', { listId: list.id }).catch(ignoreCancel),
      },
      workspace && {
        title: getWorkspaceName(workspace),
        icon: 'folder',
        hasMore: true,
        onPress: () => void dialogs.show('WorkspaceDialog', { workspace }).catch(ignoreCancel),
      },
    ]
  }

  return () => (
    <Loaded of={counted}>
      {() =>
        projects$.getValue().length === 0 ? (
          <Empty icon="briefcase" title={text('WIDGETS.PROJECTS.EMPTY')} />
        ) : (
          <div class="tavrik-projects ui-scroll">
            <ul>
              {further$.getValue().length > 0 && (
                <li class="tavrik-project tavrik-project--heads ui-muted ui-small" aria-hidden="true">
                  <span class="tavrik-project__further">
                    {further$.getValue().map(({ key, title }) => (
                      <span key={key} class="ui-truncate" dir="auto" title={title}>
                        {title}
                      </span>
                    ))}
                  </span>
                </li>
              )}
              {projects$.getValue().map(project => {
                const { list, workspaceName, figures } = project
                const timeline = describeTimeline(project)
                const mayEdit = hasPermissionsInResource({ listId: list.id, permissions: ['updateList'] })
                return (
                  <li key={list.uuid} class="tavrik-project">
                    <a class="tavrik-project__name" {...stateLink(scope, urls.getResourceState({ list }))}>
                      <ResourceIcon resource={list} resourceType="list" size="l" />
                      <span>
                        <strong class="ui-truncate" dir="auto">
                          {list.name}
                        </strong>
                        {workspaceName && (
                          <span class="ui-muted ui-small ui-truncate" dir="auto">
                            {workspaceName}
                          </span>
                        )}
                      </span>
                    </a>
                    <span class="tavrik-project__further">
                      {further$.getValue().map(column => drawFurther(project, column))}
                    </span>
                    {drawBar(project)}
                    <span class="tavrik-project__amount ui-muted">
                      {figures &&
                        figures.total > 0 &&
                        text('WIDGETS.PROJECTS.DONE', { done: figures.done, total: figures.total })}
                    </span>
                    <button
                      type="button"
                      class={`tavrik-project__dates ui-truncate ${timeline ? '' : 'tavrik-project__tool'}`}
                      disabled={!mayEdit}
                      aria-label={timeline || text('TIMELINE')}
                      title={timeline || text('TIMELINE')}
                      onClick={({ currentTarget }) => void openTimelineDialog(list, currentTarget)}
                    >
                      {timeline
                        ? drawLastDay(project)
                        : mayEdit && (
                            <span class="ui-muted">
                              <Icon name="calendar-plus" />
                            </span>
                          )}
                    </button>
                    <span class="tavrik-project__tool">
                      <MenuToggle items={() => itemsFor(list)} heading={list.name}>
                        <Button kind="quiet" size="s" icon="dots" label={text('NAVIGATION.MORE')} />
                      </MenuToggle>
                    </span>
                  </li>
                )
              })}
            </ul>
          </div>
        )
      }
    </Loaded>
  )
})
