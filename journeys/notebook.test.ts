/** A notebook from its first page on: references, new titles, and files that come and go. */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openApp } from './testing'

// The steps build on one another in one signed-in page: the rename needs the page that the
// reference made, the refused title needs the one from “#brew”, and the name of the PDF needs the
// title to be back as it was.
test('a reference makes its page, a new title reaches every text in one step, and a Word file comes in', async () => {
  const app = await openApp()
  await app.signIn(app.signInSample())('POST users/me/apps', { appType: 'quillbrook' })
  const page = await app.visit('/home', { app: 'quillbrook' })
  // Looked up anew at each use, so it follows the browser from “To do” to “Roast log” without
  // being set again.
  const title = page.getByRole('heading', { level: 1 }).last()
  // Strings that match the pattern are pressed as keys, others are typed letter by letter. After
  // “Control+” it takes exactly one character: “Control+a” is pressed, whereas “Control+Enter”
  // would be typed as words. Whatever has the focus gets them.
  const type = async (...keys: string[]) => {
    for (const each of keys)
      await (/^(Enter|Escape|Control\+.)$/.test(each) ? page.keyboard.press(each) : page.keyboard.type(each))
  }

  await page.getByRole('button', { name: 'New notebook' }).click()
  await page.getByLabel('Name').fill('Roastery')
  await page.getByRole('dialog').getByRole('button', { name: 'Create' }).click()
  await page.getByRole('button', { name: 'New page' }).click()
  // Without waiting for its title to be there.
  await type('To do', 'Enter', 'Ask [[Roast log]] and #brew soon', 'Enter', 'Again #[[Roast log]](the log)')
  await page.getByRole('textbox').last().waitFor()
  await type('Escape')
  await page.getByRole('treeitem').getByRole('link', { name: 'the log' }).click()
  // “the log” is a label alone. The page behind it bears the name from the brackets, the same one
  // that the plain reference leads to.
  await expect.poll(() => title.textContent()).toBe('Roast log')

  // The pattern fits the title before and after the renaming, so one function serves both states.
  const mentions = () =>
    page
      .getByRole('complementary')
      .getByRole('link', { name: /log|diary/ })
      .allTextContents()
  await expect.poll(mentions).toEqual(['Roast log', 'the log'])
  await title.click()
  await type('Control+a', 'Roast diary', 'Escape')
  // A plain reference shows the title of its page and changes with it. The label was written out
  // by hand, so it stays.
  await expect.poll(mentions).toEqual(['Roast diary', 'the log'])
  await type('Control+z')
  await expect.poll(mentions).toEqual(['Roast log', 'the log'])
  // Read once and without polling: a single undo takes back the title together with the texts, so
  // it has to be right as soon as the mentions are.
  expect(await title.textContent()).toBe('Roast log')

  await title.click()
  // Blanks and capitals do not make it another name: the notice quotes it trimmed, and it clashes
  // with the page “brew” from the first outline.
  await type('Control+a', ' BREW ', 'Escape')
  await page.getByText('There is a page “BREW” already').waitFor()
  expect(await title.textContent()).toBe('Roast log')

  await page.getByRole('button', { name: 'New block' }).click()
  await type('/word')
  await page.getByRole('option', { name: 'Import Word file' }).click()
  await page
    .getByRole('dialog')
    .locator('input[type=file]')
    .first()
    .setInputFiles(join(import.meta.dirname, 'files/roast-log.docx'))
  const imported = page.getByRole('treeitem').filter({ hasText: 'Röstprotokoll' })
  await imported.getByRole('cell', { name: 'Sumatra' }).waitFor()
  // The text of an item takes in any list nested in it, so the first is compared by a part and the
  // others in full. This reads at once, hence the wait for the table's cell before it.
  expect(await imported.locator('li').allTextContents()).toEqual([
    expect.stringContaining('Ethiopia'),
    'Sidamo',
    'Colombia',
  ])

  await page.locator('header').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Export as PDF' }).click()
  // Listens before the click, and is not awaited yet: the download would otherwise be missed, or
  // waited for before anything starts it.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download' }).click()
  expect((await download).suggestedFilename()).toBe('Roast_log.pdf')
})

test('what is written in a notebook is found by the search, and pages open beside the table', async () => {
  const app = await openApp()
  await app.signIn(app.signInSample())('POST users/me/apps', { appType: 'quillbrook' })
  const page = await app.visit('/home', { app: 'quillbrook' })
  await page.getByRole('button', { name: 'New notebook' }).click()
  await page.getByLabel('Name').fill('Garden')
  await page.getByRole('dialog').getByRole('button', { name: 'Create' }).click()
  await page.getByRole('button', { name: 'New page' }).click()
  // Enter leads on from the title “Beds” to the first block of the outline. The reference in that
  // block makes the page “the wall”, which the table has to list further down.
  for (const words of ['Beds', 'Rhubarb beside [[the wall]]']) {
    await page.keyboard.type(words)
    await page.keyboard.press('Enter')
  }
  // A page that is left before its outline is there has no title yet.
  await page.getByRole('textbox').last().waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('link', { name: 'Garden' }).last().click()
  const rows = page.getByRole('main')
  // Shift opens the page at the side and leaves the table in the main region, where the next row
  // is then looked for.
  await rows.getByRole('link', { name: 'Beds' }).click({ modifiers: ['Shift'] })
  const beside = page.getByRole('complementary', { name: 'Beside the page' })
  await beside.getByText('Rhubarb').waitFor()
  await rows.getByRole('link', { name: 'the wall' }).first().waitFor()

  await page.getByRole('button', { name: 'Search', exact: true }).first().click()
  const search = page.getByRole('dialog')
  // The page that was written last, in its notebook.
  await search.getByRole('button', { name: /^Beds/ }).click()
  // The next search begins with a click on the page, which a dialog that is still closing could
  // catch.
  await search.waitFor({ state: 'detached' })
  await expect.poll(() => page.getByRole('heading', { level: 1 }).allTextContents()).toContain('Beds')

  await page.getByRole('button', { name: 'Search', exact: true }).first().click()
  await page.getByRole('combobox', { name: 'Search' }).fill('rhubarb')
  // The hit shows the reference as plain words without its brackets, and names the notebook it is
  // in. Choosing it opens the block itself, whose text becomes the heading.
  await page.getByRole('option', { name: /Rhubarb beside the wall.*Garden/ }).click()
  await expect
    .poll(() => page.getByRole('heading', { level: 1 }).allTextContents())
    .toContain('Rhubarb beside the wall')

  // Of the notes it would be one that hangs on no page.
  await page.getByRole('button', { name: 'New task' }).first().click()
  const dialog = page.getByRole('dialog', { name: 'New task' })
  // Typing goes to whatever has the focus, so the dialog must be ready first, and must have
  // settled on the list of tasks.
  await dialog.getByText('Tasks').waitFor()
  await page.keyboard.type('Dig')
  await dialog.getByRole('button', { name: 'Create' }).click()
  await dialog.waitFor({ state: 'detached' })
  await page.getByText('Dig').first().waitFor()
})
