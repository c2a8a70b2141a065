/** What a calendar over many lists shows: lists by one of their dates, and calendars elsewhere. Each change is saved at once. */
import { countBy, minBy } from 'es-toolkit'
import {
  carryOut,
  component,
  ignoreCancel,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  text,
} from '#client/core'
import { describeError } from '#client/shell'
import { Button, Count, DialogToggle, isConfirmed } from '#client/ui'
import type { CalendarSource } from '#contract/global-entries'
import type { List, ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { categoryColors } from '#shared/formats/colors'
import { createUUID } from '#shared/utils/random'
import type { ExternalCalendar } from '#shared/views/external-calendars'
import type { PersonalView } from '../frame/open-view'

/** Each colour is used once before one comes again. */
const findFreeColor = (used: Readonly<Record<string, number>>): string =>
  minBy(categoryColors, ({ colorHex }) => used[colorHex] ?? 0)?.colorHex ?? '#43bfff'

type SourceKey = Pick<CalendarSource, 'listId' | 'dateElementId'>
export const isSame = (one: SourceKey) => (other: SourceKey) =>
  one.listId === other.listId && one.dateElementId === other.dateElementId

export const readSources = ({ settings$ }: PersonalView) =>
  (settings$.getValue().sources ?? []) as readonly CalendarSource[]
export const readCalendars = ({ settings$ }: PersonalView) =>
  (settings$.getValue().externalCalendars ?? []) as readonly ExternalCalendar[]

export function makeCalendarSources(scope: Scope, frame: PersonalView, reloadExternalEvents: () => void) {
  const icalService = scope.service('ICalService')
  const toasts = scope.service('ToastService')
  const reloading$ = ObservableValue<string | null>(null)
  /** What was said of each feed that could not be read: it goes with the next try. */
  const failures = new Map<string, ReturnType<typeof toasts.error>>()
  const updated$ = ObservableValue<Readonly<Record<string, number | null>>>({})
  const uuids$ = scope.DistinctObservableValue(() => readCalendars(frame).map(({ uuid }) => uuid))
  async function readUpdates(uuids: readonly string[]): Promise<void> {
    const times = await Promise.all(uuids.map(uuid => icalService.getLastUpdate({ uuid })))
    updated$.setValue(Object.fromEntries(uuids.map((uuid, index) => [uuid, times[index] ?? null])))
  }
  scope.own(ObservableValue.stream([uuids$, icalService.writes$], uuids => carryOut(readUpdates(uuids))))

  /** All that are stored: also those whose lists are not shown at present. */
  const changeSources = (change: (sources: readonly CalendarSource[]) => readonly CalendarSource[]) =>
    frame.saveSettings({ sources: change(readSources(frame)) })
  const changeCalendars = (change: (calendars: readonly ExternalCalendar[]) => readonly ExternalCalendar[]) =>
    frame.saveSettings({ externalCalendars: change(readCalendars(frame)) })
  const countColors = () => countBy([...readSources(frame), ...readCalendars(frame)], ({ color }) => color ?? '')

  return {
    reloading$: reloading$.readOnly(),
    updated$: updated$.readOnly(),
    updateSource: (source: CalendarSource, changed: Partial<CalendarSource>) =>
      changeSources(all => all.map(each => (isSame(source)(each) ? { ...each, ...changed } : each))),
    removeSource: (source: CalendarSource) => changeSources(all => all.filter(each => !isSame(source)(each))),
    addSource({ list, dateElement }: { list: List; dateElement: ListElement }): void {
      const source = { listId: list.id, dateElementId: dateElement.id }
      if (readSources(frame).some(isSame(source))) return
      changeSources(all => [...all, { ...source, color: findFreeColor(countColors()), visible: true }])
    },
    updateCalendar: ({ uuid }: ExternalCalendar, changed: Partial<ExternalCalendar>) =>
      changeCalendars(all => all.map(each => (each.uuid === uuid ? { ...each, ...changed } : each))),
    addCalendar({ name, url }: Pick<ExternalCalendar, 'name' | 'url'>): void {
      if (readCalendars(frame).some(each => each.url === url)) return
      const calendar = { uuid: createUUID(), name, url, color: findFreeColor(countColors()), visible: true }
      changeCalendars(all => [...all, calendar])
      void reload(calendar)
    },
    async removeCalendar(calendar: ExternalCalendar): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('USER_CALENDAR_VIEW.REMOVE_TITLE', { name: calendar.name }),
        text: text('USER_CALENDAR_VIEW.REMOVE_TEXT'),
        okButtonText: text('USER_CALENDAR_VIEW.REMOVE'),
      })
      if (!(await isConfirmed(question))) return
      changeCalendars(all => all.filter(({ uuid }) => uuid !== calendar.uuid))
      failures.get(calendar.uuid)?.dismiss()
      await icalService.cleanUpCacheForCalendar(calendar)
    },
    reload,
  }

  async function reload(calendar: ExternalCalendar): Promise<void> {
    reloading$.setValue(calendar.uuid)
    failures.get(calendar.uuid)?.dismiss()
    try {
      await icalService.loadFromServer(calendar)
      updated$.setValue({ ...peek(updated$), [calendar.uuid]: Date.now() })
      reloadExternalEvents()
      toasts.success(text('USER_CALENDAR_VIEW.FEED_READ', { name: calendar.name }))
    } catch (error) {
      const message = describeError(TavrikError.from(error))
      const title = text('USER_CALENDAR_VIEW.FEED_FAILED', { name: calendar.name })
      failures.set(calendar.uuid, toasts.error(title, { message }))
    } finally {
      reloading$.setValue(null)
    }
  }
}
export type CalendarSources = ReturnType<typeof makeCalendarSources>

interface SourcesPanelProps {
  frame: PersonalView
  sources: CalendarSources
  listsById$: Observable<Readonly<Record<number, List>>>
  listElementsByListId$: Observable<Readonly<Record<number, readonly ListElement[]>> | null>
  /** Shows the entries of a list that have no date yet. */
  openEntries: (source: CalendarSource) => void
}

export const CalendarSourcesPanel = component<SourcesPanelProps>('tavrikUserCalendarSources', (props, scope) => {
  const frame = peek(props.frame$)
  const sources = peek(props.sources$)
  const { listsById$, listElementsByListId$, openEntries } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const formats = scope.service('FormatService')

  interface Row {
    key: string
    name: string
    detail?: string
    color?: string | null
    isVisible: boolean
    isBusy?: boolean
    setColor: (color: string | null) => void
    toggle: () => void
    openEntries?: () => void
    reload?: () => void
    remove: () => void
  }
  const renderRow = (row: Row) => (
    <li key={row.key} class="tavrik-calendar-source">
      <DialogToggle
        opens={() => dialogs.createDialog('TavrikUiColorSelectDialog', { selected: row.color }, { mode: 'dropdown' })}
        onResult={row.setColor}
      >
        <button
          type="button"
          class="tavrik-calendar-source__color"
          data-color={row.color ?? 'grey'}
          aria-label={text('USER_CALENDAR_VIEW.COLOR', { name: row.name })}
        />
      </DialogToggle>
      <button
        type="button"
        class="tavrik-calendar-source__name"
        aria-pressed={row.isVisible}
        title={text(row.isVisible ? 'USER_CALENDAR_VIEW.HIDE' : 'USER_CALENDAR_VIEW.SHOW')}
        onClick={row.toggle}
      >
        <span class="ui-truncate" dir="auto">
          {row.name}
        </span>
        {row.detail && <span class="ui-meta ui-truncate">{row.detail}</span>}
      </button>
      <span class="tavrik-calendar-source__tools">
        {row.openEntries && (
          <Button
            kind="quiet"
            size="s"
            icon="calendar-off"
            label={text('USER_CALENDAR_VIEW.UNDATED', { name: row.name })}
            onPress={row.openEntries}
          />
        )}
        {row.reload && (
          <Button
            kind="quiet"
            size="s"
            icon="refresh"
            isBusy={row.isBusy}
            label={text('USER_CALENDAR_VIEW.RELOAD')}
            onPress={row.reload}
          />
        )}
        <Button
          kind="quiet"
          size="s"
          icon="x"
          label={text('USER_CALENDAR_VIEW.REMOVE_NAMED', { name: row.name })}
          onPress={row.remove}
        />
      </span>
    </li>
  )

  return () => {
    const lists = listsById$.getValue()
    const shown = readSources(frame).filter(({ listId }) => lists[listId])
    const calendars = readCalendars(frame)
    const all = [...shown, ...calendars]
    const visible = all.filter(each => each.visible !== false)
    const nameField = ({ listId, dateElementId }: CalendarSource) =>
      listElementsByListId$.getValue()?.[listId]?.find(({ id }) => id === dateElementId)?.name
    return (
      <aside class="ui-panel tavrik-calendar-sources" aria-label={text('USER_CALENDAR_VIEW.CALENDARS')}>
        <header class="ui-bar">
          <h2 class="ui-strong">{text('USER_CALENDAR_VIEW.CALENDARS')}</h2>
          {visible.length === all.length ? (
            <Count value={all.length} />
          ) : (
            <span class="ui-count">{`${visible.length}/${all.length}`}</span>
          )}
        </header>
        <ul>
          {shown.map(source =>
            renderRow({
              key: `${source.listId} ${source.dateElementId}`,
              name: lists[source.listId]?.name ?? '',
              detail: nameField(source),
              color: source.color,
              isVisible: source.visible !== false,
              setColor: color => sources.updateSource(source, { color }),
              toggle: () => sources.updateSource(source, { visible: source.visible === false }),
              openEntries: () => openEntries(source),
              remove: () => sources.removeSource(source),
            }),
          )}
          {calendars.map(calendar => {
            const updated = sources.updated$.getValue()[calendar.uuid]
            return renderRow({
              key: calendar.uuid,
              name: calendar.name,
              detail: updated ? formats.dateLocaleHumanized(updated) : text('USER_CALENDAR_VIEW.NEVER_READ'),
              color: calendar.color,
              isVisible: calendar.visible !== false,
              isBusy: sources.reloading$.getValue() === calendar.uuid,
              setColor: color => sources.updateCalendar(calendar, { color }),
              toggle: () => sources.updateCalendar(calendar, { visible: calendar.visible === false }),
              reload: () => void sources.reload(calendar),
              remove: () => void sources.removeCalendar(calendar).catch(ignoreCancel),
            })
          })}
        </ul>
        {!shown.length && !calendars.length && (
          <p class="tavrik-user-calendar__hint ui-muted ui-small">{text('USER_CALENDAR_VIEW.EMPTY')}</p>
        )}
        <DialogToggle
          opens={() =>
            dialogs.createDialog('AddCalendarSourceDialog', {
              lists: peek(frame.selectableLists$),
              sources: readSources(frame),
            })
          }
          onResult={sources.addSource}
        >
          <Button kind="quiet" icon="plus">
            {text('USER_CALENDAR_VIEW.ADD_LIST')}
          </Button>
        </DialogToggle>
        <DialogToggle opens={() => dialogs.createDialog('AddICalDialog')} onResult={sources.addCalendar}>
          <Button kind="quiet" icon="calendar-plus">
            {text('USER_CALENDAR_VIEW.ADD_FEED')}
          </Button>
        </DialogToggle>
      </aside>
    )
  }
})
