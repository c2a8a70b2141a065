/*
 * Drives the dialogs for creating, changing, converting and archiving fields in a real browser
 * page. A test seeds a page with lists, fields, accesses or automations, opens a dialog or
 * component, acts with mouse and keyboard, and checks the visible texts or what was dispatched to
 * the store. Dialogs are opened without awaiting them, since their promise settles when they
 * close, and a rejection on closing is swallowed. Because rendering and loading take time, most
 * checks poll instead of looking once.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import type { Access } from '#contract/accesses'
import type { Automation } from '#contract/automations'
import type { MigrationParameters } from '#contract/elements'
import type { Group } from '#contract/groups'
import type { Category, List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import {
  buildCategoriesElementValueExpression,
  buildConstantExpression,
  buildEntryPrototypeElementValue,
  buildEntryPrototypeExpression,
} from '#shared/expressions/build'
import { buildFormulaExpressionForElementcategory } from '#shared/expressions/formulas'
import { viewTypes } from '#shared/views/view-types'
import { testUser } from '../store/testing'
import { openTestPage } from '../testing'
import { confirmArchiving } from './confirm-archiving'
import { DateMigrationSettings } from './date-migration-settings'
import { ElementSettingsDialog } from './element-settings.dialog'
import { MigrateElementDialog } from './migrate-element.dialog'

// Covers the branch of the close handler in which a save reads the changes although the field is
// no longer in the store.
test('what was entered for a field that a colleague archives meanwhile is sent all the same', async () => {
  const field = aField('Textfield', 'extra')
  const { application, store, server } = await openTestPage({ elements: [...taskFields, field] })
  // The spy lets the calls through and records them, so the payload can be checked while the store
  // goes on working.
  const dispatch = vi.spyOn(application.get('TavrikStore'), 'dispatch')
  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(ElementSettingsDialog, { list, listElement: field }).catch(() => {})
  const find = (selector: string) => document.querySelectorAll<HTMLElement>(`.tavrik-field-dialog ${selector}`)
  // More than one input has to be there, because the second, the description, is filled next.
  await expect.poll(() => find('input').length).toBeGreaterThan(1)
  await userEvent.fill(find('input')[1] as HTMLElement, 'What is left to say')

  const gone = vi.fn()
  // Calls gone as soon as the map lacks the field. The test subscribes before the archiving, so
  // the moment can't be missed.
  store.elements({ listId: 1 }).subscribe(({ elementsMap }) => elementsMap.extra ?? gone())
  await server.doElsewhere(store.element({ listId: 1, uuid: 'extra' }).deprecate())
  // Saving earlier would test an ordinary change, since the dialog would still have the field as
  // current.
  await expect.poll(() => gone.mock.calls.length).toBeGreaterThan(0)
  // Enter alone doesn't submit this dialog; its submitOnEnter asks for Ctrl or the meta key.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  // Looks for one matching payload among those recorded, so other dispatches don't matter.
  await expect
    .poll(() => dispatch.mock.calls.map(([{ payload }]) => payload))
    .toContainEqual(expect.objectContaining({ description: 'What is left to say' }))
})

// Nothing is saved before the conversion, so the typed name can reach the second dialog only by
// way of readTyped.
test('a name that is typed for a field goes along when somebody converts it instead', async () => {
  const field = aField('Textfield', 'extra', { name: 'Extra' })
  const { application, store } = await openTestPage({ elements: [...taskFields, field] })
  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(ElementSettingsDialog, { list, listElement: field }).catch(() => {})
  const nameOf = () => document.querySelector<HTMLInputElement>('[role=dialog] form input')
  await expect.poll(() => nameOf()?.value).toBe('Extra')
  await userEvent.fill(nameOf() as HTMLInputElement, 'Rent')
  // Found by the beginning of its text, as the rest of the title isn't part of this test.
  const convert = [...document.querySelectorAll('button')].find(button => button.textContent?.startsWith('Convert to'))
  await userEvent.click(convert as HTMLButtonElement)
  // The title still has the old name, for the field itself hasn't been renamed.
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain('Convert “Extra”')
  // The settings wait behind.
  const forms = () => [...document.querySelectorAll('[role=dialog] form')]
  // Two forms with the same name: the settings that stay open, and the conversion that took the
  // name over.
  await expect.poll(() => forms().map(form => form.querySelector('input')?.value)).toEqual(['Rent', 'Rent'])
})

/**
 * Opens the dialog for a new field in list 1 and returns once its button can be seen. The default
 * offers a single type; a test that needs a choice between types passes its own.
 */
async function openNewField(
  application: Awaited<ReturnType<typeof openTestPage>>['application'],
  selectableElementcategories = [elementcategoriesByName.Number],
): Promise<void> {
  void application
    .get('TavrikUiDialogService')
    .show('CreateElementDialog', { listId: 1, selectableElementcategories })
    .catch(() => {})
  await expect.element(page.getByRole('button', { name: 'Add field', exact: true })).toBeVisible()
}

// The same key does two things here: with no name it leaves the choice of types, and with a name
// it creates the field.
test('Enter makes the field whose name was typed, and before a name it shows the settings', async () => {
  const { application } = await openTestPage({})
  const dispatch = vi.spyOn(application.get('TavrikStore'), 'dispatch')
  await openNewField(application, [elementcategoriesByName.Textfield, elementcategoriesByName.Number])
  const types = page.getByRole('listbox')
  await expect.element(types).toBeVisible()
  // No name has been typed yet, so this must close the list of types without creating anything.
  await userEvent.keyboard('{Enter}')
  await expect.element(types).not.toBeInTheDocument()
  await userEvent.click(page.getByRole('button', { name: 'Text', exact: true }))
  await userEvent.fill(page.getByRole('textbox', { name: 'Name' }), 'Weight')
  await userEvent.keyboard('{Enter}')
  // Compares the whole list of payloads. If the first Enter had created a field too, there would
  // be two and this would fail.
  await expect
    .poll(() => dispatch.mock.calls.map(([{ payload }]) => payload))
    .toEqual([expect.objectContaining({ name: 'Weight' })])
})

// The notice appears in one case out of four: strangers need a role that reads, and no restriction
// to chosen fields. With roleId undefined the list has no public access at all.
test.each([
  ['readOnlyListUser', 'all fields', 1],
  ['readOnlyListUser', 'chosen fields', 0],
  ['writeOnlyListUser', 'all fields', 0],
  [undefined, 'nothing', 0],
])(
  'whoever adds a field to a list of which strangers read as %s %s is told if they read it',
  async (roleId, seen, times) => {
    const publicAccess = roleId ? { uuid: 'public', provider: 'public' as const, roleId } : null
    // An allow list names the fields that can be seen. A new field isn't on it, so strangers won't
    // read it and no notice is due.
    const elementRestrictions = seen === 'chosen fields' ? { mode: 'allowList', elementIds: [1] } : null
    const { application } = await openTestPage({
      lists: [aList({ publicAccess })],
      // The access repeats the public one of the list and adds the restriction on fields, which
      // the list itself doesn't carry.
      more: step =>
        step.set('ACCESSES_PER_LIST', { listId: 1 }, [{ ...publicAccess, listId: 1, elementRestrictions }] as Access[]),
    })
    await openNewField(application)
    await expect.poll(() => page.getByText('This list is public').elements()).toHaveLength(times)
  },
)

// A deny list hides what it names, so a new field is visible to the member and people are told. An
// allow list leaves the new field out. Without restrictions the member sees it as well, but this
// notice stays away.
test.each([
  ['all fields but one', { mode: 'denyList', elementIds: [1] }, 1],
  ['chosen fields', { mode: 'allowList', elementIds: [1] }, 0],
  ['all fields', null, 0],
])('whoever adds a field where a member sees %s is told if that includes it', async (_, elementRestrictions, times) => {
  const access = { uuid: 'member', listId: 1, userId: 2, roleId: 'listUser', elementRestrictions }
  const { application } = await openTestPage({
    more: step => step.set('ACCESSES_PER_LIST', { listId: 1 }, [access] as Access[]),
  })
  await openNewField(application)
  await expect.poll(() => page.getByText('They will see this one').elements()).toHaveLength(times)
})

// The formula starts empty and what is typed can't be read, so there may be no difference to save.
// The dialog must stay open nevertheless and explain itself.
test('a formula that is typed into an empty one and can’t be read keeps the dialog open, and is told', async () => {
  // An expression for a number field without content of its own. Having formulaData is what makes
  // the dialog show the formula editor.
  const expression = buildFormulaExpressionForElementcategory(elementcategoriesByName.Number)
  const value = aField('Number', 'value', { name: 'Value', formulaData: { expression } as never })
  const { application } = await openTestPage({ elements: [value] })
  void application
    .get('TavrikUiDialogService')
    .show(ElementSettingsDialog, { list: aList(), listElement: value } as never)
    .catch(() => {})
  const editor = () => document.querySelector<HTMLElement>('tavrik-ui-dialog [contenteditable=true]')
  // The formula settings are a dynamic component, so the editor may appear later than the dialog
  // around it.
  await expect.poll(editor).not.toBeNull()
  await userEvent.click(editor() as HTMLElement)
  // Plain words, and not a reference to a field, which is what the message below tells people.
  await userEvent.keyboard('In stock')
  await userEvent.click(page.getByRole('button', { name: 'Save', exact: true }))
  await expect.element(page.getByText('not by typing their names')).toBeVisible()
})

// The first letter of the format decides: D gives 'day' and M gives 'month'.
test.each([
  ['DD.MM.YYYY', 'day'],
  ['MM/DD/YYYY', 'month'],
] as const)(
  'texts that become dates are read in the order of %s, where people write them so: the %s first',
  async (dateFormat, first) => {
    const { application, show } = await openTestPage()
    const users = application.get('AuthenticationService')
    // Has to happen before the component is shown, because it peeks at the user settings once,
    // during setup. The copy changes the date format and keeps the other settings.
    Object.assign(users, { userSettings$: ObservableValue({ ...peek(users.userSettings$), dateFormat }) })
    // Empty, so that the order comes from the user and not from an earlier choice.
    const parameters$ = ObservableValue<MigrationParameters>({})
    show(<DateMigrationSettings parameters$={parameters$} />)
    // Needs no polling: the parameters are set during setup and not after a render.
    expect(peek(parameters$).dateFormat).toBe(first)
  },
)

// Two kinds of use are found in different ways here: the form refers to the field by its id, the
// automation by its uuid.
test('before a field is archived, people hear of the forms that ask for it and the automations that use it', async () => {
  const field = aField('Textfield', 'genre', { name: 'Genre' })
  const form: ListView = {
    id: 1,
    uuid: 'poll',
    listId: 1,
    name: 'Poll',
    type: viewTypes.FORM,
    isPublic: true,
    settings: {
      pages: [{ key: 'page', title: '', controls: [{ key: 'question', type: 'textInput', elementId: field.id }] }],
    },
  }
  // A constant somewhere within an action is enough for the automation to count as one that uses
  // the field.
  const text = { type: 'constant', value: field.uuid }
  const automation = { uuid: 'tell', name: 'Tell', trigger: {}, actions: [{ text }] } as unknown as Automation
  const { application, store } = await openTestPage({
    elements: [...taskFields, field],
    views: [form],
    // The second automation has no actions and so doesn't use the field. The text expected below
    // ends right after “Tell”, which proves that “Other” isn't listed.
    more: step => step.set('AUTOMATIONS', {}, [automation, { ...automation, name: 'Other', actions: [] }]),
  })
  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(MigrateElementDialog, { list, element: field }).catch(() => {})
  const archiveOld = page.getByRole('checkbox', { name: 'Archive the old field “Genre”' })
  await archiveOld.click()
  await expect.element(page.getByText(/forms ask for it.*: Poll\./)).toBeVisible()
  await expect.element(page.getByText('without its values: Tell.')).toBeVisible()
  // The second click clears the checkbox, and with it the warnings go: a field that stays active
  // costs nobody anything.
  await archiveOld.click()
  expect(page.getByText(/forms ask for it/).query()).toBeNull()
})

// An access can be limited to entries in which a certain field has a certain text. Archiving that
// field concerns the holders of such accesses, and they are to be named.
test('before a field is archived, people hear who sees only the entries that it chooses', async () => {
  const [client, extra] = [aField('Textfield', 'client'), aField('Textfield', 'extra')]
  // Builds a restriction to entries whose given field matches the text “Müller”.
  const by = ({ id }: ListElement) => ({ filter: { AND: { OR: { TERMS: [{ elementId: id, text: 'Müller' }] } } } })
  // Six accesses, of which four depend on client. The first has no restriction and the third
  // depends on extra, so neither of them may be named.
  const accesses: [holder: Partial<Access>, field?: ListElement][] = [
    [{ userId: 1 }],
    [{ userId: 2 }, client],
    [{ userId: 3 }, extra],
    [{ groupId: 4 }, client],
    [{ provider: 'password', providerData: { name: 'For Müller', expires_at: null } }, client],
    [{ provider: 'public' }, client],
  ]
  const { application, scope, store } = await openTestPage({
    elements: [...taskFields, client, extra],
    // Users and groups are seeded because an access holds just their ids, while the warning shows
    // names: 2 becomes Jonas and 4 becomes Agency.
    more(step) {
      const toUser = (id: number, fullname: string) => ({ ...testUser, id, uuid: fullname, fullname })
      step.set('USERS', {}, [testUser, toUser(2, 'Jonas'), toUser(3, 'Olga')])
      step.set('GROUPS', {}, [{ id: 4, uuid: 'group', name: 'Agency' } as Group])
      // The holder is spread last, over what all the accesses have in common. An access without a
      // field gets null and so sees all entries.
      step.set(
        'ACCESSES_PER_LIST',
        { listId: 1 },
        accesses.map(([holder, field], at) => ({
          uuid: `access-${at}`,
          resourceType: 'List',
          resourceId: 1,
          listId: 1,
          roleId: 'listUser',
          entryRestrictions: field ? by(field) : null,
          ...holder,
        })) as Access[],
      )
    },
  })
  // The names follow the colon directly and end with a full stop, so Olga, whose access depends on
  // the other field, would break the match.
  const named = /see only some entries.*: Jonas, Agency, For Müller, Public link\./
  // Asks the question by itself first; further down the same text is expected within the dialog
  // for converting.
  void confirmArchiving(scope, client).catch(() => {})
  await expect.element(page.getByText(named)).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // The first question must be gone, or the last check of this test could find its text instead of
  // the one in the other dialog.
  await expect.poll(() => page.getByText(named).query()).toBeNull()

  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(MigrateElementDialog, { list, element: client }).catch(() => {})
  await page.getByRole('checkbox', { name: /Archive the old field/ }).click()
  await expect.element(page.getByText(named)).toBeVisible()
})

// A text field becomes a date in both cases. In a project the checkbox about overdue days starts
// ticked, in a database it doesn't.
test.each([
  ['database', false],
  ['project', true],
] as const)(
  'days that were texts are deadlines only where something can be done: in a %s, %s',
  async (resourceType, is) => {
    const field = aField('Textfield', 'day', { name: 'Day' })
    const { application, store } = await openTestPage({ elements: [...taskFields, field] })
    // The dialog gets its list from the caller, so it is enough to change the kind of the resource
    // in this copy.
    const list = { ...((await store.list({ id: 1 }).load()) as List), resourceType }
    void application
      .get('TavrikUiDialogService')
      .show(MigrateElementDialog, { list, element: field })
      .catch(() => {})
    await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), 'Date')
    const highlight = page.getByRole('checkbox', { name: /overdue/i })
    // While the checkbox is missing this gives undefined, which is neither true nor false. So the
    // database case can't pass before the checkbox is there.
    await expect.poll(() => (highlight.query() as HTMLInputElement | null)?.checked).toBe(is)
  },
)

// An existing amount in pounds serves as the model, once in the list itself and once in a list
// that one of its fields links to.
test.each([
  ['the list', 1],
  ['a linked list', 2],
])('amounts get the currency that %s has already', async (_case, listId) => {
  const fee = aField('Number', 'fee', {
    listId,
    elementData: { format: { name: 'currency' }, currencyFormat: { code: 'GBP' } },
  })
  const price = aField('Textfield', 'price', { name: 'Price' })
  // Links list 1 to the second list by its uuid, 'boards'. In the second case this is the
  // connection between the price and the fee.
  const board = aField('References', 'board', { elementData: { childListUUID: 'boards' } })
  // Holds the fields of list 1 only. When the fee belongs to list 2, it is added to the page below
  // but not to what the collection is given.
  const elements = [...taskFields, ...(listId === 1 ? [fee] : []), price, board]
  const { application, store } = await openTestPage({
    lists: [aList(), aList({ id: 2, uuid: 'boards', name: 'Boards' })],
    elements: [...elements, ...(listId === 1 ? [] : [fee])],
  })
  const list = (await store.list({ id: 1 }).load()) as List
  const collection = application.get('CollectionService')
  // The collection is given the open list and its fields, in addition to the list that the dialog
  // receives as input.
  collection.setList(list)
  collection.setElements(elements)
  void application
    .get('TavrikUiDialogService')
    .show(MigrateElementDialog, { list, element: price })
    .catch(() => {})
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), 'Number')
  await userEvent.selectOptions(page.getByRole('combobox', { name: /format/i }), 'Currency')
  // No currency is picked in this test, so the sign can come only from the fee, whose code is GBP.
  await expect.poll(() => document.querySelector('.tavrik-choice')?.textContent).toBe('£')
})

// Converting to references needs a target. Pressing the button without one has to show the message
// and send nothing.
test('names become entries of a list only once somebody has chosen it', async () => {
  const customer = aField('Textfield', 'customer', { name: 'Customer' })
  const { application, store } = await openTestPage({ elements: [...taskFields, customer] })
  const dispatch = vi.spyOn(store, 'dispatch')
  const list = (await store.list({ id: 1 }).load()) as List
  application.get('CollectionService').setList(list)
  void application
    .get('TavrikUiDialogService')
    .show(MigrateElementDialog, { list, element: customer })
    .catch(() => {})
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), 'References')
  await page.getByRole('button', { name: 'Convert', exact: true }).click()
  await expect.element(page.getByText('Choose a list')).toBeVisible()
  // Checked after the message is visible, when the press on the button has had its effect.
  expect(dispatch).not.toHaveBeenCalled()
})

// Goes through two removals: a label that entries still have, and one that no entry has but an
// automation gives.
test('whoever removes a label hears which entries keep it and which automations use it, and can go back', async () => {
  // The first two names differ only in their capital letter, so counting by name instead of by id
  // could mix them up.
  const categories = [
    { uuid: 'a', id: 1, name: 'Medium' },
    { uuid: 'b', id: 2, name: 'medium' },
    { uuid: 'c', id: 3, name: 'Unused' },
  ] as Category[]
  const box = aField('Categories', 'box', { elementData: { multiple: true, predefinedCategories: categories } })
  // Label 2 is in the second and the third entry, which makes the two entries of the message.
  // Label 3 is in none.
  const entries = [[1], [2], [1, 2], []].map((ids, at) => anEntry(`${at}`, { box_categories: ids }))
  // Builds an automation that creates an entry with the given label in the box field, the label
  // being a constant inside nested expressions.
  const giving = (name: string, label: number) => {
    const value = buildCategoriesElementValueExpression({ categories: buildConstantExpression([label]) })
    const entryPrototype = buildEntryPrototypeExpression([buildEntryPrototypeElementValue({ element: box, value })])
    return { uuid: name, name, trigger: {}, actions: [{ inputs: { entryPrototype } }] } as unknown as Automation
  }
  const { application, store } = await openTestPage({
    elements: [...taskFields, box],
    entries,
    more: step => step.set('AUTOMATIONS', {}, [giving('Give the first', 1), giving('Give the last', 3)]),
  })
  // The answer is made up and nothing is stored. So all three labels are still there when the
  // dialog is opened for the second time.
  const dispatch = vi.spyOn(store, 'dispatch').mockResolvedValue(box as never)
  const list = (await store.list({ id: 1 }).load()) as List
  const open = () =>
    void application
      .get('TavrikUiDialogService')
      .show(ElementSettingsDialog, { list, listElement: box })
      .catch(() => {})
  // Rows count from 0, so 1 is “medium” and 2 is “Unused”. Saving is what brings up the question.
  const removeRow = async (row: number) => {
    await page.getByRole('button', { name: 'Remove', exact: true }).nth(row).click()
    await page.getByRole('button', { name: 'Save' }).click()
  }
  open()
  await removeRow(1)
  await expect.element(page.getByText('2 entries have it and keep it')).toBeVisible()
  // Nothing may be sent while the question is still open.
  expect(dispatch).not.toHaveBeenCalled()
  // The rows have buttons with the same name; the last one on the page belongs to the question.
  await page.getByRole('button', { name: 'Remove', exact: true }).last().click()
  await expect.poll(() => dispatch.mock.calls.length).toBe(1)
  open()
  await removeRow(2)
  await expect.element(page.getByText('These automations go on without it: Give the last.')).toBeVisible()
  await page.getByRole('button', { name: 'Remove', exact: true }).last().click()
  // Two in all, one for each confirmed removal.
  await expect.poll(() => dispatch.mock.calls.length).toBe(2)
})
