/** The next dates of what repeats by the calendar. They lie in the row of the latest entry of their series. */
import { groupBy, maxBy } from 'es-toolkit'
import type { Observable, Scope } from '#client/core'
import { openUnderNotice } from '#client/ui'
import { followPlanned, type PlannedQuestion } from '#client/viewModi/framework'
import type { TimeAxis } from '#client/viewModi/workload'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'

interface Timeline {
  listId: number
  axis: TimeAxis
  dateElement$: Observable<ListElement>
  entries$: Observable<readonly ListEntry[]>
}

const ruleOf = ({ occurrence }: ListEntry) => occurrence?.ruleId ?? 0
const sequenceOf = ({ occurrence }: ListEntry) => occurrence?.sequence ?? 0

/** By the `uuid` of the entry in whose row they lie. */
export function followPlannedDates(scope: Scope, { listId, axis, dateElement$, entries$ }: Timeline) {
  const series$ = scope.ComputedObservableValue(() => groupBy(entries$.getValue().filter(ruleOf), ruleOf))
  const question$ = scope.DistinctObservableValue((): PlannedQuestion | null => {
    if (!Object.keys(series$.getValue()).length) return null
    return {
      sources: [{ listId, dateElementId: dateElement$.getValue().id }],
      days: axis.daysAround$.getValue(),
      timezone: axis.timezone$.getValue(),
    }
  })
  const planned$ = followPlanned(scope, question$)
  return scope.ComputedObservableValue((): ReadonlyMap<string, readonly ListEntry[]> => {
    const planned = groupBy([...openUnderNotice(planned$.getValue())], ruleOf)
    return new Map(
      Object.values(series$.getValue()).flatMap(made => {
        const latest = maxBy(made, sequenceOf)
        const known = new Set(made.map(sequenceOf))
        const coming = latest && planned[ruleOf(latest)]?.filter(entry => !known.has(sequenceOf(entry)))
        return latest && coming?.length ? [[latest.uuid, coming] as const] : []
      }),
    )
  })
}
