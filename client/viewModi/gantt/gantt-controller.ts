/** What a timeline of a list knows and does. Renders nothing, and knows no pointer. */
import { pick } from 'es-toolkit'
import { linksFor, valuesFor } from '#client/controls'
import { keepTrying, ObservableValue, peek, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { describeError } from '#client/shell'
import { connectEntries, placeAtEnd } from '#client/viewModi/framework'
import type { TableController, TableSettingsOwner } from '#client/viewModi/table'
import { makeTimeAxis } from '#client/viewModi/workload'
import type { ListEntry, NewEntry } from '#contract/entries'
import { changeDate, type DateChange } from '#shared/dates/change-date'
import type { DaySpan } from '#shared/dates/entry-dates'
import { dateValueOf, getDaysOfEntry } from '#shared/dates/entry-dates'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { TavrikError } from '#shared/errors/errors'
import { isHiddenAtFirst } from '#shared/views/hidden-fields'
import { viewTypes } from '#shared/views/view-types'
import { type EntryIndex, makeEntryIndex } from './entry-index'
import { followGanttFields, type GanttSettings, isOfType, readGanttSettings } from './gantt-settings'
import { followPlannedDates } from './planned-dates'
import { openTreeEntries } from './tree-entries'

/**
 * Either the whole bar moves and keeps its length, or one edge is pulled and the other stays.
 */
export type DragMode = 'both' | 'startDate' | 'endDate'
/** Bars on their way. */
export interface BarDrag {
  /**
   * The one that was grabbed. Its milestone flag decides whether moveDates asks first, and the
   * landing hint appears at this bar alone.
   */
  entry: ListEntry
  mode: DragMode
  /** In pixels: the bars follow the pointer, and land on whole days. */
  distance: number
  /**
   * As the pointer asks for it. limitDays may allow an entry less, and does so for each one
   * separately.
   */
  days: number
  /**
   * The uuids of all bars that go along, as findMoving collects them.
   */
  moving: ReadonlySet<string>
}

/** In pixels. A title leaves room for the bars on a phone. */
const usualWidth = { title: 350, tree: 100, other: 150, titleOnPhones: 210 }
/** In milliseconds. */
const [pathsSettle, wayBack] = [200, 500]

export type GanttController = ReturnType<typeof makeGanttController>

/**
 * Entries flow from the tree into index$, which answers for days, branches and dependencies. A
 * drag is a preview as long as it lives in drag$: entryAfter computes what would come of it, and
 * moveDates writes it to the store. moveDates does not touch drag$ itself, so whoever set it has
 * to clear it, best after awaiting moveDates.
 */
export function makeGanttController(scope: Scope, context: ListViewContext) {
  const { list$, listElements$, view, rights, selection } = context
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const confirm = scope.service('TavrikConfirmService')
  const listId = peek(list$).id
  const settings$ = scope.DistinctObservableValue(() => readGanttSettings(view.settings$.getValue()))
  const fields = followGanttFields(scope, listElements$, view.settings$)
  const { dateElement$, subentriesElement$, dependenciesElement$ } = fields
  function saveSettings(settings: Partial<GanttSettings>): void {
    view.extendSettings(settings)
    void view.save()
  }

  // ---- Time
  // The scale that others choose later is for whoever opens the plan then: here it would carry off what somebody drags.
  const axis = makeTimeAxis(scope, { unit: peek(settings$).unit })
  const { timezone$ } = axis

  // ---- Entries
  const { entries, connected$, unconnected$ } = openTreeEntries(scope, context, subentriesElement$)
  const planned$ = followPlannedDates(scope, { listId, axis, dateElement$, entries$: connected$ })
  // An index belongs to one set of these fields, for its days and branches depend on all four.
  const indexFields$ = scope.DistinctObservableValue(
    [dateElement$, subentriesElement$, dependenciesElement$, timezone$],
    (date, subentries, dependencies, timezone) => ({ date, subentries, dependencies, timezone }),
  )
  const index$ = ObservableValue<EntryIndex>(makeEntryIndex(peek(indexFields$)))
  // The fields that the present index was made for, compared by identity below.
  let indexed = peek(indexFields$)
  scope.own(
    ObservableValue.stream([connected$, indexFields$], (all, fields) => {
      // New entries alone go into the index that is there, and other fields call for a new one.
      const index = indexed === fields ? peek(index$) : makeEntryIndex(fields)
      indexed = fields
      index.update(all)
      // After an update this is often the same object as before. Followers have to hear of it all
      // the same, so index$ must not be made distinct.
      index$.setValue(index)
    }),
  )

  // ---- The columns beside the bars
  const tableSettings$ = scope.ComputedObservableValue([view.settings$, listElements$], (settings, elements) => {
    const configs = elements.map(element => {
      const tree = isOfType(element, 'Subentries') ? usualWidth.tree : usualWidth.other
      // Later lines win: defaults first, then what the view has saved, then the title's width on
      // phones. A title saved at 500 pixels has 500 on a large screen and 210 on a phone.
      const config = {
        isHidden: isHiddenAtFirst(viewTypes.GANTT, element),
        width: `${element.isPrimary ? usualWidth.title : tree}px`,
        ...(settings[element.uuid] as object | undefined),
        // Whatever fits on a large screen.
        ...(tavrikIsOnMobilePhone && element.isPrimary && { width: `${usualWidth.titleOnPhones}px` }),
      }
      return [element.uuid, config]
    })
    // The last two override whatever the view has saved, because the bars need one row for each
    // entry in the order of the tree.
    return { ...settings, ...Object.fromEntries(configs), groupBy: undefined, useSubentryHierarchy: true }
  })
  // The table reads the adapted settings but writes to the view itself, so what it changes is
  // saved while the adaptations above stay out of the view unless the table hands them back.
  const tableView: TableSettingsOwner = {
    uuid: view.uuid,
    name: view.name,
    isPublic: view.isPublic,
    settings$: tableSettings$,
    extendSettings: settings => view.extendSettings(settings),
    save: () => view.save(),
    setElementConfig: (element, config) => view.setElementConfig(element, config),
    setWidthOfElement: (element, width) => view.setWidthOfElement(element, width),
  }

  // GanttBody sets it when it starts and clears it when it ends.
  const table$ = ObservableValue<TableController | null>(null)
  /** Without what folded branches hide. */
  const shownEntries$ = scope.ComputedObservableValue(() => {
    const all = entries.entries$.getValue()
    // Without a table nothing counts as folded, and all entries are shown.
    return table$.getValue()?.subentries.rejectEntriesWithCollapsedParents(all) ?? all
  })
  // Both fields change in one step. In two steps, dateElement$ could already be the new field when
  // the second is written, and the old one would be lost.
  function switchPrimaryAndSecondayDate(): void {
    const second = peek(fields.secondaryDateElement$)
    if (!second) return
    view.extendSettings({
      dateElementShortId: second.shortId,
      secondaryDateElementShortId: peek(dateElement$).shortId,
    })
    void view.save()
  }

  // ---- Changes of dates
  const drag$ = ObservableValue<BarDrag | null>(null)
  // With noDate as the start, moving to a day gives a date that did not exist before.
  const today = () =>
    valuesFor(peek(dateElement$), changeDate(noDate, { type: 'moveToDay', day: peek(axis.today$) }) ?? {})

  /** The bars that go along: all that are selected with it, and whatever lies below them. */
  function findMoving(entry: ListEntry, mode: DragMode): Set<string> {
    // Grabbing a bar outside the selection moves that bar alone and leaves the selected ones where
    // they are.
    const isOneOfSelected = selection.count() > 1 && selection.isSelected(entry.uuid)
    const grabbed = isOneOfSelected ? peek(connected$).filter(({ uuid }) => selection.isSelected(uuid)) : [entry]
    const moving = new Set(grabbed.map(({ uuid }) => uuid))
    // Pulling an edge changes the length of the grabbed bars, which says nothing about the entries
    // below them, so those join just when whole bars move.
    if (mode !== 'both' || !peek(settings$).autoAdjustDatesOfSubentries) return moving
    // A child can be selected along with its parent. The set keeps it once, so it does not move
    // twice.
    for (const { uuid } of grabbed) for (const below of peek(index$).below(uuid)) moving.add(below.uuid)
    return moving
  }
  /** An edge stops at the last day that the bar keeps. */
  function limitDays(entry: ListEntry, mode: DragMode, days: number): number {
    const span = peek(index$).getDays(entry)
    // A bar from day 10 to 14 has 4 here: its start can go 4 days later and its end 4 days
    // earlier, and one day is left. Pulling outwards has no limit. Without days it is 0, which
    // leaves just the outward direction.
    const most = span ? span.lastDay - span.firstDay : 0
    if (mode === 'startDate') return Math.min(days, most)
    return mode === 'endDate' ? Math.max(days, -most) : days
  }
  // Null means that there is nothing to write: no days left after the limit, no date to change, or
  // a change without effect. Pulling the start of a bar of one day by 2 days later ends here with
  // 0.
  function valuesAfter(entry: ListEntry, mode: DragMode, wanted: number): NewEntry | null {
    const days = limitDays(entry, mode, wanted)
    if (!days) return null
    const change: DateChange =
      mode === 'both' ? { type: 'move', days } : { type: 'stretch', edge: mode === 'startDate' ? 'start' : 'end', days }
    const date = dateValueOf({ listEntry: entry, listElement: peek(dateElement$) })
    const changed = date.date ? changeDate(date, change, peek(timezone$)) : null
    return changed && Object.keys(changed).length ? valuesFor(peek(dateElement$), changed) : null
  }

  /** One undo takes all of it back. */
  async function moveDates({ entry, mode, days, moving }: BarDrag): Promise<void> {
    // Each entry is limited by its own length. When the starts of a bar of five days and one of
    // two days are pulled 3 days later, the first moves by 3 and the second by 1.
    const changes = [...moving].flatMap(uuid => {
      const each = peek(index$).find(uuid)
      const values = each && valuesAfter(each, mode, days)
      return values ? [{ uuid, values }] : []
    })
    // Comes before the question, so nobody is asked about a move that changes nothing.
    if (!changes.length) return
    if (entry[`${peek(dependenciesElement$).uuid}_milestone`] === true) {
      const isWanted = await confirm.confirmAsBoolean({
        title: text('MILESTONE'),
        text: text('CONFIRM_MOVING_MILESTONE'),
        okButtonText: text('BUTTONS.CONTINUE'),
      })
      if (!isWanted) return
    }
    // Waiting begins before the dispatch, or a quick change could arrive while nobody listens. It
    // begins after the question, or the time limit could run out while the dialog is open. The
    // first change stands for all of them.
    const arrival = waitForChange(changes[0]?.uuid as string)
    const [only] = changes
    if (only && changes.length === 1) await store.dispatch(store.entry({ listId, uuid: only.uuid }).update(only.values))
    else
      await store.dispatchTogether(
        changes.map(({ uuid, values }) => store.entry({ listId, uuid }).update(values)),
        { isDivisible: true },
      )
    await arrival
  }
  /** Until the store has told of it, bars stay where they were dropped. */
  function waitForChange(uuid: string): Promise<void> {
    // The entry is later compared by identity, so another object under the same uuid counts as the
    // change.
    const before = peek(index$).find(uuid)
    return new Promise(resolve => {
      // The promise resolves when this scope ends, be it through the change or after half a
      // second. The time limit keeps the caller from hanging where no change comes.
      const waiting = scope.child('change on its way')
      waiting.own(resolve)
      waiting.own(index$.onChange(index => index.find(uuid) !== before && waiting.end()))
      waiting.after(wayBack, () => waiting.end())
    })
  }

  // The timezone goes along since the entry may already have a date with a time. Where changeDate
  // finds nothing to change, an update without new date values is sent.
  function setDay({ uuid, ...entry }: ListEntry, day: number) {
    const element = peek(dateElement$)
    const value = dateValueOf({ listEntry: { uuid, ...entry }, listElement: element })
    const changed = changeDate(value, { type: 'moveToDay', day }, peek(timezone$))
    return store.dispatch(store.entry({ listId, uuid }).update(valuesFor(element, changed ?? {})))
  }

  // ---- Dependencies
  async function addDependency(source: ListEntry, target: ListEntry, day: number): Promise<void> {
    const element = peek(dependenciesElement$)
    // A target without a date gets the given day first, and the reference is written once that is
    // done.
    if (!peek(index$).getDays(target)) await setDay(target, day)
    // Others may have changed it during the drag.
    const present = peek(index$).find(source.uuid) ?? source
    // The set keeps a dependency that already exists from being entered twice: b and a new b stay
    // b, while b and a new c become b and c.
    const references = [...new Set([...(present[`${element.uuid}_references`] ?? []), target.uuid])]
    await store.dispatch(store.entry({ listId, uuid: source.uuid }).update(linksFor(present, element, { references })))
  }
  // Read at each call, so a later request names the fields that are chosen by then.
  const fieldIds = () => ({
    dateElementAllId: peek(dateElement$).uuid,
    dependencyElementAllId: peek(dependenciesElement$).uuid,
  })
  function isConnected(): boolean {
    if (peek(store.isOnline$)) return true
    toasts.error(text('GANTT.NEEDS_CONNECTION'), {
      message: text('GANTT.NOTHING_CHANGED'),
      isSolved$: store.isOnline$,
    })
    return false
  }
  async function adjustDates(): Promise<void> {
    if (!isConnected()) return
    const isWanted = await confirm.confirmAsBoolean({
      title: text('ADJUST_DATES'),
      text: text('ADJUST_DATES_EXPLANATION'),
      okButtonText: text('BUTTONS.CONTINUE'),
    })
    const options = pick(peek(settings$), ['autoAdjustDatesOfSubentries'])
    // The connection is checked a second time because it can be lost while the question is open.
    if (isWanted && isConnected())
      await store.dispatch(store.entries({ listId }).adjustDatesForDependencies({ ...fieldIds(), options }))
  }

  const critical$ = ObservableValue<ReadonlySet<string>>(new Set())
  const isCriticalShown$ = scope.ComputedObservableValue(() => settings$.getValue().showCriticalPaths)
  // Holds what cancels the pending load, and does nothing before the first one.
  let loadLater = () => {}
  const loadCriticalPaths = keepTrying(scope, async () => {
    // Switching the display off empties the set through the same path that fills it.
    if (!peek(isCriticalShown$)) return critical$.setValue(new Set())
    try {
      const paths = await store.list({ id: listId }).loadCriticalPaths(fieldIds())
      // Both can have changed during the request: the view may be gone, or the display switched
      // off. The paths are merged into one set, since a bar just asks whether it lies on one of
      // them.
      if (!scope.isEnded && peek(isCriticalShown$)) critical$.setValue(new Set(paths.flat()))
    } catch (cause) {
      const error = TavrikError.from(cause)
      if (scope.isEnded) return
      // What was found last stays. Without a connection people know already why nothing new comes.
      if (error.key === 'NOT_AVAILABLE_OFFLINE') throw error
      if (!peek(store.isOnline$)) return
      toasts.error(text('GANTT.NO_CRITICAL_PATH'), {
        message: describeError(error),
        uniqueKey: 'critical-paths',
        action: { title: text('GANTT.TRY_AGAIN'), onPress: () => loadCriticalPaths() },
      })
    }
  })
  scope.own(
    ObservableValue.stream([isCriticalShown$, connected$, indexFields$, store.isOnline$], () => {
      loadLater()
      // Each change cancels the pending load and starts the 200 milliseconds anew, so three
      // changes in quick succession lead to one request. With the display off it still runs while
      // old paths are left to clear, and rests after that.
      if (peek(isCriticalShown$) || peek(critical$).size) loadLater = scope.after(pathsSettle, loadCriticalPaths)
    }),
  )

  // ---- The tree
  /** Behind all others, and today where it has no date. */
  async function connect(entry: ListEntry): Promise<void> {
    const place = placeAtEnd(peek(connected$), peek(subentriesElement$))()
    // An entry that already has days keeps its date, as the empty object below adds nothing to the
    // values.
    const hasDate = getDaysOfEntry({ listEntry: entry, listElement: peek(dateElement$), timezone: peek(timezone$) })
    const date = hasDate ? {} : changeDate(noDate, { type: 'moveToDay', day: peek(axis.today$) })
    const values = { ...place, ...valuesFor(peek(dateElement$), date ?? {}) }
    const arrival = waitForChange(entry.uuid)
    await store.dispatch(store.entry({ listId, uuid: entry.uuid }).update(values))
    // The row has to be in the table before showRow can find it, and the entry joins the tree
    // through this change.
    await arrival
    showRow(entry.uuid)
    // The entry passed in is still the old one, so the new values are laid over it to find its
    // days.
    const days = getDaysOfEntry({
      listEntry: { ...entry, ...values },
      listElement: peek(dateElement$),
      timezone: peek(timezone$),
    })
    if (days) axis.showDate(days.firstDay)
  }
  /** An imported list waits as a whole. What has no date stays there: today would be a guess. */
  const hasDays = (entry: ListEntry) =>
    getDaysOfEntry({ listEntry: entry, listElement: dateElement$.getValue(), timezone: timezone$.getValue() }) !== null
  // The function that gives places is handed over as it is, whereas connect calls it once for its
  // single entry.
  const connectAll = (given: readonly ListEntry[]) =>
    connectEntries(scope, entries, given, placeAtEnd(peek(connected$), peek(subentriesElement$)))
  function showRow(uuid: string): void {
    const table = peek(table$)
    // An entry without a row, for example in a folded branch, gives -1, and the table stays where
    // it is.
    const rowIndex = table ? peek(table.rows$).placeOf(uuid) : -1
    if (!table || rowIndex < 0) return
    const around = { frozenRowCountTop: 1, frozenRowCountBottom: 1, minimalMovement: true }
    table.scroller.scrollTop$.setValue(table.scroller.getScrollTopForRowToBeInViewport({ rowIndex, ...around }))
  }

  return {
    ...fields,
    /** Null until the table is there. */
    table$,
    shownEntries$,
    switchPrimaryAndSecondayDate,
    // Built from the same valuesAfter as the real move, so the date in the hint is the one that
    // gets written. The entry itself is not changed, and one that does not move comes back as it
    // is.
    entryAfter: (entry: ListEntry, { mode, days, moving }: BarDrag): ListEntry => {
      const values = moving.has(entry.uuid) ? valuesAfter(entry, mode, days) : null
      return values ? { ...entry, ...values } : entry
    },
    context,
    listId,
    axis,
    settings$,
    saveSettings,
    tableView,
    entries,
    connected$,
    unconnected$,
    planned$,
    index$: index$.readOnly(),
    critical$: critical$.readOnly(),
    drag$,
    findMoving,
    limitDays,
    moveDates,
    setDay,
    addDependency,
    adjustDates,
    connect,
    connectAll,
    hasDays,
    showRow,
    canEdit$: rights.canEdit$,
    /** One that lasts longer is a bar, and a line at its end. */
    isDiamond: (entry: ListEntry, { firstDay, lastDay }: DaySpan): boolean =>
      firstDay === lastDay && entry[`${dependenciesElement$.getValue().uuid}_milestone`] === true,
    /** New entries are part of the tree, today and for a day. */
    valuesOfNewEntry: (): NewEntry => ({
      [subentryKeysOf(peek(subentriesElement$)).connected]: true,
      ...today(),
      ...valuesFor(peek(dateElement$), { duration: '1 day' }),
    }),
  }
}
/**
 * The start for entries that have no date yet. It stands below its users, which works because they
 * read it when called and by then the module has run through.
 */
const noDate = { date: null, endDate: null, duration: null, hasTime: null }
