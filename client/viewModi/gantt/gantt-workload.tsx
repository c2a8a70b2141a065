/** Who works how much on what the timeline shows. */
import { sortBy, uniqBy } from 'es-toolkit'
import { readValue } from '#client/controls'
import { component, ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import { Button, faceOf, hasAnswer, load } from '#client/ui'
import { followWorkload, readWorkloadTask, unassignedPerson, Workload } from '#client/viewModi/workload'
import type { UserWithAccess } from '#contract/accesses'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import { getTranslateValues } from '#shared/apps/app-rules'
import { TavrikError } from '#shared/errors/errors'
import { findRole } from '#shared/people/roles'
import { getTaskData } from '#shared/tasks/tasks'
import type { GanttController } from './gantt-controller'

/** In pixels. */
const height = tavrikIsOnMobile ? 300 : 200

/** The strongest role first. */
const byRole = ({ access }: UserWithAccess): number => findRole(access.roleId)?.sortOrder ?? Number.POSITIVE_INFINITY

export const GanttWorkload = component<{ gantt: GanttController }>('tavrikGanttViewWorkload', ({ gantt$ }, scope) => {
  const gantt = peek(gantt$)
  const { axis, settings$, drag$, dateElement$, assignmentsElement$, workloadElement$, listId } = gantt
  const { list$, listElements$ } = gantt.context
  const store = scope.service('TavrikStore')

  // ---- People: everybody who could have something to do here
  const users = store.listUsers({ listId })
  const people = load(scope, () =>
    users.load({ includeParentAccesses: true }).catch(error => {
      if (!hasAnswer(TavrikError.from(error))) throw error
      return users.load()
    }),
  )
  scope.own(users.subscribe(people.reload))
  /** Without them the work that nobody has is still there. While they are asked for again, they stay. */
  const people$ = ObservableValue<readonly UserWithAccess[]>([])
  scope.own(people.state$.stream(state => state.at === 'loaded' && people$.setValue(sortBy(state.value, [byRole]))))

  // ---- Tasks, with those that are still to come, and those that somebody is moving where they would land
  const days$ = scope.ComputedObservableValue(() => drag$.getValue()?.days ?? 0)
  const entries$ = scope.ComputedObservableValue(
    [gantt.shownEntries$, gantt.planned$, days$],
    (entries, planned, days): readonly ListEntry[] => {
      const drag = peek(drag$)
      const moved = drag && days ? entries.map(entry => gantt.entryAfter(entry, drag)) : entries
      return planned.size ? [...moved, ...entries.flatMap(({ uuid }) => planned.get(uuid) ?? [])] : moved
    },
  )
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const fields$ = scope.DistinctObservableValue(
    [dateElement$, assignmentsElement$, workloadElement$, taskData$, axis.timezone$],
    (date, persons, workload, taskData, timezone) => ({ date, persons, workload, taskData, timezone }),
  )
  const readTask$ = scope.ComputedObservableValue(
    [fields$],
    ({ persons, ...fields }) =>
      (entry: ListEntry) =>
        persons && readWorkloadTask(entry, { persons, ...fields }),
  )
  /** Guests learn only who shares the list itself. The tasks name all others who have work in it. */
  const busy$ = scope.DistinctObservableValue(
    [gantt.shownEntries$, assignmentsElement$],
    (entries, persons): readonly PublicUser[] =>
      uniqBy(
        entries.flatMap(entry => (persons && (readValue(entry, persons, 'persons_sort') as PublicUser[] | null)) ?? []),
        ({ id }) => id,
      ),
  )
  const rows$ = scope.ComputedObservableValue([people$, busy$], (people, busy) => [
    ...uniqBy([...people, ...busy], ({ id }) => id).map(user => ({ ...faceOf(user), id: user.id })),
    unassignedPerson(),
  ])
  const rules$ = scope.DistinctObservableValue(
    [settings$],
    ({ excludeSaturdays, excludeSundays, maxWorkloadPerDayAndUser }) => ({
      excludeSaturdays,
      excludeSundays,
      maxWorkloadPerDayAndUser,
    }),
  )
  const statistics$ = followWorkload(scope, { entries$, readTask$, daysOff$: rules$ })

  /** Not everybody may know them: the tasks name all who have work. */
  const isPartial$ = scope.ComputedObservableValue(() => {
    const state = people.state$.getValue()
    return state.at === 'failed' && !hasAnswer(state.error)
  })
  const renderTitle = () => (
    <>
      {text('WORKLOAD.TITLE')}
      {isPartial$.getValue() && (
        <span class="ui-push" title={text('COLUMN.FAILED')}>
          <Button kind="quiet" size="s" icon="refresh-alert" onPress={people.reload}>
            {text('UI.LOADED.TRY_AGAIN')}
          </Button>
        </span>
      )}
    </>
  )

  return () => (
    <section
      class="tavrik-gantt-view__workload"
      style={{ height: `${height}px` }}
      aria-label={text('WORKLOAD.TITLE')}
      // Until then some may be missing, and the others stand in the order of their tasks.
      aria-busy={people.state$.getValue().at === 'loading'}
    >
      <Workload
        axis={axis}
        people$={rows$}
        statistics$={statistics$}
        rules$={rules$}
        look="lines"
        title={renderTitle()}
        nameValues={getTranslateValues({ list: list$.getValue() })}
      />
    </section>
  )
})
