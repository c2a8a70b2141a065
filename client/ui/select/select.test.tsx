/*
 * Tries out choosing in a real browser, with keys and clicks, and compares what comes back.
 * `chooseOne` and `chooseSome` open a dialog, wait for its list, let the case act and return the
 * outcome, so most cases are rows of a table. Further tests show `OptionList` by itself, as over a
 * cell, where the test plays the part of the search and of the neighbouring cell. The rest look at
 * the order of groups, at keys typed before a dialog is there, and at a list that still waits for
 * its options. `start` has to run before anything is shown, as it sets the texts and the services.
 */
import '../styles/layers.css'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component, hasteMs, ObservableValue, peek, setTexts } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, painted, show } from '../../core/testing'
import type { DialogOptions } from '../dialog/dialog'
import { withDialogs } from '../dialog/testing'
import { holdTypingForNextDialog, typedInVain, typeKeys } from '../input/early-typing'
import { OptionList } from './option-list'
import { readerOf } from './options'
import { multiSelectDialog, selectDialog } from './select-dialogs'
import type { MultiSelectInput } from './tavrik-ui-multi-select.dialog'
import type { SelectInput } from './tavrik-ui-select.dialog'

interface Field {
  id: number
  name: string
}
/**
 * The names are picked for their letters: “ow” finds only Owner, “ab” finds Label and TAB, and “a”
 * finds all but Owner. Ids equal the positions, 0 to 3.
 */
const fields: Field[] = ['Label', 'Stage', 'TAB', 'Owner'].map((name, id) => ({ id, name }))
const [label, stage, tab, owner] = fields as [Field, Field, Field, Field]
const given = { options: fields, key: 'id', displayKey: 'name' } as const
/**
 * No toggle is drawn in these tests, so the body takes its place.
 */
const dropdown: DialogOptions = { mode: 'dropdown', toggleElement: document.body }

/**
 * Builds a new application on each call, so services changed by one test don't reach the next.
 * Tests that show `OptionList` directly call it for this setup and ignore the result.
 */
function start() {
  setTexts(texts)
  const application = withDialogs(pageServices())
  application.get('TavrikGlobalEventService').userPrefersReducedMotion = () => true
  return application.get('TavrikUiDialogService')
}
const settled = async () => {
  await painted()
  await drawn()
}
/**
 * Each argument is typed by a call of its own, but the page settles once, after the last. Keys
 * within one string follow each other in a single call.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await userEvent.keyboard(key)
  await settled()
}
const options = () => [...document.querySelectorAll<HTMLElement>('[role=option]')]
/**
 * The text has to match in full, and without a match nothing is clicked. `click()` on an element
 * moves neither the pointer nor the focus, unlike a real mouse.
 */
const click = async (title: string) => {
  options()
    .find(({ textContent }) => textContent === title)
    ?.click()
  await settled()
}
/**
 * Turns a rejection into text, so that an answer and a reason for leaving fit the same column of
 * expected values.
 */
const outcomeOf = (promise: Promise<unknown>) => promise.catch((reason: unknown) => `left: ${reason}`)

/**
 * Answers with the chosen option, with “left: …” and the reason, or with “open” if the dialog has
 * not answered by the end.
 */
async function chooseOne(
  more: Partial<SelectInput<Field>>,
  how: DialogOptions,
  act: (dialog: { submit(reason?: string): Promise<void> }) => Promise<unknown>,
) {
  const dialog = selectDialog<Field>(start(), { ...given, ...more } as SelectInput<Field>, how)
  let outcome: unknown = 'open'
  // Not awaited, because a dialog that stays open never settles its promise and the test would
  // hang.
  void outcomeOf(dialog.open()).then(result => (outcome = result))
  await expect.poll(() => document.querySelector('[role=listbox]')).not.toBe(null)
  await settled()
  await act(dialog)
  await settled()
  return outcome
}
const creates = { createOption: async () => ({ id: 9, name: 'New' }) }
// The columns are the name, what is added to `given`, how the dialog opens, what people do, and
// the outcome. For “lab”, Label merely begins with it while Owner is also found by exactly “Lab”,
// so Owner comes first. The option that was not made rejects with a string, which `create` turns
// into undefined; an `Error` would be thrown on.
test.each<[string, Partial<SelectInput<Field>>, DialogOptions, Parameters<typeof chooseOne>[2], unknown]>([
  ['beside a control a click answers', {}, dropdown, () => click('Stage'), stage],
  ['in front of the page it only selects', {}, {}, () => click('Stage'), 'open'],
  ['and the button answers', {}, {}, dialog => click('Stage').then(() => dialog.submit()), stage],
  [
    'what is disabled can’t be chosen',
    { isOptionDisabled: ({ name }) => name === 'Stage' },
    dropdown,
    () => click('Stage'),
    'open',
  ],
  ['nothing chosen is no answer', {}, {}, dialog => press('{Enter}').then(() => dialog.submit()), 'open'],
  [
    'but the way back is open',
    {},
    {},
    dialog => dialog.submit(reasonsToCloseDialog.backButtonClicked),
    'left: back button clicked',
  ],
  ['none may be an answer', { nullable: true, initialOption: owner }, dropdown, () => click('None'), null],
  [
    'arrows lead on from the present option',
    { initialOption: stage },
    dropdown,
    () => press('{ArrowDown}', '{Enter}'),
    tab,
  ],
  ['and round the end', { initialOption: owner }, dropdown, () => press('{ArrowDown}', '{Enter}'), label],
  [
    'typing finds the first match, however it is written',
    {},
    dropdown,
    () => press('ab', '{ArrowDown}', '{Enter}'),
    tab,
  ],
  [
    'and before it what is called just so',
    { getAlsoFoundBy: ({ name }) => (name === 'Owner' ? 'Lab' : '') },
    dropdown,
    () => press('lab', '{Enter}'),
    owner,
  ],
  ['without a search too', { showSearch: false }, dropdown, () => press('{ArrowUp}', '{Enter}'), owner],
  ['Escape leaves', { initialOption: stage }, dropdown, () => press('{Escape}'), 'left: escape key press'],
  ['a new option is chosen at once', creates, {}, () => click('Create'), { id: 9, name: 'New' }],
  [
    'unless it was not made',
    { createOption: () => Promise.reject('cancel button clicked') },
    {},
    () => click('Create'),
    'open',
  ],
])('one option: %s', async (_, more, how, act, expected) => expect(await chooseOne(more, how, act)).toEqual(expected))

/** Whoever looks before each Enter. */
const takeTime = () => {
  // The clock stands still until the test ends, so between two key presses no time passes by this
  // measure. A real reading is never below 0, which keeps this one apart from them.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(-hasteMs)
  onTestFinished(() => clock.mockRestore())
}

/**
 * Ends every case with a click outside, which answers with the selection or, if there is none to
 * take, leaves. Where the case has already answered or escaped, this comes too late to change the
 * outcome, as a promise settles once.
 */
async function chooseSome(
  more: Partial<MultiSelectInput<Field>>,
  act: (dialog: { submit(reason?: string): Promise<void>; cancel(reason?: string): Promise<void> }) => Promise<unknown>,
) {
  const dialog = multiSelectDialog<Field>(start(), { ...given, ...more } as MultiSelectInput<Field>, dropdown)
  const outcome = outcomeOf(dialog.open())
  await expect.poll(() => document.querySelector('[role=listbox]')).not.toBe(null)
  await settled()
  await act(dialog)
  await settled()
  await dialog.cancel(reasonsToCloseDialog.clickOutside)
  return outcome
}
// Answers keep the order of choosing and not that of the list: TAB was there first, then come
// Stage and Label, though Label has the lowest id.
test.each<[string, Partial<MultiSelectInput<Field>>, Parameters<typeof chooseSome>[1], unknown]>([
  [
    'a click outside takes them, in the order of the clicks',
    { initialOptions: [tab] },
    () => click('Stage').then(() => click('Label')),
    [tab, stage, label],
  ],
  ['the last one stays', { initialOptions: [tab] }, () => click('TAB'), [tab]],
  ['unless none is allowed', { initialOptions: [tab], allowEmptySelection: true }, () => click('TAB'), []],
  ['none at all is no answer', {}, async () => {}, 'left: click outside'],
  [
    'Enter takes the active one, with Ctrl it answers',
    {},
    () => press('ow', '{Enter}', '{Control>}{Enter}{/Control}'),
    [owner],
  ],
  ['Enter that is pressed twice chooses once', {}, () => press('ow', '{Enter}{Enter}'), [owner]],
  [
    'the next name can be typed after a click',
    {},
    async () => {
      // Leaves “ow” in the search, so that the click below happens in a narrowed list.
      await press('ow')
      // As the mouse leaves it.
      document.querySelector<HTMLElement>('[role=listbox]')?.focus()
      await click('Owner')
      // The click must have emptied the search and given it the focus back: “owsta” would find
      // nothing, and Stage could not be chosen.
      await press('sta', '{Enter}')
    },
    [owner, stage],
  ],
  ['Escape gives them up', { initialOptions: [tab] }, () => press('{Escape}'), 'left: escape key press'],
  [
    'a new option joins them',
    { ...creates, initialOptions: [tab] },
    () => click('Create').then(() => click('Stage')),
    [tab, { id: 9, name: 'New' }, stage],
  ],
])('several options: %s', async (_, more, act, expected) => expect(await chooseSome(more, act)).toEqual(expected))

test('Enter after a click keeps what was clicked', async () => {
  // Has to come before the dialog opens, so that the click and Enter read the same clock.
  takeTime()
  const act = () => click('Stage').then(() => press('{Enter}'))
  // If Enter toggled the option that was just clicked, Stage would be gone and only TAB left.
  expect(await chooseSome({ initialOptions: [tab] }, act)).toEqual([tab, stage])
})

test('options are indented like a tree until somebody searches, and always leave room for their words', async () => {
  const indentOf = (title: string) =>
    Number.parseInt(
      getComputedStyle(options().find(({ textContent }) => textContent === title) as HTMLElement).paddingLeft,
      10,
    )
  await chooseSome(
    { getInsetForOption: ({ name }) => (name === 'TAB' ? 20 : 900), allowEmptySelection: true },
    async () => {
      // Measured and not written down, because the limit for deep options depends on the width of
      // the list.
      const width = document.querySelector('[role=listbox]')?.clientWidth ?? 0
      // An inset of 20 becomes a padding of 32. The inset of 900 is cut so that 150 pixels remain
      // for the words.
      expect([indentOf('TAB'), indentOf('Label')]).toEqual([32, width - 150])
      await press('tab')
      // While a search is on, the inset no longer counts and the padding falls to 8.
      expect(indentOf('TAB')).toBe(8)
    },
  )
})

// The columns are the keys, the fields chosen in the end, what the next cell holds, and whether
// the keys come at once. “xy” finds nothing, so Tab chooses nothing. Escape after “la” drops that
// name, and “ow” starts afresh.
test.each([
  ['ow{Enter}', [owner], ''],
  ['ow{Enter}la{Enter}', [owner, label], ''],
  ['ow{Enter}{Escape}', [owner], ''],
  ['a{ArrowDown}{Enter}', [stage], ''],
  ['ow{Enter}{Tab}5', [owner], '5'],
  ['ow{Tab}5', [owner], '5'],
  ['xy{Tab}', [], ''],
  ['la{Escape}ow{Enter}', [owner], '', 'at once'],
] as [string, Field[], string, string?][])(
  '%s, typed over a cell before the search has answered, chooses %j, and leaves %j for the next cell',
  async (keys, expected, behind, pace) => {
    const query$ = ObservableValue('')
    // The text the options were last filtered by. While it differs from `query$` the list counts
    // as outdated, and the test alone decides when the answer arrives.
    const answered$ = ObservableValue('')
    const chosen$ = ObservableValue<readonly Field[]>([])
    // It has to be in the document, since a detached input can't take the focus.
    const nextCell = document.createElement('input')
    document.body.append(nextCell)
    onTestFinished(() => nextCell.remove())
    // Moves the focus before the choice is made, so that the “5” after Tab lands in the next cell.
    const leave = (choose: () => void) => {
      nextCell.focus()
      choose()
      return true
    }
    // `onPress` appends without looking for duplicates, so a key that is played twice would show
    // as the same field twice.
    const Search = component('search', () => () => (
      <OptionList<Field>
        choices={given}
        options={fields.filter(({ name }) => name.toLowerCase().includes(answered$.getValue()))}
        isMultiple
        hasSearch
        query$={query$}
        isOutdated={answered$.getValue() !== query$.getValue()}
        isSelected={option => chosen$.getValue().some(chosen => chosen === option)}
        onPress={option => option && chosen$.setValue([...peek(chosen$), option])}
        onCreate={() => {}}
        overCell={{ leave, close() {} }}
      />
    ))
    start()
    show(<Search />)
      .querySelector('input')
      ?.focus()
    // Splits the keys as `typeKeys` takes them: a word before “}” stays whole, other letters stand
    // alone. “la{Escape}ow{Enter}” gives l, a, Escape, o, w, Enter.
    if (pace === 'at once') await typeKeys((keys.match(/\w+(?=})|\w/g) ?? []).map(key => ({ key, shiftKey: false })))
    else await press(keys)
    await settled()
    // Enter must wait for the answer: the list still shows all four fields, and choosing now would
    // take a wrong one.
    expect(peek(chosen$)).toEqual([])
    // One round answers one query, and “ow{Enter}la{Enter}” holds two, so a single round would not
    // do.
    for (let answers = 0; answers < 3; answers++) {
      answered$.setValue(peek(query$))
      await settled()
    }
    expect([peek(chosen$), nextCell.value]).toEqual([expected, behind])
  },
)

// The columns are the keys, whether several are allowed, what remains chosen, and whether the cell
// closes. Typing the name of a chosen option and pressing Enter keeps it, but going to it with the
// arrows and pressing Enter takes it away. With the search emptied again, Enter closes as if
// nothing had been typed.
test.each([
  ['ow{Enter}', true, [owner], false],
  ['ow{Enter}', false, [owner], true],
  ['{Enter}', true, [owner], true],
  ['{Enter}', false, [owner], true],
  ['ow{Enter}{Enter}', true, [owner], true],
  ['ow{Backspace}{Backspace}{Enter}', true, [owner], true],
  ['{ArrowDown}{ArrowUp}{Enter}', true, [], false],
])(
  '%s over a cell, several allowed: %s, where the last one stands already, leaves %j',
  async (keys, isMultiple, left, closes) => {
    const chosen$ = ObservableValue<readonly Field[]>([owner])
    const close = vi.fn()
    // Here `onPress` can only take away, so a press that should not have happened shows as an
    // empty list.
    const Cell = component('cell', () => () => (
      <OptionList<Field>
        choices={given}
        options={fields}
        isMultiple={isMultiple}
        hasSearch
        isSelected={option => chosen$.getValue().some(chosen => chosen === option)}
        onPress={option => chosen$.setValue(peek(chosen$).filter(chosen => chosen !== option))}
        onCreate={() => {}}
        overCell={{ leave: () => false, close }}
      />
    ))
    start()
    // Otherwise the second Enter of “ow{Enter}{Enter}” could pass for one pressed twice, which
    // chooses once, and the cell would stay open.
    takeTime()
    show(<Cell />)
      .querySelector('input')
      ?.focus()
    await press(keys)
    expect([peek(chosen$), close.mock.calls.length > 0]).toEqual([left, closes])
  },
)

/** `steps`: how many promises it takes until the chosen list has given the focus back. */
test.each([0, 2, 4, 30])(
  'what is played behind the only choice of a cell stays in its order, left after %i steps',
  async steps => {
    const chosen = vi.fn()
    const cell = document.createElement('input')
    document.body.append(cell)
    onTestFinished(() => cell.remove())
    // Every `await undefined` puts the focus off by one turn of the promise queue. With 0 steps
    // the cell has it before `choose` returns; with 30 the keys behind the choice have to wait.
    const choose = async (option: Field | null) => {
      chosen(option)
      for (let step = 0; step < steps; step++) await undefined
      cell.focus()
    }
    start()
    show(
      <OptionList<Field>
        choices={given}
        options={fields}
        hasSearch
        isSelected={() => false}
        onPress={choose}
        onCreate={() => {}}
        overCell={{ leave: () => false, close() {} }}
      />,
    )
      .querySelector('input')
      ?.focus()
    // Spreading a string gives single letters, while “Enter” stays one key.
    await typeKeys([...'ow', 'Enter', ...'amira'].map(key => ({ key, shiftKey: false })))
    // Waits for the number of letters and not for the word, so that a wrong order fails below,
    // where the text itself is compared.
    await expect.poll(() => cell.value).toHaveLength('amira'.length)
    // One call with one argument, Owner: the letters behind Enter have chosen nothing more.
    expect([chosen.mock.calls, cell.value]).toEqual([[[owner]], 'amira'])
  },
)

test('groups with numbers come first, in their order', () => {
  // `options` may be empty, as `groupsOf` gets its own list.
  const { groupsOf } = readerOf<{ of: string | number | null }>({
    options: [],
    key: 'of',
    displayKey: 'of',
    groupBy: 'of',
  })
  // Number keys rise, 3, 7, 12, and both threes share a group. The others keep the order in which
  // they appear, and null becomes the group “null”.
  expect(
    groupsOf([12, 'b', 3, null, 7, 'a', 3].map(of => ({ of }))).map(([group, { length }]) => [group, length]),
  ).toEqual([
    ['3', 2],
    ['7', 1],
    ['12', 1],
    ['b', 1],
    ['null', 1],
    ['a', 1],
  ])
})

test('what is typed before the options are there chooses among them, and a name too many is offered', async () => {
  const dialogs = start()
  // Listens before anything is typed, so that the event can't be missed.
  const offered = new Promise(resolve => addEventListener(typedInVain, resolve, { once: true }))
  // Must come before the keys, which would otherwise go to the page, where no dialog is open yet.
  holdTypingForNextDialog()
  await userEvent.keyboard('ow{Enter}sta{Enter}')
  // “ow{Enter}” already answers a dialog for one option, so “sta” is left over.
  expect(await selectDialog<Field>(dialogs, { ...given, showSearch: true }, dropdown).open()).toEqual(owner)
  expect(await offered).toMatchObject({ detail: 'sta' })
})

test('several names that are typed before the options are there choose one each', async () => {
  const dialogs = start()
  holdTypingForNextDialog()
  // “a” finds Label, Stage and TAB, in this order; the arrow leads from Label to Stage.
  await userEvent.keyboard('ow{Enter}a{ArrowDown}{Enter}')
  const dialog = multiSelectDialog<Field>(dialogs, { ...given, showSearch: true } as MultiSelectInput<Field>, dropdown)
  const outcome = outcomeOf(dialog.open())
  // The search still shows what the last name finds.
  await expect.poll(() => document.querySelector('[role=option][aria-selected=true]')?.textContent).toContain('Stage')
  await dialog.cancel(reasonsToCloseDialog.clickOutside)
  expect(await outcome).toEqual([owner, stage])
})

test('until the first options are there, nothing else takes the click that is meant for one of them', async () => {
  const options$ = ObservableValue<readonly Field[]>([])
  const query$ = ObservableValue('')
  // `createOption` is never called here. Being given is enough to add “Invite” as one more option.
  const People = component('people', () => () => (
    <OptionList<Field>
      choices={{ ...given, createOption: () => Promise.reject(), createButtonText: 'Invite' }}
      options={options$.getValue()}
      query$={query$}
      isSearching={!options$.getValue().length}
      isSelected={() => false}
      onPress={() => {}}
      onCreate={() => {}}
    />
  ))
  start()
  const list = show(<People />)
  const count = () => list.querySelectorAll('[role=option]').length
  // “Invite” needs no search result and could be drawn at once, but would then lie where the first
  // person is about to appear.
  expect(count()).toBe(0)
  options$.setValue(fields)
  // The four fields and “Invite” make five. It polls, since the list is drawn anew only some time
  // after the value changes.
  await expect.poll(count).toBe(fields.length + 1)
})
