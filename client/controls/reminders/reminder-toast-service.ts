/**
 * `ReminderToastService`: due reminders as toasts. Five at most, each of which can be done or put off; one more counts
 * the rest. The only source of such toasts: notifications of reminders raise none.
 */
import { debounce } from 'es-toolkit'
import { carryOut, getLanguage, getLocale, keepTrying, type Needs, ObservableValue, text } from '#client/core'
import type { Toast } from '#client/ui'
import type { Reminder } from '#contract/reminders'
import { countUnits, type DurationUnit, writeDuration } from '#shared/dates/durations'
import { getZone } from '#shared/dates/zones'
import type { RemindersChange } from './reminder-service'

export type ReminderToastService = ReturnType<typeof makeReminderToastService>
declare module '#client/core' {
  interface Services {
    ReminderToastService: ReminderToastService
  }
}

/**
 * Also the page size: a load asks for no more than the places still free.
 */
const reminderLimit = 5
/** In milliseconds. */
const refreshInterval = 10_000
/** In milliseconds. The server may have more to say at once. */
const catchUpPause = 500
const keyOf = ({ uuid }: Pick<Reminder, 'uuid'>) => `reminder_${uuid}`

type Dependencies = Needs<
  'TavrikStore' | 'ReminderService' | 'AuthenticationService' | 'ToastService' | 'TavrikUrlService' | 'globals'
>

/**
 * Reminders come in by the first load, by the store's messages and by catching up after a gap.
 * Each takes one of the places in `active` or only raises the count of the other toast. `remove`
 * is the common way out for a single reminder, and it remembers what left, so that the store's
 * echo of an action changes nothing.
 */
export function makeReminderToastService(needed: Dependencies) {
  const { TavrikStore, ReminderService, AuthenticationService, ToastService, TavrikUrlService, globals } = needed
  // Those that hold a place. One can be active without a toast: closed by the user, meant for
  // another app type, or while toasts are switched off.
  let active: readonly Reminder[] = []
  let hasMoreResults = false
  let isLoading = false
  let aggregation: { toast: Toast; count: number } | undefined
  const shown = new Map<string, Toast>()

  const areToastsOn = () => AuthenticationService.getUserSettings().notificationSettings?.reminders?.toast === true

  // Does nothing while its toast still stands, so it can be called again for the same reminder.
  function renderReminder(reminder: Reminder): void {
    if (!areToastsOn() || !reminder.appTypes.includes(globals.appType) || shown.has(keyOf(reminder))) return
    const date = reminder.date ? Date.parse(reminder.date) : Date.now()
    // Worked out anew at each refresh. Once the date has passed, `type` turns from `warning` to
    // `error`, as this is spread after the default.
    const describe = () => ({ message: writeDistance(date), ...(Date.now() > date && { type: 'error' as const }) })
    // The toast goes only when the server call succeeded; after a failure it stays and can be used
    // again.
    const putOff = (title: string, timeToPostpone: string) => ({
      text: title,
      onClick: () =>
        void ReminderService.postponeReminder(reminder.uuid, { timeToPostpone }).then(
          () => remove(reminder),
          () => {},
        ),
    })
    const timer = setInterval(() => shown.get(keyOf(reminder))?.update(describe()), refreshInterval)
    const toast = ToastService.create({
      type: 'warning',
      title: reminder.title,
      ...describe(),
      uniqueKey: keyOf(reminder),
      onClick: () =>
        void TavrikUrlService.goToEntryState({
          listShortId: reminder.listShortId,
          entryAllId: reminder.listEntryShortId,
        }),
      // The timer ends and the key is freed only here. `active` is left alone on purpose: a
      // reminder that is active but not shown is how `remove` recognises a notice closed by hand.
      onClose: () => {
        clearInterval(timer)
        shown.delete(keyOf(reminder))
      },
      showOkayButton: true,
      okayButtonTitle: text('REMINDERS.MARK_AS_DONE'),
      onOkayButtonClicked(event) {
        event.preventDefault()
        // Used for success and failure alike, so this toast goes in both cases, unlike after
        // `putOff`.
        const settle = () => remove(reminder)
        ReminderService.markReminderAsDone(reminder).then(settle, settle)
      },
      customDropdown: {
        iconClass: 'ti ti-clock',
        title: text('REMINDERS.SLEEP'),
        options: [
          putOff(writeDuration([8, 'minute'], getLanguage()), '8 minutes'),
          putOff(writeDuration([1, 'hour'], getLanguage()), '1 hour'),
          putOff(writeDuration([1, 'day'], getLanguage()), '1 day'),
          putOff(text('REMINDERS.IGNORE'), 'forever'),
        ],
      },
    })
    shown.set(keyOf(reminder), toast)
  }

  /** What an action took away, the store tells as a change too. It must not count twice. With when it had fallen due. */
  const removed = new Map<string, Reminder['activated_at']>()
  /** The notices that the user closed, in the same way. They come with the next load of the page. */
  const closed = new Map<string, Reminder['activated_at']>()
  function remove({ uuid, activated_at }: Reminder): void {
    const isActive = active.some(other => other.uuid === uuid)
    // Must come before the dismissal below, which empties `shown` and would make every reminder
    // look closed by hand.
    if (isActive && !shown.has(keyOf({ uuid }))) closed.set(uuid, activated_at)
    active = active.filter(other => other.uuid !== uuid)
    shown.get(keyOf({ uuid }))?.dismiss()
    // One that is not due yet was never among those that the other toast counts.
    if (!isActive && !removed.has(uuid) && activated_at) renderReminderAggregation(-1)
    // Set last, as the check above asks whether it had been removed before. With five shown and
    // two counted, putting one off leaves the count at 2, and so does the store's echo. If one of
    // the two counted is ticked off elsewhere, it was neither active nor removed, and the count
    // drops to 1.
    removed.set(uuid, activated_at)
  }

  // `given` is a difference, or the new total with `isOverride`. From 2, a given -1 leaves 1 and
  // the singular text; another -1 reaches 0 and dismisses the toast. It does not go below zero.
  function renderReminderAggregation(given: number, isOverride = false): void {
    if (!areToastsOn()) return
    const count = Math.max(0, given + (isOverride ? 0 : (aggregation?.count ?? 0)))
    if (count < 1) {
      aggregation?.toast.dismiss()
      aggregation = undefined
      return
    }
    const message =
      count > 1 ? text('REMINDERS.THERE_ARE_MORE_REMINDERS', { count }) : text('REMINDERS.THERE_IS_ONE_MORE_REMINDER')
    if (aggregation) aggregation.toast.update({ message })
    const toast =
      aggregation?.toast ??
      ToastService.create({
        uniqueKey: 'reminder_aggregation',
        renderOnTop: true,
        title: text('REMINDERS.REMINDER'),
        message,
        onClick: false,
        showOkayButton: true,
        okayButtonTitle: text('REMINDERS.MARK_ALL_AS_DONE'),
        onOkayButtonClicked: () => carryOut(markAll()),
        showReloadButton: true,
        reloadButtonTitle: text('LOAD_MORE'),
        onReloadButtonClicked: () => carryOut(loadMore()),
      })
    aggregation = { toast, count }
  }

  async function markAll(): Promise<void> {
    await ToastService.createSpinner(ReminderService.markAllRemindersAsDone(), {
      title: text('REMINDERS.CHECKING_REMINDERS'),
    })
    // A copy, because each dismissal deletes from `shown` through `onClose`.
    for (const toast of [...shown.values()]) toast.dismiss()
    // The store may report these as changed; remembered here, they do not lower a later count.
    for (const { uuid, activated_at } of active) removed.set(uuid, activated_at)
    active = []
    renderReminderAggregation(0, true)
  }

  // Fills free places only. With five active, or while another load is running, it returns what is
  // there without a request.
  async function loadMore(): Promise<readonly Reminder[]> {
    if (isLoading || active.length >= reminderLimit) return active
    isLoading = true
    try {
      // With three active it skips three and asks for two.
      const page = { skip: active.length, limit: reminderLimit - active.length }
      const { reminders, remainingReminderCount } = await ReminderService.getOverdueReminders(page)
      // One may have fallen due while this was on its way.
      const coming = reminders.filter(({ uuid }) => !active.some(other => other.uuid === uuid))
      active = [...active, ...coming]
      for (const reminder of coming) {
        removed.delete(reminder.uuid)
        renderReminder(reminder)
      }
      hasMoreResults = remainingReminderCount > 0
      // The server's number replaces the one counted locally.
      renderReminderAggregation(remainingReminderCount, true)
      return active
    } finally {
      // Also after a failure, or no later attempt would get past the check at the top.
      isLoading = false
    }
  }

  function activate(reminder: Reminder): void {
    if (active.some(({ uuid }) => uuid === reminder.uuid)) return
    // It is back, so its next removal has to count again.
    removed.delete(reminder.uuid)
    // A closed one takes its place without a toast, as long as it has not fallen due anew. When
    // all places are taken, only the count grows and the reminder itself is not kept.
    if (active.length < reminderLimit) {
      active = [...active, reminder]
      const { uuid, activated_at } = reminder
      if (!closed.has(uuid) || closed.get(uuid) !== activated_at) renderReminder(reminder)
    } else renderReminderAggregation(1)
  }

  /** Nobody was told of what fell due while the computer slept or had no connection. */
  async function catchUp(): Promise<void> {
    const { reminders, remainingReminderCount } = await ReminderService.getOverdueReminders({ limit: reminderLimit })
    // One that was ticked off without a connection may not have reached the server yet.
    const due = reminders.filter(({ uuid, activated_at }) => !removed.has(uuid) || removed.get(uuid) !== activated_at)
    due.forEach(activate)
    // Read after `activate` has filled the places, and set as a total, which overrides what
    // `activate` added. Five active, the same five from the server and 3 remaining: 5 + 3 - 5 = 3.
    renderReminderAggregation(due.length + remainingReminderCount - active.length, true)
  }
  // Several calls in a row become one request, sent when the pause has passed after the last.
  const catchUpSoon = debounce(keepTrying(TavrikStore, catchUp), catchUpPause)

  /** One rests while its entry is archived or out of sight. When that is taken back, people are called again. */
  function followRest({ oldReminders, newReminders }: RemindersChange): void {
    const present = new Set(newReminders.map(({ uuid }) => uuid))
    for (const reminder of oldReminders) if (!present.has(reminder.uuid) && !reminder.checked_at) remove(reminder)
    // Only those taken away earlier are called again; other held reminders are left to the store's
    // messages.
    for (const reminder of newReminders)
      if (removed.has(reminder.uuid) && reminder.activated_at && !reminder.checked_at) activate(reminder)
  }

  function follow(): void {
    TavrikStore.reminders().subscribe(({ activated = [], removed: gone = [], changed = [], reloadNeeded }) => {
      if (reloadNeeded) catchUpSoon()
      activated.forEach(activate)
      // One that is both changed and activated in the same message has just got its place and must
      // keep it.
      const isNew = ({ uuid }: Reminder) => activated.some(other => other.uuid === uuid)
      for (const reminder of [...gone, ...changed]) if (!isNew(reminder)) remove(reminder)
    })
    ReminderService.onChange(followRest)
    // Comes after subscribing, so that nothing falling due meanwhile is missed; `loadMore` drops
    // what is already active.
    keepTrying(TavrikStore, loadMore)()
  }

  return {
    init: () => void ObservableValue.when(AuthenticationService.currentUser$, follow),
    loadMore,
    renderReminder,
    renderReminderAggregation,
    getReminders: () => active,
    areThereMoreResults: () => hasMoreResults,
    // If the store refuses, the error goes to the caller and the toast stays.
    async deleteReminder(reminder: Reminder): Promise<void> {
      await TavrikStore.dispatch(TavrikStore.reminder({ uuid: reminder.uuid }).deprecate())
      remove(reminder)
    },
  }
}

/**
 * From large to small, as the first unit that reaches 1 is taken.
 */
const distanceUnits: readonly DurationUnit[] = ['year', 'month', 'day', 'hour', 'minute']

/** "In 2 hours", "3 days ago", "Now". */
function writeDistance(date: number, now = Date.now()): string {
  const zone = getZone(null)
  // Past dates count negative, hence the absolute value. Two hours ahead, year, month and day stay
  // below 1 and hour gives 2: "In 2 hours". Under a minute no unit fits, and the words for zero
  // seconds are used: "Now".
  const unit = distanceUnits.find(each => Math.abs(countUnits(now, date, each, zone)) >= 1)
  const words = unit
    ? new Intl.RelativeTimeFormat(getLocale()).format(
        countUnits(now, date, unit, zone),
        unit as Intl.RelativeTimeFormatUnit,
      )
    : new Intl.RelativeTimeFormat(getLocale(), { numeric: 'auto' }).format(0, 'second')
  return words.charAt(0).toUpperCase() + words.slice(1)
}
