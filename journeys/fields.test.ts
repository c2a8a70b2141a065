/*
 * Drives the settings and tables of a list in a real browser and checks on the server what became
 * of its fields. Each test begins with `open`, which makes a workspace and one database list
 * through the API and hands back functions that ask the server anew at every call. The browser
 * acts, and the same state is then read through those functions, mostly by polling, since a change
 * can reach the server after the screen has moved on. A field is looked up by its name, but the
 * values of entries are stored under its uuid, so the tests go from name to uuid before they
 * compare.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

/**
 * Brings the list into being through the API, so a test starts at the page it is about. The result
 * holds the path for the browser and the readers for the server, both for the same list.
 */
async function open(resourceType: 'database' | 'taskList') {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const { id, shortId } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Goods', resourceType },
    { workspaceAllId },
  )
  // Fills `:listAllId` in the routes below; tests pass it on for their own requests to this list.
  const list = { listAllId: id }
  const readFields = () => ask('GET lists/:listAllId/elements', list)
  return {
    app,
    ask,
    list,
    readFields,
    path: `/c/${shortId}/goods`,
    // Gives undefined when no field has the name, which lets a test poll for a field to appear as
    // well as to go away.
    findField: async (name: string) => (await readFields()).find(field => field.name === name),
    readEntries: () => ask('POST lists/:listAllId/entries/filter', {}, list),
  }
}

/**
 * Leaves the dialog open on the given tab. The names have to match exactly, as "General" or
 * "Fields" could otherwise also find a longer label.
 */
async function openSettings(page: Page, tab: string): Promise<void> {
  await page.getByRole('main').getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Icon and settings').click()
  await page.getByRole('dialog').getByRole('button', { name: tab, exact: true }).click()
}

test('a field of every type is made with its default, shows in another window, and fills new entries', async () => {
  const { app, path, readFields, readEntries } = await open('database')
  // So wide that no column waits beyond the edge.
  const page = await app.visit(path)
  // Opened before the first field is made and never reloaded, so a column header that appears here
  // has come in from the other window.
  const beside = await app.visit(path, { viewport: { width: 3200, height: 800 } })
  const dialog = page.getByRole('dialog')
  const check = (name: RegExp) => dialog.getByRole('checkbox', { name }).check()
  /** By the name of the type, which the field keeps. */
  const defaults: [string, (() => Promise<unknown>)?][] = [
    ['Text', () => dialog.getByLabel(/^Text for new/).fill('Hello')],
    ['Number', () => dialog.getByLabel(/^Value for new/).fill('4')],
    ['Link'],
    ['Date', () => check(/present date/)],
    ['Checkbox', () => check(/begin with a tick/)],
    [
      'Labels',
      async () => {
        await dialog.getByRole('textbox', { name: 'New label' }).fill('Low')
        await page.keyboard.press('Enter')
        // Typed and not added: it is wanted all the same.
        await dialog.getByRole('textbox', { name: 'New label' }).fill('High')
        // "High" is still in the text box at this point, without Enter. That the next line finds
        // it as an option shows that it was taken over.
        await dialog.getByRole('button', { name: 'Label for new entries' }).click()
        await page.getByRole('option', { name: 'High' }).click()
      },
    ],
    ['Members', () => check(/is assigned/)],
    ['Files'],
    ['References'],
    ['Subitems'],
    ['Dependencies'],
  ]
  await openSettings(page, 'Fields')
  for (const [type, fill] of defaults) {
    // The page of the last one ends with a button of the same name, and may still be there.
    await page.getByRole('dialog', { name: 'Fields' }).waitFor()
    await dialog.getByRole('button', { name: 'Add field' }).click()
    // The name has to begin the option, and what follows may be a description. The lookahead
    // passes over a type such as "Text formula", which begins with the same word as "Text".
    await dialog.getByRole('option', { name: new RegExp(`^${type}(?! formula)`) }).click()
    // Types without a function in the table have no default to set and go straight on to the
    // second "Add field".
    await fill?.()
    await dialog.getByRole('button', { name: 'Add field' }).click()
    // Waiting here in each round ties a missing column to the type that caused it.
    await beside.getByRole('columnheader', { name: type, exact: true }).waitFor()
  }
  await page.keyboard.press('Escape')

  await beside
    .getByRole('main')
    .getByRole('button', { name: /^New entry/i })
    .first()
    .click()
  // Nothing but the title is typed. Whatever else the entry holds afterwards comes from the
  // defaults.
  await beside.keyboard.type('Milk')
  await beside.keyboard.press('Enter')
  await expect.poll(async () => (await readEntries()).length).toBe(1)
  const [entry] = (await readEntries()) as NewEntry[]
  const fields = await readFields()
  // Values lie under the uuid of the field and a key for their kind, as in `<uuid>_number`. A
  // field that is not found gives a key that starts with "undefined", and so no value.
  const value = (name: string, key: string) =>
    (entry as Record<string, unknown>)[`${fields.find(field => field.name === name)?.uuid}_${key}`]
  // Labels keep the order in which they were typed: "Low" is at 0, "High" at 1.
  const high = fields.find(({ name }) => name === 'Labels')?.elementData?.predefinedCategories?.[1]
  expect(high).toMatchObject({ name: 'High', id: expect.any(Number) })
  // The "4" from the text box has to arrive as the number 4, and labels and members as lists of
  // ids. Of the date just the beginning is compared, as the day depends on when the test runs.
  expect([
    value('Text', 'text'),
    value('Number', 'number'),
    value('Date', 'date'),
    value('Checkbox', 'checked'),
    value('Labels', 'categories'),
    value('Members', 'persons'),
  ]).toEqual(['Hello', 4, expect.stringMatching(/^\d{4}-/), true, [high?.id], [expect.any(Number)]])
})

test('after a field is added to a table, typing goes on in the framed cell', async () => {
  const { app, path, readEntries } = await open('database')
  const page = await app.visit(path)
  await page.getByRole('button', { name: 'New', exact: false }).first().waitFor()
  // The key is pressed anew in every attempt, because a press before the table listens is lost.
  // The attempts end as soon as one cell is selected.
  await expect
    .poll(async () => {
      await page.keyboard.press('ArrowDown')
      return page.locator('[role=gridcell][aria-selected=true]').count()
    })
    .toBe(1)
  await page.getByRole('main').getByRole('button', { name: 'New field' }).last().click()
  await page.keyboard.type('Price')
  await page.getByRole('button', { name: 'Add field' }).click()
  await page.getByRole('columnheader', { name: 'Price' }).waitFor()
  // Keys pressed while the dialog is still there could go to it and not to the table.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // No click comes before this. The words arrive in an entry only if the selected cell has the
  // keyboard again.
  await page.keyboard.type('Alpine cheese')
  await page.keyboard.press('Enter')
  await expect
    .poll(async () => (await readEntries()).map(({ displayString }) => displayString))
    .toContain('Alpine cheese')
})

test('new labels that are typed into a table are made by Tab, too, and the next cells get what is theirs', async () => {
  const { app, ask, list, path, findField, readEntries } = await open('database')
  // Made one after the other, not at once, so that Room stands before Chairs, as the Tab presses
  // below expect.
  for (const [name, { id }] of Object.entries({
    Room: elementcategoriesByName.Categories,
    Chairs: elementcategoriesByName.Number,
  }))
    await ask('POST lists/:listAllId/elements', [{ uuid: createUUID(), name, elementcategory: id }], list)
  const page = await app.visit(path)
  await page.getByRole('main').getByRole('button', { name: 'New entry' }).first().click()
  await page.keyboard.type('Lamp', { delay: 20 })
  // After "Lamp" the first Tab leads to a cell that gets nothing, the second to Room with "Attic",
  // the third to Chairs with "4". "Attic" is confirmed by the Tab of the next round alone.
  for (const typed of ['', 'Attic', '4']) {
    await page.keyboard.press('Tab')
    await page.keyboard.type(typed, { delay: 20 })
  }
  await page.keyboard.press('Enter')
  // Reads everything again at each attempt, as the label, the entry and its values may be stored
  // one after the other.
  const readValues = async () => {
    const [room, chairs] = [await findField('Room'), await findField('Chairs')]
    const [attic, ...others] = room?.elementData?.predefinedCategories ?? []
    const entries = (await readEntries()) as unknown as Record<string, unknown>[]
    // An entry holds a list of label ids. With one id, say 7, `String([7])` is "7" and equals the
    // id of the label; a second id would make it "7,8" and fail.
    const hasAttic = (entry: Record<string, unknown>) => String(entry[`${room?.uuid}_categories`]) === `${attic?.id}`
    return [others, ...entries.map(entry => [entry.displayString, hasAttic(entry), entry[`${chairs?.uuid}_number`]])]
  }
  // The empty list at the front says that no label besides the first was made; the single row says
  // that there is one entry.
  await expect.poll(readValues).toEqual([[], ['Lamp', true, 4]])
})

test('texts become dates, day first, and the archived field comes back with what it held', async () => {
  const { app, ask, list, path, findField, readEntries } = await open('database')
  const uuid = createUUID()
  const elementcategory = elementcategoriesByName.Textfield.id
  await ask('POST lists/:listAllId/elements', [{ uuid, name: 'Bought', elementcategory }], list)
  // The first can only be read day first, as there is no month 15. The second is valid both ways
  // and shows which was used. The third is no date at all.
  const texts = ['15/04/2019', '04/05/2019', 'soon']
  // Waiting for each request gives the entries rising ids in the order of the texts, on which the
  // sorting in `readValues` relies.
  for (const text of texts)
    await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${uuid}_text`, text) }, list)
  const page = await app.visit(path)
  const dialog = page.getByRole('dialog')

  await openSettings(page, 'Fields')
  await dialog.getByRole('button', { name: 'Bought', exact: true }).click()
  await dialog.getByRole('button', { name: 'Convert to another type' }).click()
  await dialog.getByRole('heading', { name: 'Convert “Bought”' }).waitFor()
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Day')
  await dialog.getByRole('combobox', { name: 'Type' }).selectOption('Date')
  await dialog.getByRole('combobox', { name: 'Date' }).selectOption({ index: 1 })
  await dialog.getByRole('checkbox', { name: /Archive the old field/ }).check()
  await dialog.getByRole('button', { name: 'Convert', exact: true }).click()
  // The report names the text that was left over, and the values are read after it.
  await dialog.getByText('couldn’t be converted: soon').waitFor()
  // Ticking the box does not archive yet: the old field stays until "Archive" is pressed below the
  // report of the leftovers or elsewhere in its header.
  expect(await findField('Bought')).toBeDefined()
  await dialog.getByRole('banner').getByRole('button', { name: 'Archive' }).click()
  await expect.poll(() => findField('Bought')).toBeUndefined()
  const day = await findField('Day')
  // Sorted by id, so the comparison does not depend on the order in which the server lists
  // entries. A missing value counts as null, which keeps its place in the row.
  const readValues = async (key: string) =>
    (await readEntries())
      .sort((a, b) => (a.id ?? 0) - (b.id ?? 0))
      .map(entry => (entry as unknown as Record<string, unknown>)[key] ?? null)
  // Day first, 04/05/2019 is the fourth of May. "soon" leaves the new field empty.
  expect(await readValues(`${day?.uuid}_date`)).toEqual(['2019-04-15', '2019-05-04', null])

  await dialog.getByRole('button', { name: 'Archived fields' }).click()
  await dialog.getByRole('button', { name: 'Restore Bought' }).click()
  await expect.poll(() => findField('Bought')).toBeDefined()
  // The old field has kept its uuid and its texts, "soon" included.
  expect(await readValues(`${uuid}_text`)).toEqual(texts)
})

test('what was typed into settings is kept by every way out but a refusal', async () => {
  const { app, path, findField, ask, list } = await open('database')
  const page = await app.visit(path)
  const dialog = page.getByRole('dialog')
  const button = (name: string) => dialog.getByRole('button', { name, exact: true })
  const rename = (name: string) => dialog.getByRole('textbox', { name: 'Name' }).first().fill(name)

  await openSettings(page, 'Fields')
  await button('Add field').click()
  await dialog.getByRole('option', { name: /^Labels(?! formula)/ }).click()
  for (const name of ['Low', 'High']) {
    await dialog.getByRole('textbox', { name: 'New label' }).fill(name)
    await page.keyboard.press('Enter')
  }
  await dialog.getByRole('button', { name: 'Label for new entries' }).click()
  await page.getByRole('option', { name: 'High' }).click()
  // Gone again, and with it what new entries would have begun with.
  await dialog
    .getByRole('button', { name: /^Remove/ })
    .last()
    .click()
  // Going to another tab in the middle of a new field brings up a question, and "Save" keeps the
  // field.
  await button('General').click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // "High" was the default and the last label. Removing it must empty the default too, or new
  // entries would point to a label that is gone.
  await expect.poll(() => findField('Labels')).toMatchObject({ businessData: { categories: [] } })

  await button('Fields').click()
  await button('Labels').click()
  await rename('Priority')
  // "Back" keeps the new name without asking, unlike the change of tab.
  await button('Back').click()
  await expect.poll(() => findField('Priority')).toBeDefined()
  await button('Priority').click()
  await rename('Urgency')
  // The same question as before, this time refused. "Urgency" must not be stored, which is checked
  // after the reload further down.
  await button('Activities').click()
  await page.getByRole('button', { name: 'Discard', exact: true }).click()

  await button('General').click()
  await dialog.getByRole('textbox', { name: 'Description' }).fill('What we sell')
  // Follows the typing at once, with no button in between, so the description has to survive the
  // page going away.
  await page.reload()
  await expect.poll(async () => (await ask('GET lists/:listAllId', list)).description).toBe('What we sell')
  expect(await findField('Priority')).toBeDefined()
  // The list has none yet.
  await openSettings(page, 'Fields')
  await button('Priority').click()
  await button('Group the board by it').click()
  await page.getByRole('main').getByText('Low', { exact: true }).waitFor()
  const views = await ask('GET users/me/lists/:listAllId/views', list)
  const shortId = (await findField('Priority'))?.shortId
  // The views refer to the field by its short id. The list to match has one element, so exactly
  // one view may be grouped by Priority, and it has to be a board.
  expect(views.filter(({ settings }) => settings.sortByX === shortId)).toMatchObject([{ type: viewTypes.KANBAN }])
})
