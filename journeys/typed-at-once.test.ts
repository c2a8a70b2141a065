/** Whoever writes without a pause, on a slow computer: the field that a press brings comes later than the words for it. */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

/**
 * The cases run one after the other on one page and in one list, so each begins where the one
 * before has left the screen. What they make stays and turns up in later expectations.
 */
interface Case {
  what: string
  /** The last press is the one that brings the field. */
  press(): Promise<unknown>
  /** "⎋" is Escape. What stands in 「」 is composed by an input method. */
  typed: string
  /**
   * Is polled until it gives what is expected, so it may run many times and must change nothing.
   */
  read(): Promise<unknown>
  expected: unknown
}

// One list with several views serves all cases. The processor is slowed down, and then each case
// presses something and types at once, without waiting for a field. What counts is what has
// arrived in the end, on the server or on the screen.
test('what is typed without a pause behind a press stands whole in the field that this brings', async () => {
  const app = await openApp()
  const mara = app.signIn()
  const jonas = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  await mara(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid },
    { workspaceAllId },
  )
  const { id: listAllId, shortId } = await mara(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Errands', resourceType: 'taskList' },
    { workspaceAllId },
  )
  const map = { uuid: createUUID(), name: 'Map', type: viewTypes.MINDMAP_V2 }
  const board = { uuid: createUUID(), name: 'Board', type: viewTypes.KANBAN }
  const notes = { uuid: createUUID(), name: 'Notes', type: viewTypes.WIDGETS }
  const wiki = { uuid: createUUID(), name: 'Wiki', type: viewTypes.WIKI }
  // Made before the page opens; the cases find these views by the names of their tabs.
  for (const view of [map, board, notes, wiki]) await mara('POST lists/:listAllId/views', view, { listAllId })
  const page = await app.visit(`/c/${shortId}`)
  const { keyboard } = page
  const main = page.getByRole('main')
  const openChats = page.getByRole('button', { name: 'Chats' }).first()
  await openChats.waitFor()
  const browser = await page.context().newCDPSession(page)
  // Makes the processor four times slower, and only once the page stands, so that its first
  // loading is not slowed as well.
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

  /** In every chat, the newest first. */
  const readMessages = async () => {
    const { activities } = await mara('GET users/me/activities')
    // Activities without a message fall out here, as an empty array adds nothing to the result.
    return activities.flatMap(({ message }) => message ?? [])
  }
  // Waits until the search field has the focus, so here the typing begins in a field that is
  // there. The fields that come after the choice of a person are the ones that may be late.
  const beginChat = async () => {
    await openChats.click()
    await page.getByRole('button', { name: 'New chat' }).click()
    await page.getByRole('searchbox').and(page.locator(':focus')).waitFor()
  }
  const readTitles = async () =>
    (await mara('POST lists/:listAllId/entries/filter', {}, { listAllId })).map(({ displayString }) => displayString)
  // Line breaks and runs of spaces become one space, because the dot in the expected pattern does
  // not match a line break.
  const readRow = (title: string) =>
    main
      .getByRole('row')
      .filter({ hasText: title })
      .getByRole('gridcell')
      .allInnerTexts()
      .then(cells => cells.join(' ').replace(/\s+/g, ' '))
  // Plays an input method that lets the text grow by one character at a time and then commits it.
  // For 茶碗 it sends 茶 with the caret at 1, then 茶碗 with the caret at 2, and at last inserts the
  // whole.
  const compose = async (text: string) => {
    for (let end = 1; end <= text.length; end++)
      await browser.send('Input.imeSetComposition', {
        text: text.slice(0, end),
        selectionStart: end,
        selectionEnd: end,
      })
    await browser.send('Input.insertText', { text })
  }
  // Takes one piece of a split text. Tab, Escape and composed text need calls of their own; in
  // plain text the keyboard presses Enter for a line break, and an empty piece presses nothing.
  const type = (part: string) => {
    if (part === '\t') return keyboard.press('Tab')
    if (part === '⎋') return keyboard.press('Escape')
    return part.startsWith('「') ? compose(part.slice(1, -1)) : keyboard.type(part)
  }
  // A locator looks for its element when it is used, so it can be made before there is a task
  // called Cups.
  const cups = page.getByRole('dialog', { name: 'Cups' })
  /** What the fields of that task name, such as people. */
  const readOfCups = async (key: string, name: string) => {
    const entries = await mara('POST lists/:listAllId/entries/filter', {}, { listAllId })
    const values = Object.entries(entries.find(({ displayString }) => displayString === 'Cups') ?? {})
    // The keys of an entry end in the kind of value they hold, so this gathers the names from each
    // field of that kind, in stored order. While there is no Cups, the result is empty and the
    // poll goes on.
    return values.flatMap(([field, value]) =>
      field.endsWith(key) ? (value as Record<string, unknown>[]).map(each => each[name]) : [],
    )
  }
  // Works on whichever view is open: the table in the earlier cases, and the board after "cards of
  // a column".
  const addTask = () => main.getByRole('button', { name: 'New task' }).first().click()

  // The order is part of the test. The second chat expects the message of the first below its own,
  // the search finds the Cups of an earlier case, and Cups then waits for the Plates and Forks
  // made before. Exact lists of titles stand in the early cases; later ones use arrayContaining,
  // as other tasks are there by then.
  const cases: readonly Case[] = [
    {
      what: 'a chat with whom Enter has chosen',
      press: beginChat,
      typed: `${jonas.fullname}\nCan you take the invoice?\n`,
      read: readMessages,
      expected: ['Can you take the invoice?'],
    },
    {
      what: 'a chat with whom a click has chosen',
      press: async () => {
        await beginChat()
        await page.getByRole('dialog').getByText(jonas.fullname).first().click()
      },
      typed: 'And the offer?\n',
      read: readMessages,
      expected: ['And the offer?', 'Can you take the invoice?'],
    },
    {
      what: 'a new group',
      press: async () => {
        await beginChat()
        await page.getByText('New group chat').click()
      },
      typed: 'Bakers\nHello all of you, cake at four\n',
      // The newest message comes first, so those of the two earlier chats do not matter here.
      read: async () => (await readMessages())[0],
      expected: 'Hello all of you, cake at four',
    },
    {
      what: 'one new task after the other',
      press: addTask,
      typed: 'Cups\nPlates\n',
      read: readTitles,
      expected: ['Cups', 'Plates'],
    },
    {
      what: 'the cells of a new task, most of which open a dialog',
      press: addTask,
      typed: 'Forks\tprogress\tjonas\t1/20/2131\t',
      // Read from the screen: the Tab at the end of the typed text leaves the date, and all four
      // values have to stand in the row in this order.
      read: () => readRow('Forks'),
      expected: expect.stringMatching(/Forks.*progress.*Jonas.*2131/),
    },
    {
      what: 'a new task that an input method writes, and one that is taken back',
      press: addTask,
      typed: '「茶碗」\nBins⎋',
      read: readTitles,
      expected: ['Cups', 'Plates', 'Forks', '茶碗'],
    },
    {
      what: 'ideas on the map',
      press: async () => {
        await page.getByRole('tab', { name: 'Map' }).click()
        await page.getByRole('region', { name: /map/i }).getByRole('button', { name: 'New task' }).click()
      },
      typed: 'Spoons\nBowls\n',
      read: readTitles,
      expected: expect.arrayContaining(['Spoons', 'Bowls']),
    },
    {
      what: 'cards of a column',
      press: async () => {
        await page.getByRole('tab', { name: 'Board' }).click()
        await main
          .getByRole('button', { name: /^New task in/ })
          .first()
          .click()
      },
      typed: 'Jars\nLids\n',
      read: readTitles,
      expected: expect.arrayContaining(['Jars', 'Lids']),
    },
    {
      what: 'cards of the first column',
      press: addTask,
      typed: 'Trays\nTongs\n',
      read: readTitles,
      expected: expect.arrayContaining(['Trays', 'Tongs']),
    },
    {
      what: 'the first cards of a new column',
      // The first line typed names the new column, and the two after it become its cards.
      press: () => main.getByRole('button', { name: 'Add Status' }).click(),
      typed: 'Later\nMugs\nPots\n',
      read: readTitles,
      expected: expect.arrayContaining(['Mugs', 'Pots']),
    },
    {
      what: 'the name that an action of a menu asks for',
      // "ren" and Enter choose the action in the menu, and the next line is the new name. From
      // here on the tree shows Kitchen, so later cases cannot find the list there as Errands.
      press: () => page.getByRole('treeitem', { name: 'Errands' }).click({ button: 'right' }),
      typed: 'ren\nKitchen\n',
      read: async () => (await mara('GET lists/:listAllId', { listAllId })).name,
      expected: 'Kitchen',
    },
    {
      what: 'the way to show a list',
      press: () => main.getByRole('button', { name: 'New view' }).click(),
      typed: 'cal\n',
      read: () => page.getByRole('tab', { selected: true }).allInnerTexts(),
      expected: expect.arrayContaining(['Calendar']),
    },
    {
      what: 'one new task after the other in the dialog for them',
      // The view itself can have a button of this name too; the second locator keeps to the one
      // inside the navigation.
      press: () => page.getByRole('button', { name: 'New task' }).and(page.locator('nav *')).first().click(),
      typed: 'Hooks\nNails\n',
      read: readTitles,
      expected: expect.arrayContaining(['Hooks', 'Nails']),
    },
    {
      what: 'the kind, the name and the text of what is made',
      press: () => page.getByRole('button', { name: 'Create', exact: true }).first().click(),
      typed: 'Document\nMinutes\nOpening day\nWhat we need',
      // "Document" chooses the kind and "Minutes" is the name, so just the last two lines may
      // stand as paragraphs of the text.
      read: () => page.locator('.tavrik-document__text p').allInnerTexts(),
      expected: ['Opening day', 'What we need'],
    },
    {
      what: 'the task that the search over everything finds',
      // The dialog of Cups that this opens stays open, and the next two cases work in it.
      press: () => page.getByRole('button', { name: 'Search' }).first().click(),
      typed: 'Cups\n',
      read: () => cups.count(),
      expected: 1,
    },
    {
      what: 'one person after the other',
      press: () => cups.getByRole('button', { name: 'Assign somebody' }).click(),
      typed: 'mara\njonas\n',
      // The names have to come in the order in which they were typed, which shows that the second
      // choice did not overtake the first.
      read: () => readOfCups('persons_sort', 'fullname'),
      expected: ['Mara Lindqvist', jonas.fullname],
    },
    {
      what: 'one task after the other that another one waits for',
      // Parts of titles in small letters are enough to find the tasks: "plat" for Plates and
      // "forks" for Forks.
      press: () => cups.getByRole('button', { name: 'Waits for' }).last().click(),
      typed: 'plat\nforks\n',
      read: () => readOfCups('references_sort', 'displayString'),
      expected: ['Plates', 'Forks'],
    },
    {
      what: 'a sticky note',
      press: async () => {
        // Loads the list anew, which leaves the dialog of Cups behind.
        await page.goto(`${app.url}/c/${shortId}`)
        await page.getByRole('tab', { name: 'Notes' }).click()
        await main.getByRole('button', { name: 'Add widget' }).click()
      },
      typed: 'sticky\nMilk\nand eggs',
      // What is typed into a textarea is its value and not its text content, so it is read from
      // the element. No Enter follows "and eggs"; the last words have to be there without it.
      read: () =>
        main.getByRole('textbox').evaluateAll(fields => fields.map(field => (field as HTMLTextAreaElement).value)),
      expected: expect.arrayContaining(['Milk\nand eggs']),
    },
    {
      what: 'a page of the wiki',
      press: async () => {
        await page.getByRole('tab', { name: 'Wiki' }).click()
        await main.getByRole('button', { name: 'New task' }).click()
      },
      typed: 'Opening\nWe open at nine\nand close at six',
      // The text field bears the title of the page as its name, so finding it also shows that
      // "Opening" has become the title.
      read: () => main.getByRole('textbox', { name: 'Opening' }).locator('p').allInnerTexts(),
      expected: ['We open at nine', 'and close at six'],
    },
  ]
  for (const { what, press, typed, read, expected } of cases) {
    await press()
    // The group in the pattern keeps the separators among the pieces. "「茶碗」\nBins⎋" becomes an
    // empty piece, 「茶碗」, "\nBins", ⎋ and another empty piece.
    for (const part of typed.split(/(\t|⎋|「.*?」)/)) await type(part)
    // The message names the case, as all of them fail at this one line.
    await expect.poll(read, { message: what }).toEqual(expected)
  }
})

// A row is overwritten from its title to its last cell with text, a number, references, a checkbox
// and formatted text, while the processor is slowed down.
test('what is typed without a pause over the cells of a table stands whole in each of them', async () => {
  const app = await openApp()
  const mara = app.signIn()
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  const makeList = (name: string) =>
    mara('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'database' }, { workspaceAllId })
  const [trees, goods] = [await makeList('Trees'), await makeList('Goods')]
  const addEntry = async ({ id: listAllId }: typeof goods, title: string) => {
    // The first field of a list holds the title, and its uuid is the beginning of the key under
    // which the value is stored.
    const [field] = await mara('GET lists/:listAllId/elements', { listAllId })
    await mara(
      'POST lists/:listAllId/entries',
      { uuid: createUUID(), ...toValue(`${field?.uuid}_text`, title) },
      { listAllId },
    )
  }
  // The trees have to exist before the page opens, because the typing chooses them by name.
  for (const tree of ['Acorn', 'Birch']) await addEntry(trees, tree)
  const of = { listAllId: goods.id }
  const { Number: amount, References, Checkbox, Textfield } = elementcategoriesByName
  const elementData = { childListUUID: trees.uuid, multiple: true }
  // Made one at a time and in this order, because the Tabs typed below walk over the cells in the
  // same order.
  for (const [name, { id: elementcategory }, more] of [
    ['Count', amount, {}],
    ['Trees', References, { elementData }],
    ['Done', Checkbox, {}],
    ['Memo', Textfield, { businessData: { textType: 'html' } }],
    ['End', Textfield, {}],
  ] as const)
    await mara('POST lists/:listAllId/elements', [{ uuid: createUUID(), name, elementcategory, ...more }], of)
  const fields = await mara('GET lists/:listAllId/elements', of)
  for (const title of ['Low', 'High']) await addEntry(goods, title)

  const page = await app.visit(`/c/${goods.shortId}`, { viewport: { width: 1600, height: 800 } })
  const { keyboard } = page
  const browser = await page.context().newCDPSession(page)
  const readRows = async () => {
    // Finds a value by the name of its column: the uuid of the field, an underscore and the kind
    // of value make up the key.
    const valueIn = (entry: object, name: string, key: string) =>
      (entry as Record<string, unknown>)[`${fields.find(field => field.name === name)?.uuid}_${key}`]
    const entries = await mara('POST lists/:listAllId/entries/filter', {}, of)
    return entries.map(entry => [
      entry.displayString,
      valueIn(entry, 'Count', 'number'),
      (valueIn(entry, 'Trees', 'references_sort') as { displayString: string }[]).map(tree => tree.displayString),
      valueIn(entry, 'Done', 'checked'),
      valueIn(entry, 'Memo', 'text'),
      valueIn(entry, 'End', 'text'),
    ])
  }
  // The typing begins on this cell and replaces its title, so High becomes Top.
  await page.getByRole('gridcell', { name: 'High' }).click()
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // Behind the title come its notes.
  const typed = 'Top\t\t12\tacorn\nbirch\t \tone\ntwo\tend\n'
  // The empty piece between the first two Tabs types nothing and so passes over the notes. After
  // that 12 goes to Count, two lines choose two trees, a space ticks Done, "one" and "two" become
  // paragraphs of Memo, and "end" closes the row.
  for (const part of typed.split(/(\t)/)) await (part === '\t' ? keyboard.press('Tab') : keyboard.type(part))
  // The row called Low is still there, so one matching row among them is enough.
  await expect.poll(readRows).toContainEqual(['Top', 12, ['Acorn', 'Birch'], true, '<p>one</p><p>two</p>', 'end'])
})

// Scripts that bring a field are held back, so the words typed for it have nowhere to go. Once the
// person goes elsewhere, those words have to be shown there.
test('what is typed for something that is left before its field is there is offered at once, or names its page', async () => {
  const app = await openApp()
  const mara = app.signIn()
  await mara('POST users/me/apps', { appType: 'quillbrook' })
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  const makeList = (name: string) =>
    mara('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'taskList' }, { workspaceAllId })
  const { id: listAllId, shortId } = await makeList('Errands')
  await makeList('Trees')
  const notes = { uuid: createUUID(), name: 'Notes', type: viewTypes.WIDGETS }
  await mara('POST lists/:listAllId/views', notes, { listAllId })
  // Types the choice and the words behind it in one go. The first lines close the dialog, and the
  // rest is meant for a field that does not come. Waiting for the dialog to go makes sure that the
  // choice was taken before the caller leaves.
  async function typeInDialogOf(opener: Locator, typed: string): Promise<void> {
    await opener.click()
    const dialog = opener.page().getByRole('dialog').first()
    await dialog.waitFor()
    await opener.page().keyboard.type(typed)
    await dialog.waitFor({ state: 'detached' })
  }

  const page = await app.visit(`/c/${shortId}`)
  // The code of what writes there never comes.
  for (const name of ['sticky-note', 'document-screen']) await page.route(`**/${name}-*.js`, () => {})
  const trees = page.getByRole('treeitem', { name: 'Trees' })
  await page.getByRole('tab', { name: 'Notes' }).click()
  await typeInDialogOf(page.getByRole('button', { name: 'Add widget' }), 'sticky\nMilk and eggs')
  // Leaves the note before its field is there; its words have to be on the screen next.
  await trees.click()
  await page.getByText('Milk and eggs').waitFor()
  const create = page.getByRole('button', { name: 'Create', exact: true }).first()
  await typeInDialogOf(create, 'Document\nMinutes\nOpening day')
  await trees.click()
  await page.getByText('Opening day').waitFor()

  const notebook = await app.visit('/home', { app: 'quillbrook' })
  await typeInDialogOf(notebook.getByRole('button', { name: 'New notebook' }), 'Garden\n')
  const newPage = notebook.getByRole('button', { name: 'New page' })
  await newPage.waitFor()
  // Held back before the click that needs it and never answered, so the page opens without a field
  // for its text.
  await notebook.route('**/outline-*.js', () => {})
  await newPage.click()
  await notebook.keyboard.type('Beds\nRhubarb')
  // Waits for the address of the new page, so that it is not left before it has been opened.
  await notebook.waitForURL(/\/i\//)
  await notebook.getByRole('link', { name: 'Garden' }).last().click()
  // The first line has become the name of the page, and the second, which had no field, is shown
  // as text.
  await notebook.getByRole('main').getByRole('link', { name: 'Beds' }).waitFor()
  await notebook.getByText('Rhubarb').waitFor()
})
