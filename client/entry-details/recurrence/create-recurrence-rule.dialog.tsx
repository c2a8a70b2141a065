import './recurrence.css'
import { readValue } from '#client/controls'
import { getLanguage, joinNames, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Input,
  ListRow,
  ListSection,
  selectDialog,
  Tab,
  Tabs,
  withWholeInput,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ChangedRule } from '#contract/recurrence'
import {
  type RecurrenceFrequency,
  type RecurrenceType,
  type RecurrenceWeekday,
  recurrence,
} from '#shared/constants/data-model/recurrence'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { nameDurationUnit } from '#shared/dates/durations'
import { getUniversalDateTime } from '#shared/dates/zones'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { explainSubentries, writeRule } from './entry-recurrence'
import { atLeastOne, planRule, type RuleForm } from './plan-rule'

export interface RecurrenceRuleInput {
  list: List
  elements: readonly ListElement[]
  entry: ListEntry
  /** Then there is no field to choose. */
  dateElement?: ListElement
}

const units = { daily: 'day', weekly: 'week', monthly: 'month', yearly: 'year' } as const
const frequencies = Object.keys(units) as RecurrenceFrequency[]
const monthModes = [
  { id: 'day-of-month', title: 'RECURRENCE.REPEAT_ENTRY.SAME_DATE_EVERY_MONTH' },
  { id: 'first-weekday', title: 'RECURRENCE.REPEAT_ENTRY.FIRST_WEEKDAY_MONTH' },
  { id: 'last-weekday', title: 'RECURRENCE.REPEAT_ENTRY.LAST_WEEKDAY_MONTH' },
] as const
const endModes = [
  { id: 'never', title: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.NEVER' },
  { id: 'until', title: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.ON' },
  { id: 'count', title: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.AFTER' },
] as const
const daysOfMonth = Array.from({ length: 31 }, (_, index) => index + 1)

/** Makes an entry repeat in one of its date fields. */
export const CreateRecurrenceRuleDialog = withWholeInput(
  defineDialog<{ given: RecurrenceRuleInput }, ChangedRule>(
    'CreateRecurrenceRuleDialog',
    { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
    ({ given$ }, scope, $dialog) => {
      const { list, elements, entry, dateElement } = peek(given$)
      const service = scope.service('RecurrenceService')
      const dialogs = scope.service('TavrikUiDialogService')
      const user = scope.service('AuthenticationService')
      const read = getUniversalDateTime({ timezone: user.getTimezone() })
      const types = scope.service('appConfig').getInContext('supportedRecurrenceRuleTypes', { list }) ?? [
        recurrence.types.auto,
      ]
      const weekdays = service.getWeekdays()
      const dateElements = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Date.id)

      // ---- The form
      // One without a date would get today's.
      const filled = dateElements.find(element => readValue(entry, element, 'date'))
      const element$ = ObservableValue<ListElement | undefined>(dateElement ?? filled ?? dateElements[0])
      const start$: Observable<Temporal.ZonedDateTime> = scope.ComputedObservableValue(() => {
        const element = element$.getValue()
        const date = element && readValue(entry, element, 'date')
        return (date ? read(date) : null) ?? read()
      })
      const type$ = ObservableValue<RecurrenceType>(types[0] ?? recurrence.types.auto)
      const interval$ = ObservableValue('1')
      const frequency$ = ObservableValue<RecurrenceFrequency>('weekly')
      const weekdays$ = ObservableValue<readonly RecurrenceWeekday[]>([])
      const monthMode$ = ObservableValue<(typeof monthModes)[number]>(monthModes[0])
      const daysOfMonth$ = ObservableValue<readonly number[]>([])
      const weekdayOfMonth$ = ObservableValue<RecurrenceWeekday>('MO')
      const end$ = ObservableValue<(typeof endModes)[number]>(endModes[0])
      const until$ = ObservableValue(read())
      const count$ = ObservableValue('10')
      scope.own(
        start$.stream(start => {
          const weekday = weekdays.find(({ iso }) => iso === start.dayOfWeek)?.unit as RecurrenceWeekday
          weekdays$.setValue([weekday])
          weekdayOfMonth$.setValue(weekday)
          daysOfMonth$.setValue([start.day])
          until$.setValue(start.add({ [`${units[peek(frequency$)]}s`]: atLeastOne(peek(interval$)) }))
        }),
      )
      const form = (): RuleForm => ({
        type: type$.getValue(),
        start: start$.getValue(),
        interval: atLeastOne(interval$.getValue()),
        frequency: frequency$.getValue(),
        weekdays: weekdays$.getValue(),
        monthMode: monthMode$.getValue().id,
        daysOfMonth: daysOfMonth$.getValue(),
        weekdayOfMonth: weekdayOfMonth$.getValue(),
        end: end$.getValue().id,
        until: until$.getValue(),
        count: atLeastOne(count$.getValue()),
      })
      const form$ = scope.DistinctObservableValue(form)
      const writeDay = (date: Temporal.ZonedDateTime) =>
        formatDateTime(date, getDateFormat('date', user.getUserSettings()))
      /** By the calendar the entry goes to the first of the days: a job of tomorrow would be gone without a word. */
      const move$ = scope.AsyncComputedObservableValue(
        [form$],
        async ({ start, ...chosen }) => {
          const element = peek(element$)
          const hasDate = element && readValue(entry, element, 'date')
          if (chosen.type === 'task' || !hasDate) return ''
          const rule = planRule({ start, ...chosen }) as never
          const first = await service.getNextOccurrenceMoment(rule, start.epochMilliseconds, true)
          const to = first === null ? start : read(new Date(first))
          if (!to || to.toPlainDate().equals(start.toPlainDate())) return ''
          return text('RECURRENCE.REPEAT_ENTRY.MOVES', { from: writeDay(start), to: writeDay(to) })
        },
        '',
      )
      /** Imported tables have the end in a column of its own. It would lie before the start from the second time on. */
      const otherDates = () => {
        const element = element$.getValue()
        const others = dateElements.filter(each => each.uuid !== element?.uuid && readValue(entry, each, 'date'))
        if (!element || !others.length) return ''
        const fields = joinNames(others.map(({ name }) => name))
        return text('RECURRENCE.OTHER_DATES_STAY', { fields, date: element.name })
      }
      /** A lesson that is paid for makes none of the later ones so, but a box may as well say that it takes place indoors. */
      const isTicked = (element: ListElement) =>
        element.elementcategory === elementcategoriesByName.Checkbox.id && readValue(entry, element, 'checked')
      const ticked = elements.filter(isTicked).map(({ name }) => name)
      const ticksStay = ticked.length ? text('RECURRENCE.TICKS_STAY', { fields: joinNames(ticked) }) : ''
      const untouched = JSON.stringify(form())
      $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
        // As with a date, a press elsewhere saves what was chosen.
        const isChosen = reasonToClose === $dialog.reasonsToClose.clickOutside && JSON.stringify(form()) !== untouched
        if (isCancel && !isChosen) return reject()
        const elementId = peek(element$)?.id
        if (elementId === undefined) return
        resolve(
          await service.createRecurrenceRule({
            listId: list.id,
            elementId,
            entryId: entry.id ?? entry.uuid,
            rule: planRule(form()),
          }),
        )
      })

      // ---- Choosing
      const choose = <Option extends { id: string; title: string }>(
        title: string,
        options: readonly Option[],
        initialOption: Option,
      ) =>
        selectDialog(
          dialogs,
          {
            options,
            key: 'id',
            getTitleForOption: ({ title }: Option) => text(title as 'REPEATER'),
            initialOption,
            title,
          },
          { mode: 'dropdown' },
        )
      const unitName = (frequency: RecurrenceFrequency) =>
        nameDurationUnit(units[frequency], atLeastOne(interval$.getValue()), getLanguage())
      const chooseFrequency = () =>
        selectDialog(
          dialogs,
          {
            options: frequencies,
            getKeyForOption: (option: RecurrenceFrequency) => option,
            getTitleForOption: unitName,
            initialOption: peek(frequency$),
            title: text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER'),
          },
          { mode: 'dropdown' },
        )
      const { elements: elementsOf, dispatch } = scope.service('TavrikStore')
      const { createListElementFor } = scope.service('ListElementGenerator')
      const createElement = () =>
        dispatch(
          elementsOf({ listId: list.id }).create(
            createListElementFor({ elementcategory: elementcategoriesByName.Date, listElements: elements }),
          ),
          { waitForServerResponse: true },
        )
      const chooseElement = () =>
        dialogs.createDialog(
          'SelectOrCreateElementDialog',
          {
            list,
            elements,
            validElementcategories: [elementcategoriesByName.Date],
            dialogTitle: text('RECURRENCE.REPEAT_ENTRY.DATE_ELEMENT'),
            selectedElementUUID: peek(element$)?.uuid,
            canCreate: true,
            createElement,
          },
          { mode: 'dropdown' },
        )
      const chooseWeekday = () =>
        selectDialog(
          dialogs,
          {
            options: weekdays,
            key: 'unit',
            displayKey: 'long',
            initialOption: weekdays.find(({ unit }) => unit === peek(weekdayOfMonth$)),
            title: text('RECURRENCE.REPEAT_ENTRY.REPEAT_ON'),
          },
          { mode: 'dropdown' },
        )
      const chooseUntil = () =>
        dialogs.createDialog(
          'DateEditDialog',
          {
            title: text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.END_DATE'),
            date: peek(until$),
            minDate: peek(start$).startOfDay(),
            hasTime: false,
            endDate: null,
            duration: null,
            reminder: null,
            showHasTime: false,
            showEndDate: false,
            showDuration: false,
            showReminder: false,
            showClearDate: false,
          },
          { mode: 'dropdown' },
        )
      const setUntil = ({ date }: { date: Temporal.ZonedDateTime | null }) => {
        if (date && Temporal.PlainDate.compare(date, peek(start$)) >= 0) until$.setValue(date)
      }
      const number = { inputMode: 'numeric', autocomplete: 'off' } as const

      /** All that can be chosen stands there, to be pressed. */
      function drawToggles<Key>(
        chosen$: ObservableValue<readonly Key[]>,
        label: string,
        options: readonly { key: Key; short: string; long?: string }[],
      ) {
        const chosen = chosen$.getValue()
        const toggle = (key: Key) =>
          chosen$.setValue(chosen.includes(key) ? chosen.filter(each => each !== key) : [...chosen, key])
        return (
          <fieldset class="tavrik-recurrence__toggles" aria-label={label}>
            {options.map(({ key, short, long }) => (
              <Button
                key={short}
                size="s"
                aria-label={long}
                aria-pressed={chosen.includes(key)}
                onPress={() => toggle(key)}
              >
                {short}
              </Button>
            ))}
          </fieldset>
        )
      }
      const drawWeekdays = () =>
        drawToggles(
          weekdays$,
          text('RECURRENCE.REPEAT_ENTRY.REPEAT_ON'),
          weekdays.map(({ unit, short, long }) => ({ key: unit, short, long })),
        )
      const drawMonth = () => {
        const mode = monthMode$.getValue()
        return (
          <>
            <DialogToggle
              opens={() => choose(text('RECURRENCE.REPEAT_ENTRY.REPEAT_ON'), monthModes, peek(monthMode$))}
              onResult={chosen => monthMode$.setValue(chosen)}
            >
              <ListRow
                tag="button"
                title={text('RECURRENCE.REPEAT_ENTRY.REPEAT_ON')}
                right={text(mode.title)}
                opens="dropdown"
              />
            </DialogToggle>
            {mode.id === 'day-of-month' ? (
              drawToggles(
                daysOfMonth$,
                text('RECURRENCE.REPEAT_ENTRY.DAY_OF_MONTH'),
                daysOfMonth.map(day => ({ key: day, short: String(day) })),
              )
            ) : (
              <DialogToggle opens={chooseWeekday} onResult={({ unit }) => weekdayOfMonth$.setValue(unit)}>
                <ListRow
                  tag="button"
                  title={text('RECURRENCE.REPEAT_ENTRY.WEEKDAY')}
                  right={weekdays.find(({ unit }) => unit === weekdayOfMonth$.getValue())?.long}
                  opens="dropdown"
                />
              </DialogToggle>
            )}
          </>
        )
      }
      const drawEnd = () => {
        const end = end$.getValue()
        return (
          <>
            <DialogToggle
              opens={() => choose(text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.ENDS'), endModes, peek(end$))}
              onResult={chosen => end$.setValue(chosen)}
            >
              <ListRow
                tag="button"
                title={text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.ENDS')}
                right={text(end.title)}
                opens="dropdown"
              />
            </DialogToggle>
            {end.id === 'until' && (
              <DialogToggle opens={chooseUntil} onResult={setUntil}>
                <ListRow
                  tag="button"
                  title={text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.END_DATE')}
                  right={writeDay(until$.getValue())}
                  opens="dropdown"
                />
              </DialogToggle>
            )}
            {end.id === 'count' && (
              <ListRow
                title={text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.COUNT')}
                right={
                  <Input value$={count$} label={text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.COUNT')} attributes={number} />
                }
              />
            )}
          </>
        )
      }
      function explainGaps(): string {
        const frequency = frequency$.getValue()
        const { month, day } = start$.getValue()
        if (frequency === 'yearly') return month === 2 && day === 29 ? text('RECURRENCE.REPEAT_ENTRY.SHORT_YEARS') : ''
        const isByDay = frequency === 'monthly' && monthMode$.getValue().id === 'day-of-month'
        return isByDay && daysOfMonth$.getValue().some(day => day > 28)
          ? text('RECURRENCE.REPEAT_ENTRY.SHORT_MONTHS')
          : ''
      }
      return () => (
        <>
          <DialogHeader title={text('REPEATER')} submit={text('RECURRENCE.REPEAT')} />
          <DialogContent class="tavrik-recurrence">
            {types.length > 1 && (
              <Tabs value$={type$} label={text('REPEATER')}>
                {types.map(type => (
                  <Tab key={type} of={type}>
                    {text(type === 'task' ? 'RECURRENCE.TASK_RULE' : 'RECURRENCE.AUTO_RULE')}
                  </Tab>
                ))}
              </Tabs>
            )}
            <p class="ui-secondary">
              {text(
                type$.getValue() === 'task' ? 'RECURRENCE.TASK_RULE_EXPLANATION' : 'RECURRENCE.AUTO_RULE_EXPLANATION',
              )}
            </p>
            <ListSection footer={<span class="tavrik-recurrence__rule">{writeRule(planRule(form()) as never)}</span>}>
              {!dateElement && (
                <DialogToggle opens={chooseElement} onResult={element => element && element$.setValue(element)}>
                  <ListRow
                    tag="button"
                    title={text('RECURRENCE.REPEAT_ENTRY.DATE_ELEMENT')}
                    right={element$.getValue()?.name ?? text('NO_SELECTION')}
                    opens="dropdown"
                  />
                </DialogToggle>
              )}
              <div class="tavrik-recurrence__interval">
                <span>{text('RECURRENCE.EVERY')}</span>
                <Input
                  value$={interval$}
                  label={text('RECURRENCE.EVERY')}
                  attributes={number}
                  onCommit={typed => interval$.setValue(String(atLeastOne(typed)))}
                />
                <DialogToggle opens={chooseFrequency} onResult={frequency => frequency$.setValue(frequency)}>
                  <Button size="l">{unitName(frequency$.getValue())}</Button>
                </DialogToggle>
              </div>
              {frequency$.getValue() === 'weekly' && drawWeekdays()}
              {frequency$.getValue() === 'monthly' && drawMonth()}
              {drawEnd()}
            </ListSection>
            {[
              explainGaps(),
              move$.getValue(),
              explainSubentries(elements, entry, type$.getValue()),
              otherDates(),
              ticksStay,
            ].map(note => note && <p class="ui-secondary tavrik-recurrence__note">{note}</p>)}
          </DialogContent>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    CreateRecurrenceRuleDialog: typeof CreateRecurrenceRuleDialog
  }
}
