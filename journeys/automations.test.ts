/*
 * Sets up automations, by hand in the page or through the API, and checks what they do to the
 * entries of a list. `open` makes a workspace and a list over the API, visits that list and
 * returns the page together with `ask`, so a test can act on one side and read on the other.
 * `press` and `choose` carry most of the clicks. The rule has to be in place before the entry that
 * sets it off is made, and since its effects come some time after that entry, they are polled for.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { archive, constant, whenCreatedIn } from '#shared/automations/testing'
import { activityTypes } from '#shared/constants/data-model/activities'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

async function open() {
  const app = await openApp()
  const ask = app.signIn()
  const organizationId = (await ask('GET auth/currentuser')).organizationId as number
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const made = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Goods', resourceType: 'taskList' },
    { workspaceAllId },
  )
  const list = { listAllId: made.id }
  const fields = await ask('GET lists/:listAllId/elements', list)
  // Looks in the elements fetched once above, so a field that is added to the list later is not
  // found here.
  const uuidOf = (role: string) => fields.find(({ resourceRole }) => resourceRole === role)?.uuid as string
  return {
    ask,
    workspaceAllId,
    list,
    uuidOf,
    organizationId,
    listId: made.id,
    // So wide that list, automation and step stand side by side.
    page: await app.visit(`/c/${made.shortId}/goods`, { viewport: { width: 1440, height: 900 } }),
    // A new uuid per call keeps entries apart even when they bear the same title.
    addEntry: (title: string) =>
      ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${uuidOf('title')}_text`, title) }, list),
    readEntries: () => ask('POST lists/:listAllId/entries/filter', {}, list),
  }
}
/**
 * Of several buttons with that name the last in the document counts, such as the one in a dialog
 * that was opened over the page. With a regular expression Playwright ignores `exact`.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
/**
 * Returns after the options are gone. Otherwise the next `choose` could find an option of the menu
 * that is still leaving.
 */
async function choose(page: Page, button: string, option: string | RegExp): Promise<void> {
  await press(page, button)
  await page.getByRole('option', { name: option }).click()
  // The menu leaves with an animation.
  await expect.poll(() => page.getByRole('option').count()).toBe(0)
}

test('an automation is built by mouse and keys, asks before it is given up, and works on what an earlier action made', async () => {
  const { page, ask, workspaceAllId, addEntry, readEntries, uuidOf } = await open()
  await ask('POST workspaces/:workspaceAllId/lists', { name: 'Bills', resourceType: 'taskList' }, { workspaceAllId })
  await press(page, 'Automations')
  await press(page, 'New automation')
  await press(page, /^An automation of your own/)
  // Typed at whatever has the focus, so the new automation must have put it into its name by
  // itself.
  await page.keyboard.type('Follow up')
  await choose(page, 'Choose what sets it off', /^An entry starts to match/)
  await page.getByLabel('It matches now').click()
  await page.getByRole('button', { name: 'Add term' }).click()
  // Both options may be offered at once, and Playwright refuses to click a locator with two
  // matches. Hence `first`.
  await page
    .getByRole('option', { name: 'Workload' })
    .or(page.getByRole('option', { name: 'Title' }))
    .first()
    .click()
  await page.locator('.tavrik-term').getByRole('textbox').fill('Order')
  // The term must have reached the summary before Escape closes its menu.
  await expect.poll(() => page.getByLabel('It matches now').textContent()).toContain('Order')
  await page.keyboard.press('Escape')
  await press(page, 'Save')

  await choose(page, 'Add action', /^Create an entry/)
  const title = page.getByRole('textbox', { name: 'Title' })
  await title.click()
  await page.keyboard.type('Pay for ')
  // Inserted behind the typed words, so the entry "Order 1" leads to "Pay for Order 1".
  await choose(page, 'Insert data', 'Title')
  // Its title goes along to another list.
  await choose(page, 'List', 'Bills')
  // Back to the first list, because `readEntries` reads no other.
  await choose(page, 'List', 'Goods')
  await choose(page, 'Add field', 'Due')
  await page.getByRole('group', { name: 'Due' }).getByRole('radio', { name: 'Dynamic' }).click()
  await page.getByLabel('Moved by').fill('5')
  await press(page, 'Add')

  await choose(page, 'Add action', /^Change an entry/)
  await press(page, 'Task of the trigger')
  // Points the second action at the entry which the first one makes, no longer at the one that set
  // the rule off.
  await page.getByRole('option', { name: 'Task of action 1' }).click()
  await choose(page, 'Add field', 'Notes')
  await page.getByRole('textbox', { name: 'Notes' }).click()
  await page.keyboard.type('By card')
  // Nothing of it is lost by a wrong key.
  await page.keyboard.press('Escape')
  await press(page, 'Keep editing')
  await press(page, 'Add')
  await press(page, 'Save')
  // Waits for the saved rule to be shown, since the entry below goes straight to the API and could
  // otherwise be there first.
  await page.getByText('create a task, set Notes').waitFor()

  await addEntry('Order 1')
  // Five days in milliseconds, cut to the UTC date: from 2027-05-12 it gives 2027-05-17.
  const inFiveDays = new Date(Date.now() + 5 * 86_400_000).toISOString().slice(0, 10)
  // While no such entry exists `find` gives undefined, which doesn't match either, so the poll
  // goes on until both actions have left their mark.
  await expect
    .poll(async () => (await readEntries()).find(entry => entry[`${uuidOf('title')}_text`] === 'Pay for Order 1'))
    .toMatchObject({ [`${uuidOf('dueDate')}_date`]: inFiveDays, [`${uuidOf('notes')}_text`]: 'By card' })
})

test('each run tells what became of its actions, and a rule that failed five times waits until somebody resets it', async () => {
  const { page, ask, listId, organizationId, addEntry } = await open()
  // The second action names an entry by a fresh uuid that no entry has, so it fails each time.
  // That leaves one action before the failure and one behind it.
  const actions = [
    { ...archive(), type: 'create-entry-comment-action' as const },
    archive({ type: 'entry-identifiers', listId: constant(listId), uuid: constant(createUUID()) }),
    archive(),
  ]
  const path = { organizationId, automationUUID: createUUID() }
  await ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Tidy up', trigger: whenCreatedIn(listId), actions },
    path,
  )
  // One after the other, so the failures add up in order. The fifth stops the rule, and the sixth
  // entry makes no run: five runs are expected below.
  for (const count of [1, 2, 3, 4, 5, 6]) await addEntry(`Tea ${count}`)
  await press(page, 'Automations')
  // The name includes the state, so this click also waits until the rule has been stopped.
  await page.getByRole('button', { name: /^Tidy up\s*Inactive/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Activities' }).click()
  const runs = page.getByRole('button', { name: /^Run failed/ })
  await expect.poll(() => runs.count()).toBe(5)
  await runs.first().click()
  // The steps are list items inside the list item that holds the opened run.
  const steps = page.getByRole('listitem').filter({ has: runs.first() }).getByRole('listitem')
  // The first item bears neither word. Then the comment is done, the unknown entry fails, and the
  // last action, never reached, has no result.
  await expect
    .poll(async () => (await steps.allTextContents()).map(step => /Done|Failed/.exec(step)?.[0]))
    .toEqual([undefined, 'Done', 'Failed', undefined])

  await press(page, 'Reset')
  // An entry added before the rule is active again would not be counted.
  await page.getByRole('button', { name: /^Tidy up\s*Active/ }).waitFor()
  await addEntry('Tea 7')
  // One and not six: the reset began the count anew, and "Tea 7" failed once.
  await expect
    .poll(async () => (await ask('GET organizations/:organizationId/automations/:automationUUID', path)).automation)
    .toMatchObject({ consecutiveErrorCount: 1 })
})

test('an idea on a map sets a rule off with the title that is typed for it, and one that is dropped sets off none', async () => {
  const { page, ask, list, listId, uuidOf, organizationId, readEntries } = await open()
  const elementUUID = constant(uuidOf('title'))
  const entryIdentifiers = { type: 'automation-trigger-entry' } as const
  const typed = {
    type: 'format-textfield-element-value',
    value: { type: 'entry-element-value', entryIdentifiers, elementUUID },
  }
  // Puts "Buy " before the title the entry has when the rule runs. "Soup" becomes "Buy Soup", a
  // second run would make it "Buy Buy Soup", and a run before the typing would miss "Soup".
  const text = { type: 'template', values: [constant('Buy '), typed] }
  const value = { type: 'textfield-element-value', text, textType: constant('plain') }
  const entryPrototype = { type: 'entry-prototype', elementValues: [{ elementUUID, value }] }
  await ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    {
      name: 'Shopping',
      trigger: whenCreatedIn(listId),
      actions: [{ uuid: createUUID(), type: 'update-entry-action', inputs: { entryIdentifiers, entryPrototype } }],
    },
    { organizationId, automationUUID: createUUID() },
  )
  const view = { uuid: createUUID(), name: 'Map', type: viewTypes.MINDMAP_V2, isPublic: true }
  const { shortId } = await ask('POST lists/:listAllId/views', view, list)
  await page.goto(`${page.url().split('?')[0]}?v=${shortId}`)
  await page.getByRole('region', { name: /map/i }).getByRole('button', { name: 'New task' }).click()
  // Empty, it takes no room.
  await page.locator('.tavrik-inline-edit-input').waitFor({ state: 'attached' })
  // The entry is on the server before its title is typed, and this alone must not set the rule
  // off.
  await expect.poll(async () => (await readEntries()).length).toBe(1)
  await page.keyboard.type('Soup')
  await page.keyboard.press('Enter')
  // Enter keeps "Soup" and begins a second, empty idea. Escape then drops that one.
  await expect.poll(async () => (await readEntries()).length).toBe(2)
  await page.keyboard.press('Escape')
  await expect.poll(async () => (await readEntries()).map(({ displayString }) => displayString)).toEqual(['Buy Soup'])
  const { activities } = await ask('GET organizations/:organizationId/automations/activities', { organizationId })
  // Two entries were begun, but one run is recorded, so the dropped one started none.
  expect(activities.filter(({ type }) => type === activityTypes.TYPE.AUTOMATION_RUN)).toHaveLength(1)
})
