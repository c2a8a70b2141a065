/**
 * `ReminderService`: the signed-in user's own alarms on entries. Holds them all, and keeps them as the server has them.
 * Always true: the held list is replaced as a whole, and only when an alarm, an offset or a tick differs.
 */
import { debounce, orderBy } from 'es-toolkit'
import { keepTrying, type Needs, type Observable, ObservableValue, peek, TavrikChangeCallbackMixin } from '#client/core'
import type { ActionObject } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { OverdueReminders, Reminder } from '#contract/reminders'
import { splitDurationString } from '#shared/dates/durations'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { findChangedReminders } from './changed-reminders'

export interface RemindersChange {
  oldReminders: readonly Reminder[]
  newReminders: readonly Reminder[]
  /** Of a changed reminder both versions, the old one first. */
  changedReminders: readonly Reminder[]
}

export interface ReminderQuestion {
  /** These two only together. */
  listId?: number
  entryIds?: readonly number[]
  elementId?: number
}

/** What belongs to the value of a date field: a reminder so long before or after it. */
export type OffsetReminder = Partial<Pick<Reminder, 'uuid' | 'offset'>>
export interface ReminderUpdate {
  oldReminder?: OffsetReminder | null
  updatedReminder?: OffsetReminder | null
  listId: number
  elementId: number
  entryId: number
}

export interface ReminderDialogInput {
  mode: 'add' | 'change'
  /** Without one the reminder has a time of its own. */
  listElement?: ListElement | null
  listEntry: ListEntry
  listId: number
  reminder?: Reminder | null
  initialDateForAbsoluteReminder?: Temporal.ZonedDateTime | string | null
}

export type ReminderService = ReturnType<typeof makeReminderService>
declare module '#client/core' {
  interface Services {
    ReminderService: ReminderService
  }
}

type ReminderAction = ActionObject<'CREATE_REMINDER' | 'UPDATE_REMINDER' | 'DEPRECATE_REMINDER'>

/** In milliseconds: pushes that name nothing come in bursts. */
const reloadPause = 1000

type Dependencies = Needs<
  'TavrikStore' | 'ReminderModelService' | 'AuthenticationService' | 'ApplicationEventBus' | 'TavrikUiDialogService'
>

export function makeReminderService(needed: Dependencies) {
  const { TavrikStore, ReminderModelService, AuthenticationService, ApplicationEventBus, TavrikUiDialogService } =
    needed
  const { dispatch, reminder: accessorOf } = TavrikStore
  const reminders$ = ObservableValue<readonly Reminder[]>([])
  const callbacks = TavrikChangeCallbackMixin<RemindersChange>()

  function take(newReminders: readonly Reminder[]): readonly Reminder[] {
    const oldReminders = peek(reminders$)
    const changedReminders = findChangedReminders(oldReminders, newReminders)
    if (!changedReminders.length) return oldReminders
    reminders$.setValue(newReminders)
    callbacks.triggerChange({ oldReminders, newReminders, changedReminders })
    return newReminders
  }
  const keep = (isKept: (reminder: Reminder) => boolean) => take(peek(reminders$).filter(isKept))

  const loadReminders = async () => take(await ReminderModelService.getRemindersForMe())
  const reload = debounce(keepTrying(TavrikStore, loadReminders), reloadPause, { edges: ['leading', 'trailing'] })

  function follow(): void {
    TavrikStore.reminders().subscribe(({ added, changed, removed, reloadNeeded }) => {
      if (reloadNeeded) return reload()
      const coming = [...(added ?? []), ...(changed ?? [])]
      if (added || changed) {
        const uuids = new Set(coming.map(({ uuid }) => uuid))
        take([...coming, ...peek(reminders$).filter(({ uuid }) => !uuids.has(uuid))])
      } else if (removed) keep(({ uuid }) => !removed.some(gone => gone.uuid === uuid))
      else reload()
    })
    const dropThoseOf = (elements: readonly ListElement[]) => {
      const ids = new Set(elements.map(({ id }) => id))
      if (ids.size) keep(({ elementId }) => elementId === null || !ids.has(elementId))
    }
    const isDate = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Date.id
    ApplicationEventBus.on('tavrik-list-elements-changed', changed =>
      dropThoseOf(changed.filter(element => !isDate(element))),
    )
    ApplicationEventBus.on('tavrik-list-elements-removed', dropThoseOf)
    ApplicationEventBus.on('tavrik-list-removed', ({ list }) => {
      if (list.id) keep(({ listId }) => listId !== list.id)
    })
    // It may have been archived, or no longer shared: its reminders come back with it.
    ApplicationEventBus.on('tavrik-list-added', reload)
    reload()
  }

  const update = ({ uuid }: Pick<Reminder, 'uuid'>, reminder: Partial<Reminder>) =>
    dispatch(accessorOf({ uuid }).update({ reminder, buildAlarmDates: false }))

  function getReminders({ listId, entryIds, elementId }: ReminderQuestion = {}): readonly Reminder[] {
    const isOfEntries = listId !== undefined && entryIds !== undefined
    if (!isOfEntries && (listId !== undefined || entryIds)) console.warn('You need to specify both listId and entryIds')
    return reminders$
      .getValue()
      .filter(reminder => !isOfEntries || (reminder.listId === listId && entryIds.includes(reminder.entryId)))
      .filter(reminder => elementId === undefined || reminder.elementId === elementId)
  }

  /** Once for all cells that ask, until a reminder changes. */
  let found: { among: readonly Reminder[]; byPlace: ReadonlyMap<string, Reminder> } | undefined
  function findReminder(entryId: number, elementId: number | null): Reminder | undefined {
    const among = reminders$.getValue()
    if (found?.among !== among) {
      // The last one stays: the next that is still to come.
      const nextLast = orderBy(
        among,
        [({ checked_at }) => !checked_at, ({ alarmDate }) => alarmDate ?? ''],
        ['asc', 'desc'],
      )
      found = { among, byPlace: new Map(nextLast.map(each => [`${each.entryId} ${each.elementId}`, each])) }
    }
    return found.byPlace.get(`${entryId} ${elementId}`)
  }

  /** The step that brings a date's reminder from one state to the other; null when nothing is to be done. */
  function buildActionForReminderUpdate(given: ReminderUpdate): ReminderAction | null {
    const { oldReminder, updatedReminder, ...where } = given
    if ((oldReminder?.offset ?? null) === (updatedReminder?.offset ?? null)) return null
    if (oldReminder?.uuid && !updatedReminder) return accessorOf({ uuid: oldReminder.uuid }).deprecate()
    if (!oldReminder?.uuid) {
      const uuid = updatedReminder?.uuid ?? createUUID()
      return accessorOf({ uuid }).create({ ...where, offset: updatedReminder?.offset ?? null })
    }
    return accessorOf({ uuid: oldReminder.uuid }).update({ reminder: updatedReminder as object })
  }

  const ReminderModal = (input: ReminderDialogInput) => {
    if (input.mode === 'change' && !input.reminder) throw new Error('Reminder to edit required')
    return TavrikUiDialogService.createDialog('ReminderModal', input, { mode: 'dropdown' })
  }

  return {
    /** A drawing that reads it follows it. */
    reminders$: reminders$.readOnly() as Observable<readonly Reminder[]>,
    /** Acts once somebody is signed in. */
    init(): void {
      const stop = ObservableValue.when(AuthenticationService.currentUser$, follow)
      void stop
    },
    onChange: callbacks.onChange,
    getReminders,
    /** On this date of this entry, or without a date field on the entry itself. */
    findReminder,
    loadReminders,
    buildActionForReminderUpdate,
    ReminderModal,
    openReminderModal: (input: ReminderDialogInput) => ReminderModal(input).open(),
    /** "8 minutes", or "forever". */
    postponeReminder(uuid: string, { timeToPostpone }: { timeToPostpone: string }) {
      const [number, unit] = splitDurationString(timeToPostpone) ?? []
      const duration = number === undefined ? null : `${number} ${unit}`
      const time = timeToPostpone.trim()
      return dispatch(accessorOf({ uuid }).update({ timeToPostpone: time === 'forever' ? time : duration }))
    },
    markReminderAsDone: (reminder: Reminder) =>
      update(reminder, { checked_at: reminder.checked_at ?? new Date().toISOString() }),
    markReminderAsNotDone: (reminder: Reminder) => update(reminder, { checked_at: null }),
    markAllRemindersAsDone: () => ReminderModelService.markRemindersAsDoneForMe(),
    getOverdueReminders: (page: { limit?: number; skip?: number } = {}): Promise<OverdueReminders> =>
      ReminderModelService.getOverdueRemindersForMe(page),
  }
}
