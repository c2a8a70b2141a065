/** How a calendar renders its events: as bars over days, as lines in a day, and as boxes in the hours. A press opens one. */
import type { ComponentChildren, CSSProperties } from 'preact'
import { formatDay } from '#client/controls'
import {
  allIdOf,
  carryOut,
  getEntryDisplayString,
  joinNames,
  type Scope,
  tavrikIsOnTouchScreen,
  text,
} from '#client/core'
import { openOccurrence } from '#client/lists/card'
import { classes, Dot, findDialog, Icon } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { findColorfulCategory } from '#shared/lists/colorful-entries'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import type { CalendarHost } from '../calendar-host'
import type { CalendarEvent, EntryEvent } from '../engine/calendar-event'
import type { InRows } from '../engine/layout'
import type { CalendarDrags } from './calendar-drags'
import type { Bar } from './week-layout'

interface Shape {
  /** A small box has room for its title only. */
  as: 'bar' | 'line' | 'box' | 'small box'
  class?: string
  style?: CSSProperties
  /** Its first or last day lies outside of what is shown. */
  isFromBefore?: boolean
  goesOn?: boolean
  /** More than the title, where there is room. */
  details?: ComponentChildren
}

/** Where "10:00 AM" has no room, "2:30 PM" would have some: one would look like an appointment, the other like a day. */
const withEqualWidth = (time: string): string => time.replace(/(?<!\d)(?=\d:)/, '\u2007')

/** As on cards. */
const selected = { 'aria-current': true } as const

export type EventItems = ReturnType<typeof makeEventItems>

export function makeEventItems(scope: Scope, host: CalendarHost, drags: CalendarDrags) {
  const urls = scope.service('TavrikUrlService')
  const dates = scope.service('DateControlService')
  const selection = scope.service('CollectionServiceSelectedEntries')
  const hasColors = scope.service('appConfig').get('supportsListAddon.colorfulEntries')
  const externalDetails = findDialog(scope, 'ICalEventDetailsDialog')
  const { listsById$, listElementsByListId$ } = host
  const taskDataByListId$ = scope.ComputedObservableValue(() => {
    const fields = listElementsByListId$.getValue() ?? {}
    return Object.fromEntries(
      Object.values(listsById$.getValue()).map(list => [
        list.id,
        getTaskData({ list, listElements: fields[list.id] ?? [] }),
      ]),
    )
  })

  const placeOf = (entry: ListEntry) => ({
    listShortId: listsById$.getValue()[entry.listId]?.shortId,
    entryAllId: allIdOf(entry),
    entryName: entry.displayString ?? undefined,
    relativeToCurrentState: true,
  })
  const identify = ({ listId, uuid }: ListEntry) => ({ listId, listEntryUuid: uuid, isDeprecated: false })
  const isSelected = (entry: ListEntry) => selection.isListEntrySelected(identify(entry))

  function open(event: CalendarEvent, pressed: MouseEvent): void {
    pressed.preventDefault()
    if (event.isExternal) carryOut(externalDetails?.({ event: event.externalEvent }).open())
    else if (event.isVirtualOccurrence)
      void openOccurrence(scope, event.listEntry, listsById$.getValue()[event.listEntry.listId])
    else if (selection.isEntrySelectionModeActive({ listId: event.listEntry.listId }))
      selection.toggleListEntrySelected(identify(event.listEntry))
    else void urls.goToEntryState({ ...placeOf(event.listEntry), event: pressed })
  }

  const titleOf = (event: CalendarEvent) =>
    event.isExternal
      ? event.externalEvent.title
      : getEntryDisplayString(event.listEntry, listsById$.getValue()[event.listEntry.listId])
  const colorOf = (event: CalendarEvent): string => {
    if (!event.isExternal) {
      const { listEntry } = event
      const list = listsById$.getValue()[listEntry.listId]
      const listElements = listElementsByListId$.getValue()?.[listEntry.listId] ?? []
      const category = list && hasColors ? findColorfulCategory({ list, listElements, listEntry }) : null
      if (category?.colorHex) return category.colorHex
      return event.color ?? list?.iconBackgroundColor ?? list?.iconColor ?? 'grey'
    }
    const { calendarUuid } = event.externalEvent
    return host.externalCalendars$?.getValue()?.find(({ uuid }) => uuid === calendarUuid)?.color ?? 'grey'
  }
  /** "9:00 - 11:00"; nothing for a day. */
  const timeOf = ({ startDate, endDate, hasTime }: CalendarEvent, withEnd = false): string =>
    dates.getDisplayString({
      startDate,
      hasTime,
      timeOnly: true,
      endDate: withEnd && endDate > startDate ? endDate : null,
    })
  /** Of what began before: it would look as if it began here at that time. */
  const timeOfRest = ({ endDate, hasTime }: CalendarEvent, { goesOn }: Shape): string =>
    goesOn || !hasTime
      ? ''
      : text('CALENDAR.UNTIL', { time: dates.getDisplayString({ startDate: endDate, hasTime, timeOnly: true }) })
  /** Others see them by the place of the event. */
  const daysOf = ({ startDay, endDay }: CalendarEvent): string =>
    (startDay === endDay ? [startDay] : [startDay, endDay])
      .map(day => formatDay(day, { weekday: 'long', day: 'numeric', month: 'long' }))
      .join(' – ')
  const isFinished = ({ listEntry }: EntryEvent) => {
    const taskData = taskDataByListId$.getValue()[listEntry.listId]
    return Boolean(taskData && isDone(listEntry, taskData))
  }
  /** Only a task can be late. */
  const dateClassOf = ({ listEntry, dateElement }: EntryEvent) => {
    const taskData = taskDataByListId$.getValue()[listEntry.listId]
    return taskData && dates.getDateControlClassNames({ entry: listEntry, element: dateElement, taskData })
  }

  /** Its ends can be pulled: by a mouse at once, by a finger after it has lifted the event. */
  const renderEnds = (event: CalendarEvent, { isFromBefore, goesOn }: Shape, isUpright: boolean) => {
    const isOffered = drags.canDrag(event) && (!tavrikIsOnTouchScreen || drags.liftedKey$.getValue() === event.key)
    if (!isOffered) return null
    const end = (pull: 'start' | 'end') => (
      <span
        class={classes(
          'tavrik-calendar-end',
          `tavrik-calendar-end--${pull}`,
          isUpright && 'tavrik-calendar-end--upright',
        )}
        data-pull={pull}
        data-drag-handle
      />
    )
    return (
      <>
        {!isFromBefore && end('start')}
        {!goesOn && end('end')}
      </>
    )
  }

  function render(event: CalendarEvent, shape: Shape) {
    const isHeld = drags.held$.getValue()?.key === event.key
    const isOurs = !event.isExternal
    const time = shape.isFromBefore ? timeOfRest(event, shape) : timeOf(event, shape.as !== 'line')
    const href = isOurs && !event.isVirtualOccurrence ? urls.getEntryHref(placeOf(event.listEntry)) : undefined
    const isLine = shape.as === 'line'
    const isBox = shape.as === 'box' || shape.as === 'small box'
    const title = titleOf(event)
    const name = (
      <span class={classes('ui-event__title', shape.as !== 'box' && 'ui-truncate')} dir="auto">
        {title}
      </span>
    )
    // A bar that is cut off at the end of a week has room for the beginning alone.
    const times = shape.as === 'bar' ? time.split(/(?<= )(?=- )/) : [isLine ? withEqualWidth(time) : time]
    const clock =
      time &&
      shape.as !== 'small box' &&
      times.map(part => (
        <time
          key={part}
          class={classes(
            isLine && 'ui-meta ui-date ui-number ui-push',
            isLine && part.endsWith('M') && 'tavrik-calendar-line__half-day',
            isOurs && dateClassOf(event),
          )}
        >
          {part}
        </time>
      ))
    return (
      <a
        key={event.key}
        class={classes(
          isLine ? 'tavrik-calendar-line' : 'ui-event',
          (shape.as === 'bar' || shape.as === 'small box') && 'ui-event--line',
          shape.isFromBefore && 'ui-event--from-before',
          shape.goesOn && 'ui-event--goes-on',
          isHeld && 'is-held',
          drags.liftedKey$.getValue() === event.key && 'is-lifted',
          isOurs && event.isVirtualOccurrence && 'is-computed',
          isOurs && isFinished(event) && 'is-done',
          shape.class,
        )}
        style={shape.style}
        data-color={colorOf(event)}
        data-event={event.key}
        data-pull={drags.canDrag(event) ? 'move' : undefined}
        aria-label={joinNames([title, timeOf(event, true), daysOf(event)])}
        {...(isOurs && isSelected(event.listEntry) && selected)}
        role={href === undefined ? 'button' : undefined}
        tabIndex={0}
        href={href}
        draggable={false}
        onClick={pressed => open(event, pressed)}
        onKeyDown={key => href === undefined && key.key === 'Enter' && key.currentTarget.click()}
      >
        {isLine && <Dot color={colorOf(event)} />}
        {clock && shape.as === 'bar' ? (
          <span class="tavrik-calendar-bar__words">
            {name} {clock}
          </span>
        ) : (
          name
        )}{' '}
        {!isLine && isOurs && event.isVirtualOccurrence && <Icon name="repeat" />}
        {shape.as !== 'bar' && clock}
        {shape.details}
        {!isLine && renderEnds(event, shape, isBox)}
      </a>
    )
  }
  const renderBar = ({ event, first, last, rowIndex, isFromBefore, goesOn }: InRows<Bar>) =>
    render(event, {
      as: 'bar',
      class: 'tavrik-calendar-bar',
      style: { '--from': first, '--days': last - first + 1, '--line': rowIndex },
      isFromBefore,
      goesOn,
    })
  return { render, renderBar, titleOf, colorOf, timeOf }
}
