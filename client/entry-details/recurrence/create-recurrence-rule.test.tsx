import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { buildCountEntryReferencesExpression, buildNumberElementValueExpression } from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement } from '#shared/expressions/formulas'
import { openTestPage } from '../../testing'
import { ListEntryRecurrenceLogic, writeRule } from './entry-recurrence'

test.each([
  ['is told that they do not come again', ['Step'], 1],
  ['reads nothing of them where there are none', [], 0],
])('whoever plans dates of an entry with subtasks %s', async (_case, subtasks, times) => {
  const elements = [aField('Date', 'due'), aField('Subentries', 'steps', { name: 'Subtasks' })]
  const entry = anEntry('Return', { due_date: '2031-07-31', steps_references: subtasks })
  const { application } = await openTestPage({ elements, entries: [entry, anEntry('Step', {})] })
  void application.get('TavrikUiDialogService').show('CreateRecurrenceRuleDialog', { list: aList(), elements, entry })
  await expect.element(page.getByRole('button', { name: 'Repeat', exact: true })).toBeVisible()
  const note = page.getByText('What stands under “Subtasks” doesn’t come again')
  // The next one of a task brings them along.
  expect(note.elements()).toHaveLength(0)
  await page.getByText('By date', { exact: true }).click()
  await expect.poll(() => note.elements().length).toBe(times)
})

test('an end in a field of its own and ticked boxes stay the same each time, which is said', async () => {
  const elements = [
    aField('Date', 'from', { name: 'Start' }),
    aField('Date', 'to', { name: 'End' }),
    aField('Date', 'paid'),
    aField('Checkbox', 'settled', { name: 'Settled' }),
    aField('Checkbox', 'open'),
  ]
  const entry = anEntry('Training', {
    settled_checked: true,
    from_date: '2031-07-31T16:00:00.000Z',
    to_date: '2031-07-31T18:00:00.000Z',
  })
  const { application } = await openTestPage({ elements, entries: [entry] })
  void application.get('TavrikUiDialogService').show('CreateRecurrenceRuleDialog', { list: aList(), elements, entry })
  await expect.element(page.getByText('stay the same each time: End. An end that is to move along')).toBeVisible()
  await expect.element(page.getByText('ticked each time: Settled.')).toBeVisible()
})

test('whoever repeats a leap day every year reads that the other years are left out', async () => {
  const elements = [aField('Date', 'due')]
  const entry = anEntry('Inspection', { due_date: '2028-02-29' })
  const { application } = await openTestPage({ elements, entries: [entry] })
  void application.get('TavrikUiDialogService').show('CreateRecurrenceRuleDialog', { list: aList(), elements, entry })
  const note = page.getByText('Years without this day are left out')
  await page.getByRole('button', { name: 'week', exact: true }).click()
  await expect.element(note).not.toBeInTheDocument()
  await page.getByRole('option', { name: 'year' }).click()
  await expect.element(note).toBeVisible()
})

test('whoever repeats the 31st every month reads that shorter months are left out', async () => {
  const elements = [aField('Date', 'due')]
  const entry = anEntry('Rent', { due_date: '2031-07-31' })
  const { application } = await openTestPage({ elements, entries: [entry] })
  void application.get('TavrikUiDialogService').show('CreateRecurrenceRuleDialog', { list: aList(), elements, entry })
  const note = page.getByText('Months without this day are left out')
  await page.getByRole('button', { name: 'week', exact: true }).click()
  await expect.element(note).not.toBeInTheDocument()
  await page.getByRole('option', { name: 'month' }).click()
  await expect.element(note).toBeVisible()
  await page.getByRole('button', { name: '31', exact: true }).click()
  await expect.element(note).not.toBeInTheDocument()
  // The job of tomorrow would be gone from the calendar without a word.
  await page.getByText('By date', { exact: true }).click()
  await page.getByRole('button', { name: '30', exact: true }).click()
  await expect.element(page.getByText('07/31/2031 is none of these days: the entry moves to 08/30/2031')).toBeVisible()
})

test.each([
  ['names the clock that keeps its time where people have another', 'Europe/Berlin', true, ' · Central European Time'],
  ['names none where theirs is the same', 'Asia/Kolkata', true, ''],
  ['names none for whole days', 'Europe/Berlin', false, ''],
])('the text of a series %s', async (_case, timezone, hasTime, named) => {
  const due = aField('Date', 'due')
  const entry = anEntry('Course', { occurrence: { id: 1, ruleId: 7, sequence: 0 } } as never)
  const { application, scope } = await openTestPage({ elements: [due], entries: [entry] })
  vi.spyOn(application.get('AuthenticationService'), 'getTimezone').mockReturnValue('Asia/Colombo')
  vi.spyOn(application.get('RecurrenceService'), 'getRecurrenceRule').mockResolvedValue({
    ...{ id: 7, listId: 1, elementId: due.id, type: 'auto', frequency: 'daily', interval: 1, timezone },
    ...{ dateTimeStart: '2031-01-16T08:00:00.000Z', template: { due_hasTime: hasTime } },
  } as never)
  const { ruleAsText$ } = ListEntryRecurrenceLogic(scope, {
    list$: ObservableValue(aList()),
    elements$: ObservableValue([due]),
    entry$: ObservableValue(entry),
  })
  await expect.poll(() => peek(ruleAsText$)).toBe(`Every day${named}`)
})

test('the text of a monthly series names its days', async () => {
  await openTestPage({})
  const monthly = { frequency: 'monthly', interval: 1 } as const
  expect(
    [
      { ...monthly, byDay: [{ nth: 1, weekday: 'SA' as const }] },
      { ...monthly, byDay: [{ nth: -1, weekday: 'FR' as const }], count: 5 },
      { ...monthly, byMonthDay: [1, 15] },
      { ...monthly, byMonthDay: [1] },
    ].map(writeRule),
  ).toEqual([
    'Every month · first Saturday',
    'Every month, 5 times · last Friday',
    'Every month · Days of the month: 1, 15',
    'Every month',
  ])
})

test('whoever changes one later date reads that the guests who are counted stay with the first', async () => {
  const elementData = { mirrorElementUUID: 'course', childList: { id: 2 } }
  const references = buildEntryReferencesExpressionForElement({ element: { uuid: 'guests' } })
  const expression = buildNumberElementValueExpression({ number: buildCountEntryReferencesExpression({ references }) })
  const elements = [
    aField('References', 'guests', { name: 'Guests', elementData }),
    aField('References', 'rooms', { name: 'Rooms', elementData }),
    aField('Number', 'count', { formulaData: { expression } }),
  ]
  const { application } = await openTestPage({ elements })
  const given = { listId: 1, ruleId: 7, sequence: 2, occurrence: anEntry('Course', {}), list: aList(), elements }
  void application.get('TavrikUiDialogService').show('VirtualOccurrenceDialog', given)
  await expect.element(page.getByText('It becomes an entry of its own')).toHaveTextContent(/original: Guests$/)
})
