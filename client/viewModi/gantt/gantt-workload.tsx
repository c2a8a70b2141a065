/** Who works how much on what the timeline shows. */
import { sortBy, uniqBy } from 'es-toolkit'
import { readValue } from '#client/controls'
import { component, ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import { faceOf, retryWhenConnected } from '#client/ui'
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
  const people$ = ObservableValue<readonly UserWithAccess[]>([])
  const users = store.listUsers({ listId })
  let failure: TavrikError | undefined
  async function load(): Promise<void> {
    const all = users.load({ includeParentAccesses: true })
    failure = await all.then(
      () => undefined,
      error => TavrikError.from(error),
    )
    // Without them the work that nobody has is still there.
    const found = await (failure ? users.load().catch(() => undefined) : all)
    if (found && !scope.isEnded) people$.setValue(sortBy(found, [byRole]))
  }
  retryWhenConnected(scope, () => (failure ? [failure] : []), load)
  void load()
  scope.own(users.subscribe(() => void load()))

  // ---- Tasks, with those that somebody is moving where they would land
  const days$ = scope.ComputedObservableValue(() => drag$.getValue()?.days ?? 0)
  const entries$ = scope.ComputedObservableValue(
    [gantt.shownEntries$, days$],
    (entries, days): readonly ListEntry[] => {
      const drag = peek(drag$)
      return drag && days ? entries.map(entry => gantt.entryAfter(entry, drag)) : entries
    },
  )
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const fields$ = scope.ComputedObservableValue(
    [dateElement$, assignmentsElement$, workloadElement$, taskData$, axis.timezone$],
    (date, persons, workload, taskData, timezone) => ({ date, persons, workload, taskData, timezone }),
    { distinctUntilChanged: true },
  )
  const readTask$ = scope.ComputedObservableValue(
    [fields$],
    ({ persons, ...fields }) =>
      (entry: ListEntry) =>
        persons && readWorkloadTask(entry, { persons, ...fields }),
  )
  /** Guests learn only who shares the list itself. The tasks name all others who have work in it. */
  const busy$ = scope.ComputedObservableValue(
    [gantt.shownEntries$, assignmentsElement$],
    (entries, persons): readonly PublicUser[] =>
      uniqBy(
        entries.flatMap(entry => (persons && (readValue(entry, persons, 'persons_sort') as PublicUser[] | null)) ?? []),
        ({ id }) => id,
      ),
    { distinctUntilChanged: true },
  )
  const rows$ = scope.ComputedObservableValue([people$, busy$], (people, busy) => [
    ...uniqBy([...people, ...busy], ({ id }) => id).map(user => ({ ...faceOf(user), id: user.id })),
    unassignedPerson(),
  ])
  const rules$ = scope.ComputedObservableValue(
    [settings$],
    ({ excludeSaturdays, excludeSundays, maxWorkloadPerDayAndUser }) => ({
      excludeSaturdays,
      excludeSundays,
      maxWorkloadPerDayAndUser,
    }),
    { distinctUntilChanged: true },
  )
  const statistics$ = followWorkload(scope, { entries$, readTask$, daysOff$: rules$ })

  return () => (
    <section class="tavrik-gantt-view__workload" style={{ height: `${height}px` }} aria-label={text('WORKLOAD.TITLE')}>
      <Workload
        axis={axis}
        people$={rows$}
        statistics$={statistics$}
        rules$={rules$}
        look="lines"
        title={text('WORKLOAD.TITLE')}
        nameValues={getTranslateValues({ list: list$.getValue() })}
      />
    </section>
  )
})
