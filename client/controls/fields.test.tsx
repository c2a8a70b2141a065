/*
 * Renders cells and entry lines of many field types with fixed settings and a fixed present, and
 * compares the text, classes, colours and positions that come out. How a field is edited in a line
 * is checked without rendering, by calling write and read of its view. The small helpers build a
 * field and an entry that belong together, so that a case names only what matters to it. Tests
 * that compare words set the texts before they render. The style layers are imported because some
 * tests depend on computed colours and on layout.
 */
import '../ui/styles/layers.css'
import { expect, onTestFinished, test } from 'vitest'
import { ObservableValue, setTexts } from '#client/core'
import type { EntryValueTypes, ListEntry } from '#contract/entries'
import type { Category, List, ListElement } from '#contract/lists'
import coreTexts from '#localization/en/core.json'
import modelTexts from '#localization/en/model.json'
import uiTexts from '#localization/en/ui.json'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { show } from '../core/testing'
import { EntryCellContent } from './entry-cell-content'
import type { CellContext } from './field-view'
import { fieldViewOf } from './field-views'
import { EntryLine } from './rows/entry-line'

/**
 * The present is noon in Berlin, which is one hour ahead of UTC on that day. Because it is fixed,
 * words like "Yesterday" and classes like overdue do not depend on the day on which the tests run.
 */
const context: CellContext = {
  settings: getUserSettingsWithDefaults({ dateFormat: 'DD.MM.YYYY', decimalFormat: 0 }),
  timezone: 'Europe/Berlin',
  taskData: null,
  now$: ObservableValue(Date.parse('2031-03-12T11:00:00Z')),
  // Saving resolves to null at once, so nothing rendered here waits for a server.
  save: async () => null,
}
/**
 * Each field gets the uuid 'f', and the entries below store their values under that prefix. A test
 * that puts two fields into one line has to give one of them another uuid.
 */
const element = (type: FieldTypeName, elementData: ListElement['elementData'] = {}): ListElement => ({
  id: 1,
  uuid: 'f',
  name: 'Field',
  listId: 1,
  elementcategory: elementcategoriesByName[type].id,
  elementData,
})
/**
 * Values get the prefix of the field, so { text: 'old' } becomes f_text, while the record holds
 * properties of the entry itself, such as created_at. Values are assigned last and would win over
 * a record with the same key.
 */
const entry = (values: Partial<EntryValueTypes>, record: Partial<ListEntry> = {}): ListEntry =>
  Object.assign(
    { uuid: 'e', listId: 1, sortOrder: 0 },
    record,
    Object.fromEntries(Object.entries(values).map(([key, value]) => [`f_${key}`, value])),
  )

/**
 * There is no label with the id 9 here, which is why the case that stores [2, 9, 1] expects two
 * names only.
 */
const stages = {
  predefinedCategories: [
    { id: 1, uuid: 'a', name: 'Idea', colorHex: '#439ba1' },
    { id: 2, uuid: 'b', name: 'Done', colorHex: '#34b107' },
  ],
}

// Each row holds a title, a field, an entry and the whole text of its cell. Names run together, as
// in 'DoneIdea', because textContent puts nothing between neighbouring elements. Times are given
// in UTC and expected an hour later, so 16:00 becomes 17:00. A reference without a displayString
// is expected to fall back to its id, as in 'Entry 7'.
test.each<[string, ListElement, ListEntry, string]>([
  ['a text as it stands', element('Textfield'), entry({ text: '1 < 2 **x**', textType: 'plain' }), '1 < 2 **x**'],
  [
    'paragraphs in one line',
    element('Textfield'),
    entry({ text: '<p>One</p><p>t<b>w</b>o &amp; <script>x</script></p>', textType: 'html' }),
    'One two & x',
  ],
  [
    'markdown without its marks',
    element('Textfield'),
    entry({ text: '# A **bold** _word_\n- [link](https://a.b) snake_case_name', textType: 'markdown' }),
    'A bold word link snake_case_name',
  ],
  [
    'a number as this person writes it',
    element('Number', { format: { name: 'integer' } }),
    entry({ number: 1234.5 }),
    '1.234,5',
  ],
  ['no number', element('Number'), entry({}), ''],
  ['a day', element('Date'), entry({ date: '2031-03-12', hasTime: false }), '12.03.2031'],
  [
    'a moment in the zone of the context',
    element('Date'),
    entry({ date: '2031-03-12T16:00:00.000Z', hasTime: true }),
    '12.03.2031 17:00',
  ],
  [
    'categories in their order, without those that are gone',
    element('Categories', stages),
    entry({ categories: [2, 9, 1] }),
    'DoneIdea',
  ],
  [
    'what the server noted, near today in words',
    element('Created_at'),
    entry({}, { created_at: '2031-03-11T08:05:00.000Z' }),
    'Yesterday 09:05',
  ],
  ['who did it', element('Created_by'), entry({}, { created_by_displayname: 'Mara' }), 'Mara'],
  [
    'names of other entries',
    element('References'),
    entry({
      references_sort: [
        { uuid: 'x', listId: 2, displayString: 'Logo' },
        { uuid: 'y', listId: 2, id: 7 },
      ],
    }),
    'LogoEntry 7',
  ],
])('a cell shows %s', (_case, element, entry, expected) => {
  // The texts have to be there before the cell is rendered, since the expected strings contain
  // words of the interface.
  setTexts({ ...coreTexts, ...uiTexts })
  expect(show(<EntryCellContent listElement={element} listEntry={entry} context={context} />).textContent).toBe(
    expected,
  )
})

// Seen from 12 March in the context, the three dates are the day before, the same day and the day
// after.
test.each([
  ['late', '2031-03-11', 'tavrik-date--overdue'],
  ['due today', '2031-03-12', 'tavrik-date--due-today'],
  ['to come', '2031-03-13', 'tavrik-date--upcoming'],
])('a date says that it is %s, where the field asks for it', (_case, date, expected) => {
  // Renders the same date twice in otherwise equal fields, so that the setting alone can make the
  // difference.
  const classesOf = (highlightOverdue: boolean) =>
    show(
      <EntryCellContent
        listElement={element('Date', { highlightOverdue })}
        listEntry={entry({ date })}
        context={context}
      />,
    ).querySelector('.ui-date')?.classList
  // The second value has to be false: without the setting, even a date that has passed gets no
  // such class.
  expect([classesOf(true)?.contains(expected), classesOf(false)?.contains(expected)]).toEqual([true, false])
})

// Both tasks were due on the day before the present. They differ only in the stage they are in, so
// the role of that stage has to decide.
test('of tasks in another list, only those that are not done are late', () => {
  const stage: ListElement = {
    ...element('Categories', {
      predefinedCategories: [
        { id: 1, uuid: 'a', name: 'To do', colorHex: '#439ba1', resourceRole: 'todo' },
        { id: 2, uuid: 'b', name: 'Done', colorHex: '#34b107', resourceRole: 'done' },
      ],
    }),
    resourceRole: 'stage',
  }
  // The uuid 'due' comes after the spread and replaces 'f'. The date is therefore read from
  // due_date, while the stage stays in f_categories.
  const due: ListElement = { ...element('Date', { highlightOverdue: true }), uuid: 'due', resourceRole: 'dueDate' }
  const isLate = (stageId: number) => {
    const task: ListEntry = Object.assign(entry({ categories: [stageId] }), { due_date: '2031-03-11' })
    // The cast stands in for a whole list. A line that starts to read more than id and
    // resourceType would find undefined here, and the compiler would not say so.
    const list = { id: 1, resourceType: 'project' } as List
    const line = show(<EntryLine entry={task} list={list} elements={[stage, due]} context={context} />)
    return line.querySelector('.ui-date')?.classList.contains('tavrik-date--overdue')
  }
  expect([isLate(1), isLate(2)]).toEqual([true, false])
})

test('a kept reference to an archived entry is told from the others', () => {
  setTexts({ ...coreTexts, ...uiTexts, ...modelTexts })
  const references_sort = [
    { uuid: 'x', listId: 2, displayString: 'Here' },
    { uuid: 'y', listId: 2, displayString: 'Gone', deprecated_at: '2031-03-11T08:05:00.000Z' },
  ]
  // Both references are rendered in one cell, so that they share the same surroundings and
  // inherited styles.
  const cell = show(
    <EntryCellContent listElement={element('References')} listEntry={entry({ references_sort })} context={context} />,
  )
  // Relies on the items standing in the order of references_sort. The cast only satisfies the
  // compiler: with fewer than two items, reading title below would throw.
  const [here, gone] = [...cell.querySelectorAll<HTMLElement>('.tavrik-reference-item')] as [HTMLElement, HTMLElement]
  expect([here.title, gone.title]).toEqual(['', 'Archived'])
  // The two colours are compared with each other and not with a fixed value, so the palette can
  // change without breaking this.
  expect(getComputedStyle(gone).color).not.toBe(getComputedStyle(here).color)
  // Here the entry of the line is itself archived, not one that it refers to.
  const lineOf = (record: Partial<ListEntry>) =>
    show(<EntryLine entry={entry({}, record)} list={null} elements={[]} context={context} />).textContent
  // The word is searched for within the text, because a line shows more than this mark.
  expect(
    [lineOf({}), lineOf({ deprecated_at: '2031-03-11T08:05:00.000Z' })].map(line => /Archived/.test(line ?? '')),
  ).toEqual([false, true])
})

// Checks real positions, so it needs an environment that lays out the page with the styles
// applied.
test('on a phone the buttons of a line stay beside its name, however long its label is', () => {
  const phone = ['tavrik-mobile', 'tavrik-mobile-phone']
  document.body.classList.add(...phone)
  // Registered before anything can fail, so the classes leave the body even after a failed
  // expectation. Otherwise the tests that follow would be laid out as on a phone.
  onTestFinished(() => document.body.classList.remove(...phone))
  const kind = element('Categories', {
    predefinedCategories: [{ uuid: 'a', id: 1, name: 'Moving head with a case for the van' }] as Category[],
  })
  // The wrapper fixes the width at 360 pixels, and the label is long enough to compete with the
  // name and the button for that space.
  const line = show(
    <div style={{ width: 360 }}>
      <EntryLine
        entry={entry({ categories: [1] }, { displayString: 'L-0013' })}
        list={null}
        elements={[kind]}
        context={context}
        tools={<button type="button">x</button>}
      />
    </div>,
  )
  const boxOf = (selector: string) => line.querySelector(selector)?.getBoundingClientRect() as DOMRect
  // The selector for the tools looks at the end of the whole class attribute, so it finds them
  // only while their class is the last one on the element.
  const [name, tools, label] = ['h3', '[class$=tools]', '.ui-chip'].map(boxOf) as [DOMRect, DOMRect, DOMRect]
  // Tools that begin above the bottom of the name share its row. The label has to begin at or
  // below that bottom, and its right edge may not leave the article.
  expect(tools.top).toBeLessThan(name.bottom)
  expect(label.top).toBeGreaterThanOrEqual(name.bottom)
  expect(label.right).toBeLessThanOrEqual(boxOf('article').right)
})

test('only safe addresses become links, and people need not type the beginning of one', () => {
  // Reads the attribute as it was written, not the address a browser would resolve it to. Null
  // means that an anchor was drawn without href; with no anchor the result would be undefined,
  // which toEqual tells apart from null.
  const hrefOf = (link: string) =>
    show(<EntryCellContent listElement={element('Link')} listEntry={entry({ link })} context={context} />)
      .querySelector('a')
      ?.getAttribute('href')
  expect(
    ['example.org/a', 'http://a.b', 'mara@example.org', 'javascript:alert(1)', ' java\nscript:alert(1)'].map(hrefOf),
  ).toEqual(['https://example.org/a', 'http://a.b', 'mailto:mara@example.org', null, null])
})

// After the title come the type, the stored values, the key that opened the line, the text it then
// shows, the text finally typed and what is to be saved. Without a key the stored value is shown,
// so 1.5 appears as '1,5'. Typing '1,50' gives 1.5 again, and the expected null means that nothing
// is to be saved. An emptied link, however, is saved as null under its own key.
test.each<[string, FieldTypeName, Partial<EntryValueTypes>, string | undefined, string, string, unknown]>([
  ['a letter begins a text anew', 'Textfield', { text: 'old' }, 'x', 'x', 'xy', { f_text: 'xy' }],
  ['a letter goes on with a link', 'Link', { link: 'a.b' }, '/', 'a.b/', '', { f_link: null }],
  ['a digit begins a number anew', 'Number', { number: 5 }, '7', '7', '7,25', { f_number: 7.25 }],
  ['a letter empties it', 'Number', { number: 5 }, 'x', '', '', { f_number: null }],
  ['what stays the same is not saved', 'Number', { number: 1.5 }, undefined, '1,5', '1,50', null],
  ['a point will do where a comma is usual', 'Number', { number: 5 }, '8', '8', '8.5', { f_number: 8.5 }],
  ['an amount may come with its sign', 'Number', { number: 5 }, '1', '1', '1.250,50 €', { f_number: 1250.5 }],
])('%s', (_case, type, values, initialInput, shown, typed, saved) => {
  const settings = { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } }
  const props = { entry: entry(values), element: element(type, type === 'Number' ? settings : {}), context }
  const { line } = fieldViewOf(props.element)
  // The two calls do not depend on each other: read gets the typed text from the table, not what
  // write returned.
  expect([line?.write(props, initialInput), line?.read(typed, props)]).toEqual([shown, saved])
})

// The yen has no decimals, so a comma or a point in such an amount can only group thousands, and
// '¥1,250' is 1250. With euros the comma keeps its usual meaning for this person, and '1,250' is
// 1.25.
test.each([
  ['JPY', '¥1,250', 1250],
  ['JPY', '1.250.000円', 1_250_000],
  ['EUR', '1,250', 1.25],
])('somebody with a decimal comma who types an amount of %s as %s means %d', (code, typed, number) => {
  const settings = { format: { name: 'currency' }, currencyFormat: { code } }
  const props = { entry: entry({}), element: element('Number', settings), context }
  expect(fieldViewOf(props.element).line?.read(typed, props)).toEqual({ f_number: number })
})

// The minutes count as a fraction of an hour: 6 + 30 / 60 is 6.5. Apart from its name the field is
// a Number without settings.
test('six and a half hours can be typed as a clock shows them', () => {
  const hours = { ...element('Number'), name: 'Hours' }
  const props = { entry: entry({}), element: hours, context }
  expect(fieldViewOf(hours).line?.read('6:30', props)).toEqual({ f_number: 6.5 })
})

test('every type of field has a file that shows it', () => {
  const names = Object.keys(elementcategoriesByName) as FieldTypeName[]
  // A type without a view gets the question mark from fieldViewOf, so the icon gives it away.
  // Comparing names instead of a count makes a failure list the types that still need a view.
  expect(names.filter(name => fieldViewOf(element(name)).iconClassNames === 'fa fa-question')).toEqual([])
})
