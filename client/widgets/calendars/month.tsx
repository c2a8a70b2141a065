import './calendars.css'
import { range } from 'es-toolkit'
import { followDays, formatDay } from '#client/controls'
import { component, joinNames, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, MissingLists, mapResult, openUnderNotice, type PartialResult } from '#client/ui'
import { getCalendarWeekText, plainDate, startOfMonth, startOfNextMonth, stayOnToday } from '#client/viewModi/calendar'
import type { FilterTree } from '#contract/entries'
import type { GroupSource } from '#contract/entry-groups'
import { type TaskStatusId, taskStatus } from '#shared/constants/data-model/fields'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { dayAt, startOfWeek, writeDay } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { getTaskData } from '#shared/tasks/tasks'
import type { WidgetProps } from '../framework/widgets'
import { followGroups } from '../reading/follow-groups'
import { readLists, readWidgetFilter, settingOf } from '../reading/widget-filter'
import { readDateField } from './date-field'

/** The most urgent first: it gives a day its colour. */
const byUrgency: readonly TaskStatusId[] = ['overdue', 'dueToday', 'completed', 'upcoming']

/** Dates without deadlines, such as birthdays, are neither late nor due. */
function markOf(status: TaskStatusId | undefined) {
  if (!status) return { title: text('WIDGETS.DATES'), color: 'var(--tav-text-muted)' }
  const { translateId, colorLightTheme } = taskStatus[status]
  return { title: text(translateId), color: colorLightTheme }
}

/** A month on which each day with entries has a mark in the colour of the most urgent one. */
export const MonthOverviewWidget = component<WidgetProps>('tavrikMonthOverviewWidget', (props, scope) => {
  const { widget$, sourceLists$ } = props
  const dashboard = peek(props.dashboard$)
  const dialogs = scope.service('TavrikUiDialogService')
  const { userSettings$ } = scope.service('AuthenticationService')
  const { zone$, today$ } = followDays(scope)
  /** A day of the month on show. */
  const shown$ = ObservableValue(peek(today$))
  stayOnToday(scope, today$, shown$)
  const days$ = scope.ComputedObservableValue(() => {
    const start = getStartOfTheWeek(userSettings$.getValue().startOfTheWeek)
    const first = startOfMonth(shown$.getValue())
    const next = startOfNextMonth(shown$.getValue())
    const all = range(startOfWeek(first, start), startOfWeek(next - 1, start) + 7)
    return { first, next, all, weeks: getCalendarWeekText(first, 'month', start) }
  })
  const filter$ = scope.DistinctObservableValue(
    () => settingOf<FilterTree>(widget$.getValue().settings, 'virtualFilterTree') ?? null,
  )
  /** Lists without any date take no part. */
  const dated$ = scope.ComputedObservableValue(() => {
    const lists = readLists(dashboard, sourceLists$.getValue())
    const findField = readDateField(scope, dashboard)
    if (!lists || !dashboard.virtualElements$.getValue()) return null
    return mapResult(lists, lists =>
      lists.flatMap(given => {
        const field = findField(given.elements)
        if (!field) return []
        return { ...given, dateElementId: field.id, hasDeadlines: field.elementData?.highlightOverdue === true }
      }),
    )
  })
  const counted = followGroups(
    scope,
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const [dated, { all }] = [dated$.getValue(), days$.getValue()]
      const filterFor = readWidgetFilter(scope, dashboard, filter$.getValue())
      return (
        dated &&
        mapResult(dated, lists =>
          lists.map(({ list, listId, elements, dateElementId, hasDeadlines }) => ({
            listId,
            filter: filterFor(list, elements),
            groupBy: [
              { by: 'day', elementId: dateElementId, from: writeDay(all[0] ?? 0), to: writeDay(all.at(-1) ?? 0) },
              ...(hasDeadlines
                ? [
                    {
                      by: 'taskStatus' as const,
                      dateElementId,
                      stageElementId: getTaskData({ list, listElements: elements })?.listElement.id ?? null,
                    },
                  ]
                : []),
            ],
          })),
        )
      )
    }),
  )
  const colors$ = scope.ComputedObservableValue(() => {
    const state = counted.state$.getValue()
    const urgency = new Map<unknown, number>()
    for (const { keys } of state.at === 'loaded' ? Object.values(openUnderNotice(state.value).groups).flat() : []) {
      const place = keys.length > 1 ? byUrgency.indexOf(keys[1] as TaskStatusId) : byUrgency.length
      urgency.set(keys[0], Math.min(urgency.get(keys[0]) ?? byUrgency.length, place))
    }
    return urgency
  })

  /** The lists need no date in common: each shows its own. */
  function open(day: number): void {
    const zone = peek(zone$)
    const dated = new Map(openUnderNotice(peek(dated$))?.map(({ listId, dateElementId }) => [listId, dateElementId]))
    const span = { dateFrom: zone.startOf(day), dateTo: zone.startOf(day + 1) - 1 }
    dashboard.showEntries({
      filter: peek(filter$),
      listIds: [...dated.keys()],
      condition: {
        text: formatDay(day, { weekday: 'long', day: 'numeric', month: 'long' }),
        filterFor: ({ id }) => ({
          AND: { TERMS: [{ elementId: dated.get(id), dateType: dateTimeFilterModi.CUSTOM, ...span }] },
        }),
      },
    })
  }
  function picksDate() {
    const zone = peek(zone$)
    const selectedDate$ = ObservableValue(zone.dateTime(zone.startOf(peek(shown$))))
    selectedDate$.onChange(date => shown$.setValue(dayAt(zone.wallClock(date.epochMilliseconds))))
    return dialogs.createDialog('TavrikUiDatePickerDialog', { selectedDate$ }, { mode: 'dropdown' })
  }

  return () => {
    const [today, { first, next, all, weeks }, urgency] = [today$.getValue(), days$.getValue(), colors$.getValue()]
    const state = counted.state$.getValue()
    const isThisYear = plainDate(today).year === plainDate(first).year
    const title = formatDay(first, isThisYear ? { month: 'long' } : { month: 'short', year: 'numeric' })
    return (
      <div class="tavrik-month">
        <div class="tavrik-month__bar">
          <DialogToggle opens={picksDate}>
            <Button class="ui-button--printed" kind="quiet" size="s">
              {title}
            </Button>
          </DialogToggle>
          <span class="tavrik-month__weeks ui-whole ui-muted">
            <span>{weeks}</span>
          </span>
          <span class="tavrik-month__steps">
            <Button
              kind="quiet"
              size="s"
              icon="chevron-left"
              label={text('UI.DATE.PREVIOUS')}
              repeats
              onPress={() => shown$.setValue(first - 1)}
            />
            <Button kind="quiet" size="s" onPress={() => shown$.setValue(today)}>
              {text('DATE_AND_TIME.TODAY')}
            </Button>
            <Button
              kind="quiet"
              size="s"
              icon="chevron-right"
              label={text('UI.DATE.NEXT')}
              repeats
              onPress={() => shown$.setValue(next)}
            />
          </span>
        </div>
        <div class="tavrik-month__days" aria-busy={state.at === 'loading'}>
          {all.slice(0, 7).map(day => (
            <span key={day} class="tavrik-month__weekday">
              {formatDay(day, { weekday: 'short' })}
            </span>
          ))}
          {all.map(day => {
            const place = urgency.get(writeDay(day))
            const mark = place === undefined ? undefined : markOf(byUrgency[place])
            return (
              <button
                key={day}
                type="button"
                class={day >= first && day < next ? undefined : 'is-outside'}
                aria-current={day === today ? 'date' : undefined}
                aria-label={joinNames([formatDay(day, { day: 'numeric', month: 'long' }), mark?.title])}
                onClick={() => open(day)}
              >
                <span>{formatDay(day, { day: 'numeric' })}</span>
                <i style={{ background: mark?.color }} />
              </button>
            )
          })}
        </div>
        {state.at === 'loaded' && <MissingLists of={state.value} />}
        {state.at === 'failed' && (
          <p class="tavrik-widget__missing ui-meta" role="alert">
            {text('WIDGETS.FAILED')}
            <Button kind="quiet" size="s" onPress={counted.reload}>
              {text('UI.LOADED.TRY_AGAIN')}
            </Button>
          </p>
        )}
      </div>
    )
  }
})
