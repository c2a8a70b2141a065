/*
 * Builds bare controls and entries, casts them to the full types, and checks what
 * findAnswerProblem reports for dates and how countProgress counts an address that is refused.
 */
import { expect, test } from 'vitest'
import { aField } from '../entries/testing'
import type { FormControl } from './controls'
import { countProgress, findAnswerProblem } from './demands'
import type { FormPage } from './pages'

const day = '2031-02-13'
// One hour on one day is a span of no length, so start equals end and the hour counts as missing;
// a day later the same hour will do.
test.each([
  ['a day without its hour', { date: day }, true, 'missing'],
  ['a day without its hour, where none is needed', { date: day }, false, undefined],
  ['an end before the start, without hours', { date: day, endDate: '2031-02-11' }, false, 'wrong-order'],
  [
    'one hour for both ends of a day',
    { date: `${day}T16:00`, endDate: `${day}T16:00`, hasTime: true },
    true,
    'missing',
  ],
  ['one hour for two days', { date: `${day}T16:00`, endDate: '2031-02-14T16:00', hasTime: true }, true, undefined],
])('%s', (_case, answer, required, problem) => {
  const control = { type: 'dateInput', element: { uuid: 'stay' }, showHasTime: true, required } as FormControl
  // Answers are looked up as the uuid of the field, an underscore and the name, here `stay_date`.
  const entry = Object.fromEntries(Object.entries(answer).map(([key, value]) => [`stay_${key}`, value])) as never
  expect(findAnswerProblem({ ...control, showEndDate: 'endDate' in answer }, entry)).toBe(problem)
})

test('an address that the form refuses does not count as answered', () => {
  const element = aField('Textfield', 'mail')
  const pages = [{ key: 'one', controls: [{ key: 'mail', type: 'emailInput', required: true, element }] }]
  // Text alone makes the question answered; only the refusal of `ana@exa` keeps it from being
  // counted.
  const count = (mail_text: string) =>
    countProgress(pages as unknown as FormPage[], { mail_text } as never).requiredDone
  expect([count('ana@exa'), count('ana@example.org')]).toEqual([0, 1])
})
