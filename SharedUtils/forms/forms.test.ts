/*
 * Runs the rules of a form on small forms built in memory: what is asked, where a page leads,
 * which answers are refused, and how rules follow when a form is edited. Small helpers make
 * fields, questions, rules and pages, and each entry is keyed by the uuids of those fields.
 * Several tests share the same `pages`, so they rely on edits giving new pages and leaving these
 * as they are. The polyfill comes first because modules are evaluated in the order of their
 * imports.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { toValue } from '../entries/rules'
import { compileFilter } from '../filters/filter-entries'
import { findNextStep, findVisibleControls, makeDuplicateFilter, openRules } from './answers'
import { findChosenOptions } from './choices'
import { fillMailText, fillMailTitle } from './confirmation-mail'
import { checkAnswers } from './demands'
import { changePage, followAnswers, isTested, moveControl, removeControl } from './editing'
import { type FormPage, type FormRule, makeControl, makePage, type RuleAction } from './pages'
import { cleanRules, makeFilter, makeTerm, readCondition } from './rules'
import { findTextProblem, measureText } from './texts'

/**
 * The uuid must hold no underscore: checkAnswers takes what stands before the first one in a key
 * as the field, so `field-2_number` belongs to `field-2`.
 */
const field = (id: number, type: FieldTypeName) =>
  ({ id, uuid: `field-${id}`, name: type, elementcategory: elementcategoriesByName[type].id }) as ListElement
const fields = { name: field(1, 'Textfield'), count: field(2, 'Number'), boxes: field(3, 'Checkbox') }
const ask = (key: string, type: string, element: ListElement) =>
  makeControl(type, { key, elementId: element.id, element })
const name = ask('name', 'textInput', fields.name)
const count = ask('count', 'numberInput', fields.count)
const boxes = ask('boxes', 'checkboxInput', fields.boxes)

/**
 * The key is made of action and value only, so two rules of one page can share it, as those for
 * "Fetched" do further down.
 */
const rule = (action: RuleAction, element: ListElement, modus: string, value: string | number): FormRule => ({
  key: `${action.type} ${value}`,
  action,
  filter: makeFilter('AND', [makeTerm(element, { modus: modus as 'equals', negated: false, value })]),
})
/**
 * Has a name of its own because a later test looks for this very object after a move; a copy would
 * not be found by `includes`.
 */
const showsCount = rule({ type: 'showControl', targetControlKey: 'count' }, fields.boxes, 'equals', 'selected')
const page = (key: string, given: Partial<FormPage>) => makePage(String, { key, ...given })
const pages = [
  page('a', {
    controls: [name, boxes, count],
    conditionalLogic: [
      showsCount,
      rule({ type: 'pageTransition', targetPageKey: 'c' }, fields.count, 'greaterOrEqual', 10),
      rule({ type: 'submitForm' }, fields.name, 'isEmpty', ''),
    ],
  }),
  page('b', { controls: [] }),
  page('c', { controls: [] }),
]

// The box brings up the count. A count of 9 stays under the limit of 10 and leads to the next
// page, b; 10 skips it for c. Without a name the form is submitted at once.
test.each([
  ['nothing', {}, 'name boxes', 'submit'],
  ['a name', { name: 'Ana' }, 'name boxes', 'b'],
  ['few boxes', { name: 'Ana', boxes: true, count: 9 }, 'name boxes count', 'b'],
  ['many boxes', { name: 'Ana', boxes: true, count: 10 }, 'name boxes count', 'c'],
] as const)('with %s given, the page asks and leads on as its rules say', (_, given, asked, next) => {
  // What a case leaves out is stored as an empty answer. For the boxes the mere presence of the
  // name counts as ticked.
  const entry: NewEntry = {
    ...toValue('field-1_text', 'name' in given ? given.name : ''),
    ...toValue('field-2_number', 'count' in given ? given.count : null),
    ...toValue('field-3_checked', 'boxes' in given),
  }
  const [first] = pages as [FormPage]
  const holds = openRules(pages, entry)
  const step = findNextStep(first, pages, holds)
  expect([
    findVisibleControls(first, holds)
      .map(({ key }) => key)
      .join(' '),
    step.type === 'page' ? step.page.key : 'submit',
  ]).toEqual([asked, next])
})

// A count of 3 leads through the second page, 12 goes past it, so its required notes are not
// missed. In the last case the ticked box would show the notes, but it is asked only on the last
// page: nobody can tell whether they were seen, so they are not demanded either.
test.each([
  ['on the way there', { count: 3 }, 'name'],
  ['on a page that was left out', { name: 'Ana', count: 12 }, ''],
  ['behind a rule that could not hold yet when they came by', { name: 'Ana', count: 3, boxes: true }, ''],
])('an answer that is missing %s', (_, given, missing) => {
  const required = (control: FormPage['controls'][number]) => ({ ...control, required: true })
  const asked = [
    page('first', {
      controls: [required(name), count],
      conditionalLogic: [rule({ type: 'pageTransition', targetPageKey: 'last' }, fields.count, 'greaterOrEqual', 10)],
    }),
    page('second', {
      controls: [required(ask('notes', 'textInput', field(4, 'Textfield')))],
      conditionalLogic: [rule({ type: 'showControl', targetControlKey: 'notes' }, fields.boxes, 'equals', 'selected')],
    }),
    page('last', { controls: [boxes] }),
  ]
  const entry: NewEntry = {
    ...toValue('field-1_text', 'name' in given ? given.name : ''),
    ...toValue('field-2_number', given.count),
    ...toValue('field-3_checked', 'boxes' in given),
  }
  expect(
    checkAnswers(asked, entry)
      .wrong.map(({ key }) => key)
      .join(),
  ).toBe(missing)
})

test('a question for a file takes several only where it says so', () => {
  const files = field(5, 'Files')
  const findProblems = (multiple: boolean, count: number) => {
    // `multiple` has to come last to replace what the question already has.
    const question = { ...ask('files', 'fileInput', files), multiple }
    const entry = toValue(
      'field-5_files',
      Array.from({ length: count }, (_, id) => id),
    ) as NewEntry
    return checkAnswers([page('a', { controls: [question] })], entry).wrong.map(({ problem }) => problem)
  }
  expect([findProblems(false, 1), findProblems(false, 2), findProblems(true, 2)]).toEqual([[], ['too-many'], []])
})

// Answers are joined by a comma, which one option contains itself: "Yes, please" must be read as
// option 1, not as "Yes" and an unknown rest. An option given twice and an unknown one both make
// the whole text undefined, which a question without custom options reports as not offered.
test.each([
  ['Yes, please', '1'],
  ['No, Yes, please', '2 1'],
  ['Yes, please, Yes, please', undefined],
  ['Perhaps', undefined],
])('the options of which "%s" is made are %s', (text, keys) => {
  const options = ['Yes', 'Yes, please', 'No'].map((value, key) => ({ key: String(key), title: value, value }))
  expect(
    findChosenOptions(text, options)
      ?.map(({ key }) => key)
      .join(' '),
  ).toBe(keys)
})

test('a question takes the rules that show it to another page, and into nothing; one that a rule asks for is known', () => {
  const [from, to] = pages as [FormPage, FormPage]
  // No `before` puts the question first on page b. The rule that shows it goes along, while the
  // page transition that asks for the count stays on a, since it targets a page.
  const moved = moveControl(pages, { control: count, from, to, before: undefined })
  expect(moved.map(({ controls }) => controls.length)).toEqual([2, 1, 0])
  expect(moved.map(({ conditionalLogic = [] }) => conditionalLogic.includes(showsCount))).toEqual([false, true, false])
  expect(removeControl(moved, count)[1]).toMatchObject({ controls: [], conditionalLogic: [] })
  // After the move the only rule about the boxes stands on b, so emptying the rules of b leaves
  // them untested.
  expect([
    isTested(moved, boxes),
    isTested(
      changePage(moved, to, () => ({ conditionalLogic: [] })),
      boxes,
    ),
  ]).toEqual([true, false])
})

test('a rule keeps what it compares with however it compares, and drops what is asked no more', () => {
  for (const modus of ['lessOrEqual', 'greaterOrEqual', 'equals'] as const) {
    const condition = { modus, negated: true, value: 4 }
    expect(readCondition(makeTerm(fields.count, condition), fields.count)).toEqual(condition)
  }
  // The only term asked for the boxes, which are gone. The rule itself stays, with an empty
  // filter.
  const [cleaned] = cleanRules([showsCount], removeControl(pages, boxes))
  expect(cleaned?.filter).toEqual(makeFilter('AND', []))
})

test('a rule that asks for an answer keeps asking for it when that is reworded, also where two change places', () => {
  // The keys stay the same while the words change; by them followAnswers finds the new words of an
  // option.
  const way = (fetched: string, brought: string) => ({
    ...ask('way', 'multipleChoiceTextInput', fields.name),
    options: Object.entries({ fetched, brought }).map(([key, title]) => ({ key, title, value: title })),
  })
  const asking = (element: ListElement, value: string) => rule({ type: 'submitForm' }, element, 'contains', value)
  const textsOf = (all: readonly FormPage[]) =>
    all[0]?.conditionalLogic?.map(({ filter }) => filter.AND?.TERMS?.[0]?.text)
  const before = way('Fetched', 'Brought')
  const conditionalLogic = [
    asking(fields.name, 'Fetched'),
    asking(fields.name, 'Else'),
    asking(fields.boxes, 'Fetched'),
  ]
  const form = [page('a', { controls: [before], conditionalLogic })]
  expect(textsOf(followAnswers(form, before, way('In the shop', 'Brought')))).toEqual([
    'In the shop',
    'Else',
    undefined,
  ])
  // Each term is looked up once among the old words. Replacing one word after the other would turn
  // "Fetched" into "Brought" and back again.
  expect(textsOf(followAnswers(form, before, way('Brought', 'Fetched')))).toEqual(['Brought', 'Else', undefined])
  expect(followAnswers(form, before, before)).toEqual(form)
})

test('a text is as long as people count, and one of any size is counted while its sender waits', () => {
  const lengthOf = (text: string) => measureText(text, 'plain')
  const family = '👩‍👩‍👧'
  // Counted is what a reader sees as one character: the family is three emoji with joiners, an e
  // with its accent is two code points, and 201 thumbs have a `length` of 402.
  expect([family.repeat(300), `a${'e\u0301'.repeat(500)}`, '👍'.repeat(201), ''].map(lengthOf)).toEqual([
    300, 501, 201, 0,
  ])
  const limited = makeControl('textInput', { maxLength: 50_000 })
  // 400,000 characters against a limit of 50,000. No time is measured here; slow counting would
  // show only as a test that runs out of time.
  expect(findTextProblem(limited, 'é<'.repeat(200_000), 'plain')).toBe('too-long')
})

test('a mail about a form is written while its sender waits, whoever has designed it, and does not grow without end', () => {
  const contents = {
    successTitle: 'Thanks',
    successHtml: 'Thanks'.repeat(10_000),
    summary: { html: '', plain: '' },
    answers: new Map([['How many', '5']]),
  }
  // Blanks around a name do not matter, and an unknown name stays in the text, though without its
  // blanks.
  expect(fillMailTitle('{{ How many }}, {{How many}}, {{ Else }}', contents)).toBe('5, 5, {{Else}}')
  // Braces that never close, followed by many blanks, make a careless pattern try again from every
  // blank.
  const open = `{{${' '.repeat(100_000)}`
  expect(fillMailText(open, contents)).toBe(open)
  // Filled in everywhere, 60,000 characters times 5000 would make 300 million.
  expect(fillMailText('{{SuccessPageContent}}'.repeat(5000), contents).length).toBeLessThan(3_000_000)
})

// All three mean 11 March in New York: 02:00 UTC on the 12th is still 22:00 on the 11th there.
// Comparing the days in UTC would take the last one for the 12th.
test.each(['2031-03-11', '2031-03-11T18:00:00.000Z', '2031-03-12T02:00:00.000Z'])(
  'an entry of the same day as the answer %s may be its duplicate',
  date => {
    const due = field(4, 'Date')
    const asked = [page('a', { controls: [ask('due', 'dateInput', due)] })]
    const timezone = 'America/New_York'
    const filter = makeDuplicateFilter(asked, toValue(`${due.uuid}_date`, date), null, timezone)
    const isMet = compileFilter(filter, { listElementsByUuid: { [due.uuid]: due }, currentUser: { id: 7, timezone } })
    const meets = (day: string) => isMet(toValue(`${due.uuid}_date`, day))
    expect([date, '2031-03-10', '2031-03-12'].map(meets)).toEqual([true, false, false])
  },
)
