import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import type { ListView } from '#contract/views'
import { aField, anEntry } from '#shared/entries/testing'
import { decimalFormats } from '#shared/formats/numbers'
import type { FormPage } from '#shared/forms/pages'
import { findRecipients, writeConfirmation } from './confirmation'

test('markdown in a mail is read only as long as nobody has to wait for it', async () => {
  const write = async (text: string) => {
    const form = { settings: { successPage: { title: 'Thanks', text, textType: 'markdown' } } } as unknown as ListView
    return (await writeConfirmation({ form, pages: [], entry: {} as ListEntry, author: {} as User })).html
  }
  expect(await write('**Soon**')).toContain('<strong>Soon</strong>')
  expect(await write(`${'> '.repeat(100)}${'a\n'.repeat(1_900_000)}`)).toContain('&gt; &gt;')
})

test('a mail names its form, and an amount stands there as its field writes it', async () => {
  const element = aField('Number', 'budget', {
    elementData: { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } },
  })
  const controls = [{ key: 'budget', type: 'numberInput', title: 'Budget', elementId: element.id, element }]
  const { subject, text } = await writeConfirmation({
    form: { settings: {} } as unknown as ListView,
    pages: [{ key: 'page', title: 'Order a logo', controls }] as unknown as FormPage[],
    entry: anEntry('Logo', { budget_number: 5000 }),
    author: { settings: { decimalFormat: decimalFormats.DECIMAL_COMMA } } as User,
  })
  expect(text).toContain('Budget\n€ 5.000,00')
  expect(subject).toBe('Order a logo · Thank you')
})

test.each([
  ['en', { stay_date: '2027-01-05', stay_endDate: '2027-01-09' }, 'Jan 5, 2027 - Jan 9, 2027'],
  ['it', { stay_date: '2027-01-05', stay_endDate: '2027-01-09' }, '5 gen 2027 - 9 gen 2027'],
  ['en', { stay_date: '2027-01-05T10:30Z', stay_hasTime: true }, 'Jan 5, 2027 11:30 (Central European Time)'],
])('a guest from elsewhere reads the right days in a mail of a form: %s %j', async (language, values, days) => {
  const element = aField('Date', 'stay')
  const { text } = await writeConfirmation({
    form: { settings: {} } as unknown as ListView,
    pages: [
      { key: 'page', controls: [{ key: 'stay', type: 'dateInput', title: 'Stay', elementId: element.id, element }] },
    ] as unknown as FormPage[],
    entry: anEntry('Anna', values),
    author: { timezone: 'Europe/Madrid', settings: { language, dateFormat: 'MM/DD/YYYY' } } as User,
  })
  expect(text).toContain(`Stay\n${days}`)
})

test('the copy for whoever fills in a form goes to an address that they have entered, and to none that was set up', () => {
  const usual = { businessData: { text: 'Spy@example.org' } }
  const worksOut = { formulaData: { expression: {} } }
  const fields = [
    aField('Textfield', 'typed'),
    aField('Textfield', 'usual', usual),
    aField('Textfield', 'formula', worksOut),
  ]
  const controls = fields.map(element => ({ type: 'emailInput', element, sendConfirmationEmail: true }))
  const ask = (values: object) =>
    findRecipients({
      form: { settings: {} } as unknown as ListView,
      pages: [{ controls }] as unknown as FormPage[],
      entry: anEntry('Logo', values),
      author: {} as User,
    }).guests
  const spied = { usual_text: 'spy@example.org ', formula_text: 'spy@example.org' }
  expect(ask({ typed_text: 'ana@example.org', ...spied })).toEqual(['ana@example.org'])
  expect(ask({ ...spied, usual_text: 'ana@example.org' })).toEqual(['ana@example.org'])
})
