/**
 * The frame of every calendar: where one is, the ways elsewhere, and the grid of the chosen mode. Its screen gives it
 * lists, rights and settings as a `CalendarHost`.
 */
import { formatDay } from '#client/controls'
import { startOfWeek } from '#shared/dates/zones'
import './calendar.css'
import {
  component,
  directive,
  ObservableValue,
  observeSize,
  peek,
  type Scope,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, classes, DialogToggle, type MenuItems, MenuToggle, marksWhenFull, Tab, Tabs } from '#client/ui'
import { CalendarBody } from './calendar-body'
import type { CalendarHost } from './calendar-host'
import { dayOfDate, getCalendarWeekText, getDateText, stepFrom, type ViewModeId, viewModes } from './engine/days'
import { type GridContext, makeGridContext } from './grids/grid-context'
import { CalendarMonth } from './grids/month'
import { MonthOfDots } from './grids/month-of-dots'
import { CalendarTimeGrid } from './grids/time-grid'
import { CalendarWeekPlanner } from './grids/week-planner'

interface CalendarProps {
  host: CalendarHost
}

/** A working day begins there. In minutes, so in pixels, too. */
const firstHourInSight = 470
/** In pixels. In less, as beside an open entry on a tablet, the modes stand in the menu: they took two lines or three. */
const minHeaderPx = 400

export const Calendar = component<CalendarProps>('tavrikCalendar', ({ host$ }, scope) => {
  const host = peek(host$)
  const { data, mode$ } = host
  const context = makeGridContext(scope, host)
  const scrollTop$ = ObservableValue(firstHourInSight)
  const width$ = ObservableValue(Number.POSITIVE_INFINITY)
  const measures = directive(observeSize({ width$ }))
  const hasMenu$ = scope.DistinctObservableValue(() => tavrikIsOnMobilePhone || width$.getValue() < minHeaderPx)
  const renderGrid = (mode: ViewModeId) => {
    if (mode === 'month')
      return tavrikIsOnMobilePhone ? <MonthOfDots context={context} /> : <CalendarMonth context={context} />
    if (mode === 'weekPlanner') return <CalendarWeekPlanner context={context} />
    return <CalendarTimeGrid key="hours" context={context} mode$={mode$ as never} scrollTop$={scrollTop$} />
  }
  return () => (
    <div class="tavrik-calendar" ref={measures}>
      {hasMenu$.getValue() ? <CalendarNarrowHeader context={context} /> : <CalendarHeader context={context} />}
      <CalendarBody data={data}>
        {host.renderPanel?.(context.drags)}
        {renderGrid(mode$.getValue())}
      </CalendarBody>
    </div>
  )
})

interface HeaderProps {
  context: GridContext
}

function makeNavigation({ host, today$, wishesForToday$, startOfTheWeek$ }: GridContext) {
  const { selectedDay$, mode$ } = host
  /** The first day of a week or month that somebody has turned to: they have chosen none of its days. */
  let firstOfPage: number | undefined
  const findNext = (day: number, way: 1 | -1) => stepFrom(day, peek(mode$), way, peek(startOfTheWeek$))
  return {
    goToday() {
      selectedDay$.setValue(peek(today$))
      wishesForToday$.setValue(peek(wishesForToday$) + 1)
    },
    step(way: 1 | -1) {
      const day = findNext(peek(selectedDay$), way)
      firstOfPage = peek(mode$) === 'day' ? undefined : day
      selectedDay$.setValue(day)
    },
    setMode(mode: ViewModeId) {
      const day = peek(selectedDay$)
      const today = peek(today$)
      const isTodayInSight = day <= today && today < findNext(day, 1)
      if (mode === 'day' && day === firstOfPage && isTodayInSight) selectedDay$.setValue(today)
      host.setMode(mode)
    },
  }
}

const CalendarHeader = component<HeaderProps>('tavrikCalendarHeader', ({ context$ }, scope) => {
  const context = peek(context$)
  const { host, startOfTheWeek$ } = context
  const { selectedDay$, mode$ } = host
  const { goToday, step, setMode } = makeNavigation(context)
  const opensPicker = makeDatePicker(scope, context)
  const line = directive(marksWhenFull)
  return () => {
    const day = selectedDay$.getValue()
    const mode = mode$.getValue()
    return (
      <header ref={line} class="tavrik-calendar__header ui-bar">
        <div class="tavrik-calendar__when">
          <DialogToggle opens={opensPicker}>
            <Button kind="quiet" class="tavrik-calendar__title" aria-live="polite">
              {getDateText(day, mode)}
            </Button>
          </DialogToggle>
          <span class="ui-muted tavrik-calendar__weeks" data-mode={mode}>
            {getCalendarWeekText(day, mode, startOfTheWeek$.getValue())}
          </span>
          <Button kind="quiet" icon="chevron-left" label={text('UI.DATE.PREVIOUS')} repeats onPress={() => step(-1)} />
          <Button kind="quiet" icon="chevron-right" label={text('UI.DATE.NEXT')} repeats onPress={() => step(1)} />
          <Button onPress={goToday}>{text('DATE_AND_TIME.TODAY')}</Button>
        </div>
        <div class="tavrik-calendar__how ui-push">
          <Tabs label={text('CALENDAR_VIEW_MODE')} value={mode} onChange={mode => mode && setMode(mode)}>
            {viewModes.map(({ id, name }) => (
              <Tab key={id} of={id}>
                {text(name)}
              </Tab>
            ))}
          </Tabs>
          {host.renderTools?.()}
        </div>
      </header>
    )
  }
})

/** The picker writes each day that is pressed, also before it closes. */
function makeDatePicker(scope: Scope, { host: { selectedDay$, data } }: GridContext) {
  const dialogs = scope.service('TavrikUiDialogService')
  return () => {
    const zone = peek(data.zone$)
    const selectedDate$ = ObservableValue(zone.dateTime(zone.startOf(peek(selectedDay$))))
    selectedDate$.onChange(date => selectedDay$.setValue(dayOfDate(date.toPlainDate())))
    return dialogs.createDialog('TavrikUiDatePickerDialog', { selectedDate$ }, { mode: 'dropdown' })
  }
}

const CalendarNarrowHeader = component<HeaderProps>('tavrikCalendarViewMobilePhoneHeader', ({ context$ }, scope) => {
  const context = peek(context$)
  const { host, startOfTheWeek$, today$ } = context
  const { selectedDay$, mode$ } = host
  const { goToday, step, setMode } = makeNavigation(context)
  const opensPicker = makeDatePicker(scope, context)
  const items = (): MenuItems => [
    ...viewModes.map(({ id, name, iconName }) => ({
      title: text(name),
      icon: iconName,
      isSelected: id === mode$.getValue(),
      onPress: () => setMode(id),
    })),
    'line',
    ...(host.getMenuItems?.() ?? []),
  ]
  const renderDays = (selected: number) => {
    const first = startOfWeek(selected, startOfTheWeek$.getValue())
    return (
      <div class="tavrik-calendar__days" role="tablist" aria-label={text('CALENDAR.MODE.day')}>
        {Array.from({ length: 7 }, (_, index) => first + index).map(day => (
          <button
            key={day}
            type="button"
            role="tab"
            aria-selected={day === selected}
            aria-current={day === today$.getValue() ? 'date' : undefined}
            aria-label={formatDay(day, { weekday: 'long', day: 'numeric', month: 'long' })}
            onClick={() => selectedDay$.setValue(day)}
          >
            {formatDay(day, { weekday: 'narrow' })}
            <b>{formatDay(day, { day: 'numeric' })}</b>
            <i class={classes(context.countOf(day) && 'is-filled')} />
          </button>
        ))}
      </div>
    )
  }
  return () => {
    const day = selectedDay$.getValue()
    const mode = mode$.getValue()
    return (
      <header class="tavrik-calendar__narrow">
        <div class="ui-bar">
          <DialogToggle opens={opensPicker}>
            <Button kind="quiet" class="tavrik-calendar__title" aria-live="polite">
              {getDateText(day, mode, true)}
            </Button>
          </DialogToggle>
          <span class="ui-whole ui-muted">
            <span>{getCalendarWeekText(day, mode, startOfTheWeek$.getValue())}</span>
          </span>
          <Button kind="quiet" icon="chevron-left" label={text('UI.DATE.PREVIOUS')} repeats onPress={() => step(-1)} />
          <Button kind="quiet" icon="calendar-event" label={text('DATE_AND_TIME.TODAY')} onPress={goToday} />
          <Button kind="quiet" icon="chevron-right" label={text('UI.DATE.NEXT')} repeats onPress={() => step(1)} />
          <MenuToggle items={items} heading={text('CALENDAR_VIEW_MODE')}>
            <Button kind="quiet" icon="dots" label={text('NAVIGATION.MORE')} />
          </MenuToggle>
        </div>
        {tavrikIsOnMobilePhone && mode === 'day' && renderDays(day)}
      </header>
    )
  }
})
