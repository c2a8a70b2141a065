/** A form from its designer to the entries that guests make with it. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { receiveMails } from '../server/mail/testing'
import { openApp } from './testing'

/**
 * Taken from what `openApp` resolves to, so it follows when that changes.
 */
type App = Awaited<ReturnType<typeof openApp>>

/**
 * The lists are made at the same time, but `Promise.all` keeps the order of the names. Tests rely
 * on that when they take the lists apart by position.
 */
async function openLists(app: App, names: readonly string[]) {
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Studio' })).id
  const make = async (name: string) => {
    const made = { name, resourceType: 'database' }
    const { id, shortId, uuid } = await ask('POST workspaces/:workspaceAllId/lists', made, { workspaceAllId })
    const list = { listAllId: id as number }
    return {
      list,
      shortId,
      uuid,
      fields: await ask('GET lists/:listAllId/elements', list),
      // Makes a public form with the given settings and resolves to the stored view, whose
      // `shortId` goes into links and whose `uuid` lets another form refer to it.
      addForm: (settings: object) =>
        ask(
          'POST lists/:listAllId/views',
          { uuid: createUUID(), type: viewTypes.FORM, name: 'Form', isPublic: true, settings },
          list,
        ),
      readEntries: () =>
        ask('POST lists/:listAllId/entries/filter/list', {}, list).then(({ listEntries }) => listEntries),
    }
  }
  return { ask, lists: await Promise.all(names.map(make)) }
}

/** What nobody but a person can read. */
async function solveCaptcha(app: App, guest: Page): Promise<void> {
  // The picture has to be there first, so that the row read next belongs to it.
  await guest.getByRole('img', { name: 'Digits to type' }).waitFor()
  // The newest row is taken whoever asked for it, so this holds as long as no other guest gets a
  // captcha in between.
  const [newest] = app.runtime.database.prepare('SELECT solution FROM captchas ORDER BY rowid DESC').all()
  await guest.getByRole('textbox', { name: 'Solution' }).fill((newest as { solution: string }).solution)
}

test('a form is built with a rule and published; a guest fills it in across a reload, and after a refusal and a lost answer it is one entry with one mail each', async () => {
  const { mails } = await receiveMails()
  const app = await openApp()
  const { lists } = await openLists(app, ['Enquiries'])
  // The cast tells the compiler that there is a first list, which the type of an array leaves
  // open.
  const [{ shortId, addForm, readEntries }] = lists as [(typeof lists)[number]]
  const { shortId: form } = await addForm({ confirmationEmail: ['owner@example.org'] })

  const page = await app.visit(`/c/${shortId}/enquiries?v=${form}`)
  // Adds one question to the page named by `on`. `more` runs before the question is written, while
  // its text still follows the chosen field.
  async function ask(on: string, type: string, question: string, more?: () => Promise<void>): Promise<void> {
    await page.getByRole('region', { name: on }).getByRole('button', { name: 'Add question' }).click()
    await page.getByRole('dialog').getByRole('button', { name: type }).click()
    await more?.()
    await page.getByRole('textbox', { name: 'Question' }).fill(question)
    await page.getByRole('button', { name: 'Add', exact: true }).first().click()
    // Looks inside the region of that page, so a question that landed on another page is noticed.
    await page.getByRole('region', { name: on }).getByText(question).first().waitFor()
  }
  await ask('Page 1', 'Checkbox', 'Do you need boxes?')
  await page.getByRole('button', { name: 'Add page', exact: true }).click()
  await ask('Page 2', 'Number', 'How many boxes?')
  const choose = (name: string, label: string) =>
    page.getByRole('combobox', { name, exact: true }).selectOption({ label })
  await ask('Page 2', 'E-mail', 'Where do we answer?', async () => {
    await page.getByText('Send a copy of the answers to this address').click()
    // Called as its field until somebody writes the question.
    for (const [field, question] of [
      ['Title', 'Title'],
      ['New field', 'E-mail'],
    ] as const) {
      await choose('Fills the field', field)
      // Choosing another field renames the question from "Title" to "E-mail". Afterwards `ask`
      // writes the real question over it.
      await expect.poll(() => page.getByRole('textbox', { name: 'Question' }).inputValue()).toBe(question)
    }
  })
  await page.getByRole('region', { name: 'Page 2' }).getByRole('button', { name: 'Page settings' }).click()
  await page.getByRole('button', { name: 'Add rule' }).click()
  // The rule stands on the second page but depends on an answer from the first: the number is
  // asked for if the box is ticked.
  await choose('Question', 'Do you need boxes?')
  await choose('Answer', 'ticked')
  await choose('What happens', 'Show question')
  await choose('With what', 'How many boxes?')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('If Do you need boxes?').waitFor()

  await page.getByRole('button', { name: 'Publish', exact: true }).click()
  await page.getByRole('switch').click()
  // Read from the dialog as an owner would copy it. Just path and query are used later, as
  // `visitAs` is given a path.
  const link = new URL(await page.getByRole('textbox', { name: 'Link' }).inputValue())
  // Nothing but the form is open, and its owner reads so.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Share', exact: true }).click()
  await page.getByText('can add entries, but sees none').waitFor()

  // Nobody is signed in here, so the guest gets by with what the link gives.
  const guest = await app.visitAs(undefined, link.pathname + link.search)
  const next = guest.getByRole('button', { name: 'Next' })
  await guest.getByRole('textbox').fill('Ana Ribeiro')
  await next.click()
  // Waiting for a question without a rule shows that the second page has arrived. Otherwise the
  // count of 0 below would also hold on a page that is still empty.
  await guest.getByText('Where do we answer?').waitFor()
  expect(await guest.getByText('How many boxes?').count()).toBe(0)
  // Goes back by the browser, ticks the box and comes again; now the rule has to show the question
  // about the number.
  await guest.goBack()
  await guest.getByRole('checkbox').check()
  await next.click()
  await guest.getByRole('textbox', { name: 'How many boxes?' }).fill('12')
  await guest.getByRole('textbox', { name: 'Where do we answer?' }).fill('ana@example.org')
  await guest.reload()
  // After the reload the form begins at its first page again, so "Next" is needed before the kept
  // 12 can be seen.
  await next.click()
  await expect.poll(() => guest.getByRole('textbox', { name: 'How many boxes?' }).inputValue()).toBe('12')
  await solveCaptcha(app, guest)

  const submit = guest.getByRole('button', { name: 'Submit' })
  // The first attempt is refused. The guest is told so, no entry may exist, and the form must stay
  // ready to be sent again.
  app.faults.refuseNext('POST actions', 'BAD_REQUEST')
  await submit.click()
  await guest.getByText('Your answers were not sent').waitFor()
  expect(await readEntries()).toEqual([])
  // Now the answer to the request gets lost. One press has to lead to the thanks all the same, and
  // the entry must not be there twice.
  app.faults.loseNextAnswer('POST actions')
  await submit.click()
  await guest.getByText('Thank you').waitFor()
  expect((await readEntries()).map(({ displayString }) => displayString)).toEqual(['Ana Ribeiro'])
  // Polled, as mails may come after the thanks. Two addresses and no more: the copy for the guest
  // and the notice for the owner, neither sent twice.
  await expect.poll(() => mails.map(({ to }) => to).sort()).toEqual(['ana@example.org', 'owner@example.org'])
})

test('an order with two items, one of them removed again, and a file makes one of each; one that is left makes nothing', async () => {
  const app = await openApp()
  const { ask, lists } = await openLists(app, ['Orders', 'Items'])
  const [orders, items] = lists as [(typeof lists)[number], (typeof lists)[number]]
  const listOfItems = createUUID()
  const files = createUUID()
  // The caller chooses the uuid, under which the values are read at the end. Controls of a form
  // need the id, which the server gives, so that is returned.
  async function addField(
    uuid: string,
    type: 'References' | 'Files' | 'Persons',
    elementData?: object,
  ): Promise<number> {
    const field = { uuid, name: type, elementcategory: elementcategoriesByName[type].id, elementData }
    const fields = await ask('POST lists/:listAllId/elements', [field], orders.list)
    return fields.find(field => field.uuid === uuid)?.id as number
  }
  const referencesId = await addField(listOfItems, 'References', { childListUUID: items.uuid, multiple: true })
  const filesId = await addField(files, 'Files')
  const personsId = await addField(createUUID(), 'Persons')
  const titleOf = ({ fields }: typeof orders) => fields.find(({ isPrimary }) => isPrimary)?.id
  const name = (list: typeof orders, title: string) =>
    makeControl('textInput', { elementId: titleOf(list), title, required: true })
  // The form for one item belongs to the list of items. The form for orders opens it by its uuid.
  const subForm = await items.addForm({ pages: [makePage(String, { controls: [name(items, 'Which item?')] })] })
  const controls = [
    name(orders, 'Who orders?'),
    makeControl('referencesInput', {
      elementId: referencesId,
      title: 'What?',
      placeholder: 'Add an item',
      multiple: true,
      formViewUUID: subForm.uuid,
    }),
    makeControl('fileInput', { elementId: filesId, title: 'Sketch' }),
    // Guests see nobody whom they could name, and send the form all the same.
    makeControl('personsInput', { elementId: personsId, title: 'Who sees to it?', required: true }),
  ]
  const { shortId } = await orders.addForm({ captcha: 'none', pages: [makePage(String, { controls })] })
  // Both lists have to take entries from guests, as the order and its items end up in different
  // lists.
  for (const { list } of lists) await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)

  const path = `/f/${orders.shortId}/orders?v=${shortId}`
  // Fills in an order with two items and stops before it is sent, so one guest can leave and
  // another can go on.
  async function begin(): Promise<Page> {
    const guest = await app.visitAs(undefined, path)
    await guest.getByRole('textbox', { name: 'Who orders?' }).fill('Ana')
    for (const item of ['Cup', 'Plate']) {
      await guest.getByRole('button', { name: 'Add an item' }).click()
      await guest.getByRole('textbox', { name: 'Which item?' }).fill(item)
      await guest.getByRole('dialog').getByRole('button', { name: 'Submit' }).click()
      // The next round opens the same dialog again, and its fields must not be mistaken for those
      // of the one just closing.
      await guest.getByRole('dialog').waitFor({ state: 'detached' })
      await guest.getByText(item).waitFor()
    }
    return guest
  }
  const left = await begin()
  // Leaves after both items were confirmed in their own dialog. None of them may turn up as an
  // entry.
  await left.close()
  const guest = await begin()
  await guest.getByRole('button', { name: 'Remove Cup' }).click()
  const sketch = { name: 'sketch.png', mimeType: 'image/png', buffer: Buffer.from('sketch') }
  await guest.locator('input[type=file]').setInputFiles(sketch)
  // The name appears once the form has taken the file; sending waits for that.
  await guest.getByText('sketch.png').waitFor()
  await guest.getByRole('button', { name: 'Submit' }).click()
  await guest.getByText('Thank you').waitFor()

  const [[order, ...otherOrders], [item, ...otherItems]] = await Promise.all([
    orders.readEntries(),
    items.readEntries(),
  ])
  // Two guests entered four items between them. Those of the first guest and the removed Cup are
  // gone, which leaves one order and one item.
  expect([otherOrders, otherItems]).toEqual([[], []])
  expect([order?.displayString, item?.displayString]).toEqual(['Ana', 'Plate'])
  // The order has to point to the very entry made for Plate, not just to some item.
  expect(order?.[`${listOfItems}_references`]).toEqual([item?.uuid])
  expect(order?.[`${files}_filesData`]).toMatchObject([{ fileName: 'sketch.png' }])
})

test('a guest who knows the password of a timetable that hides a field still fills in the open form that asks for it', async () => {
  const app = await openApp()
  const { ask, lists } = await openLists(app, ['Lessons', 'Enquiries'])
  const [{ list, shortId, fields, addForm }, enquiries] = lists as [(typeof lists)[number], (typeof lists)[number]]
  const field = { uuid: createUUID(), name: 'Phone', elementcategory: elementcategoriesByName.Textfield.id }
  const phone = (await ask('POST lists/:listAllId/elements', [field], list)).find(({ uuid }) => uuid === field.uuid)
  const name = fields.find(({ isPrimary }) => isPrimary)
  const controls = [name, phone].map(each => makeControl('textInput', { title: each?.name, elementId: each?.id }))
  const { shortId: form } = await addForm({ pages: [makePage(String, { controls })] })
  await ask('POST lists/:listAllId/entries', { ...toValue(`${name?.uuid}_text`, 'Jumping') }, list)
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  const uuid = createUUID()
  const providerData = { name: 'Parents', password: 'open sesame 1' }
  // Whoever comes in by the password sees the entries without their phone numbers, while the form
  // asks for exactly that field.
  const elementRestrictions = { mode: 'denyList' as const, elementIds: [phone?.id as number] }
  const shown = { uuid, roleId: 'readOnlyListUser', provider: 'password' as const, providerData, elementRestrictions }
  await ask('POST lists/:listAllId/accesses', shown, list)
  const { shortId: otherForm } = await enquiries.addForm({})
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, enquiries.list)
  const way = `/f/${shortId}?v=${form}`
  const guest = await app.visitAs(undefined, way)
  // First without any password: the form is open to everybody and shows the field.
  await guest.getByRole('textbox', { name: 'Phone' }).waitFor()
  const openByAddress = () => guest.goto(`${app.url}${way}`)
  const openFromList = async () => {
    await guest.getByRole('tab', { name: 'Form' }).click()
    await guest.getByRole('link', { name: 'Open the form' }).click()
  }
  // The password is entered anew for each of the two ways, by address and from the list. Both have
  // to end at a form that still has the field.
  for (const openForm of [openByAddress, openFromList]) {
    await guest.goto(`${app.url}/unlock/${uuid}?redirect=${encodeURIComponent(`/c/${shortId}`)}`)
    await guest.getByLabel('Password', { exact: true }).fill(providerData.password)
    await guest.keyboard.press('Enter')
    // Seeing the entry shows that the password was accepted before the form is opened.
    await guest.getByText('Jumping').waitFor()
    await openForm()
    await guest.getByRole('textbox', { name: 'Phone' }).waitFor()
  }

  // The address of the timetable itself asks for the password again, also where it lies open in another tab.
  await guest.goto(`${app.url}/c/${shortId}`)
  // Waits for the password field, so calling it also checks that the password is being asked for.
  const unlock = async () => {
    await guest.getByLabel('Password', { exact: true }).fill(providerData.password)
    await guest.keyboard.press('Enter')
    await guest.getByText('Jumping').waitFor()
  }
  await unlock()
  // A tab of the same browser context shares its cookies with the first one, so what happens here
  // can affect the timetable there.
  const tab = await guest.context().newPage()
  // The form of another list must leave the timetable alone: after the reload it still shows its
  // entry without asking.
  await tab.goto(`${app.url}/f/${enquiries.shortId}?v=${otherForm}`)
  await tab.getByRole('textbox', { name: 'Title' }).waitFor()
  await guest.reload()
  await guest.getByText('Jumping').waitFor()
  // The form of the same list does the opposite. The timetable in the first tab, which is not
  // reloaded, has to ask for the password again.
  await tab.goto(`${app.url}${way}`)
  await tab.getByRole('textbox', { name: 'Phone' }).waitFor()
  await unlock()
})

test('an old link to the calendar of a list that now only takes answers says so, and leads to its form', async () => {
  const app = await openApp()
  const { ask, lists } = await openLists(app, ['Hall'])
  const [{ list, shortId, addForm }] = lists as [(typeof lists)[number]]
  const calendar = { uuid: createUUID(), type: viewTypes.CALENDAR, name: 'Bookings', isPublic: true }
  // The calendar is public, but the list is published below for adding entries alone, so a link to
  // the calendar no longer shows it.
  const { shortId: view } = await ask('POST lists/:listAllId/views', calendar, list)
  // Made without any settings of its own. This is the form that the visitor is led to.
  await addForm({})
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  const guest = await app.visitAs(undefined, `/c/${shortId}/hall?v=${view}`)
  await guest.getByText('This link leads to a view that you can’t see').waitFor()
  // As an untouched form asks for the name of the entry.
  await guest.getByRole('textbox', { name: 'Title' }).waitFor()
  // There are no entries that they could search.
  await expect.poll(() => guest.getByRole('button', { name: 'Filter' }).count()).toBe(0)
  // Read once and without polling, as the line before has already waited for the page to settle
  // without its filter.
  expect(await guest.getByRole('searchbox').count()).toBe(0)
})
