import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { OwnAccess } from '#contract/accesses'
import type { Automation, AutomationAction } from '#contract/automations'
import type { Workspace } from '#contract/lists'
import { buildEntryPrototypeElementValueForElement } from '#shared/automations/build'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aField, aList, taskFields } from '#shared/entries/testing'
import {
  buildConstantExpression,
  buildEntryPrototypeElementValue,
  buildEntryPrototypeExpression,
  buildEntryReferenceArrayExpression,
  buildReferencesElementValueExpression,
  type EntryPrototypeValue,
} from '#shared/expressions/build'
import { constantOf } from '#shared/expressions/nodes'
import { createUUID } from '#shared/utils/random'
import { openTestPage } from '../testing'

const steps = { trigger: whenCreatedIn(1), actions: [archive()] }
const find = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, [role=radio]')].find(({ textContent }) => textContent === name)
async function press(name: string): Promise<void> {
  await expect.poll(() => find(name)).toBeDefined()
  await userEvent.click(find(name) as Element)
}
const nameField = () => document.querySelector<HTMLTextAreaElement>('textarea[aria-label=Name]')

async function open(automation: Partial<Automation>, contents: Parameters<typeof openTestPage>[0] = {}) {
  const { application, server } = await openTestPage(contents)
  const { organizationId = 1 } = automation
  void application
    .get('TavrikUiDialogService')
    .createDialog('AutomationDetailsDialog', { organizationId, automation })
    .open()
  await expect.poll(nameField).not.toBeNull()
  return server
}

test('what the server refuses stays in the editor', async () => {
  const server = await open(steps)
  await userEvent.type(nameField() as Element, 'Tidy up')
  server.refuseNext('CREATE_AUTOMATION', 'FORBIDDEN')
  await press('Save')
  await expect.poll(() => document.querySelector('.ui-notice--error')).not.toBeNull()
  expect([nameField()?.value, find('Save')?.ariaBusy]).toEqual(['Tidy up', 'false'])
})

async function choose(title: string): Promise<void> {
  const option = () => [...document.querySelectorAll('[role=option]')].find(row => row.textContent?.includes(title))
  await expect.poll(option).toBeDefined()
  await userEvent.click(option() as Element)
  // They fade, and the next ones are the same.
  await expect.poll(option).toBeUndefined()
}

test('a step that was just chosen stays when somebody goes on with the next one', async () => {
  const [width, height] = [innerWidth, innerHeight]
  onTestFinished(() => page.viewport(width, height))
  // Steps are edited beside the others.
  await page.viewport(1440, 900)
  await open(steps)
  const count = () => document.querySelectorAll('.tavrik-step').length
  await expect.poll(count).toBeGreaterThan(0)
  const before = count()
  for (let added = 0; added < 2; added++) {
    await press('Add action')
    await choose('Archive an entry')
    await expect.poll(() => find('Add')).toBeDefined()
  }
  await expect.poll(count).toBe(before + 1)
})

test.each([
  ['is not saved while nobody has said whence', [], true],
  ['is saved once it is chosen', [buildConstantExpression('x')], false],
])('a reference that is to come from the run %s', async (_case, values, isDisabled) => {
  const customer = aField('References', 'customer', { elementData: { childList: { id: 1 } } })
  const references = buildEntryReferenceArrayExpression(values)
  const value = buildReferencesElementValueExpression({ references })
  const inputs = {
    listId: buildConstantExpression(1),
    entryPrototype: buildEntryPrototypeExpression([buildEntryPrototypeElementValue({ element: customer, value })]),
  }
  const { application } = await openTestPage({ elements: [...taskFields, customer] })
  const action = { uuid: createUUID(), type: 'create-entry-action', inputs } as AutomationAction
  const expressionContext = { automation: { ...steps, actions: [action] } } as never
  void application
    .get('TavrikUiDialogService')
    .createDialog('AutomationActionDialog', { organizationId: 1, action, expressionContext })
    .open()
    .catch(() => {})
  await expect.poll(() => find('Save')).toBeDefined()
  expect((find('Save') as HTMLButtonElement).disabled).toBe(isDisabled)
})

test('an @ in a comment that an automation will write offers people, also in a later line', async () => {
  const [width, height] = [innerWidth, innerHeight]
  onTestFinished(() => page.viewport(width, height))
  await page.viewport(1440, 900)
  await open(steps)
  await press('Add action')
  await choose('Write a comment')
  const editor = () => document.querySelector<HTMLElement>('.tavrik-expression-editor__text')
  await expect.poll(editor).not.toBeNull()
  await userEvent.click(editor() as Element)
  await userEvent.keyboard('New:{Enter}for @al')
  await expect.poll(() => document.querySelector('[role=option]')?.textContent).toContain('@all')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => editor()?.textContent).toMatch(/^New:for @all\s$/)
})

test('who may not change an automation can read it', async () => {
  // One of an organization that the user does not manage.
  const automation = { uuid: createUUID(), organizationId: 2, name: 'Tidy up', ...steps }
  await open(automation, { roleId: 'readOnlyListUser' })
  expect([nameField()?.readOnly, find('Save'), find('Add action')]).toEqual([true, undefined, undefined])
})

test('an automation whose author has lost their rights goes on with those of whoever looks after it, once they agree', async () => {
  const { application, store } = await openTestPage()
  const dispatch = vi.spyOn(store, 'dispatch')
  const automation = { uuid: createUUID(), organizationId: 1, name: 'Tidy up', ...steps, lacksRights: true }
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.createDialog('AutomationDetailsDialog', { organizationId: 1, automation }).open()
  await press('Go on with my rights')
  await expect.poll(() => document.body.textContent).toContain('“Tidy up” reads Tasks and writes into Tasks.')
  expect(dispatch).not.toHaveBeenCalled()
  await press('Continue')
  const sent = { action: 'UPDATE_AUTOMATION', payload: steps }
  await expect.poll(() => dispatch.mock.calls.map(([action]) => action)).toMatchObject([sent])
})

test('a step that goes to another list takes the due date along, as well as the title', async () => {
  const fieldsOf = (listId: number) => [
    { ...aField('Textfield', `title${listId}`, { isPrimary: true }), listId },
    { ...aField('Date', `due${listId}`, { resourceRole: 'dueDate' }), listId },
    { ...aField('Categories', `stage${listId}`, { resourceRole: 'stage' }), listId },
  ]
  const lists = [aList({ name: 'Berths' }), aList({ id: 2, uuid: 'amarres', name: 'Amarres' })]
  const inputs = {
    listId: buildConstantExpression(1),
    entryPrototype: buildEntryPrototypeExpression(fieldsOf(1).map(buildEntryPrototypeElementValueForElement)),
  }
  const own = { userId: 1, updated_at: '2031-01-01' }
  const accesses: OwnAccess[] = [
    { ...own, resourceType: 'Organization', resourceId: 1, roleId: 'organizationUser' },
    ...lists.map(({ id }): OwnAccess => ({ ...own, resourceType: 'List', resourceId: id, roleId: 'listAdmin' })),
  ]
  const folder: Workspace = {
    id: 1,
    uuid: 'harbour',
    name: 'Harbour',
    organizationId: 1,
    resourceType: 'folder',
    parentWorkspaceId: null,
    visibility: 0,
  }
  const { application } = await openTestPage({
    workspaces: [folder],
    lists,
    elements: [...fieldsOf(1), ...fieldsOf(2)],
    more: step => step.set('ACCESSES', {}, accesses),
  })
  const action = { uuid: createUUID(), type: 'create-entry-action', inputs } as AutomationAction
  const expressionContext = { automation: { ...steps, actions: [action] } } as never
  const saved = application
    .get('TavrikUiDialogService')
    .createDialog('AutomationActionDialog', { organizationId: 1, action, expressionContext })
    .open()
  const chosenList = () => [...document.querySelectorAll('button')].find(each => each.textContent?.includes('Berths'))
  await expect.poll(chosenList).toBeDefined()
  await userEvent.click(chosenList() as Element)
  await choose('Amarres')
  const uuids = ({ inputs: { entryPrototype } }: AutomationAction) =>
    ((entryPrototype?.elementValues ?? []) as EntryPrototypeValue[]).map(({ elementUUID }) => constantOf(elementUUID))
  await expect.poll(() => find('Save')).toHaveProperty('disabled', false)
  await press('Save')
  expect(uuids(await saved)).toEqual(['title2', 'due2'])
})

test.each([
  ['that time alone fulfils', dateTimeFilterModi.LAST_WEEK, true],
  ['that only a change fulfils', dateTimeFilterModi.FILLED, false],
])('a condition %s says whether time sets it off', async (_which, dateType, isTold) => {
  const { application } = await openTestPage({ lists: [aList()], elements: taskFields })
  const elementId = taskFields.find(({ uuid }) => uuid === 'due')?.id
  const toFilter = buildConstantExpression({ AND: { TERMS: [{ elementId, dateType }] } })
  const trigger = { type: 'matched-entry-trigger', inputs: { listId: buildConstantExpression(1), toFilter } } as const
  void application
    .get('TavrikUiDialogService')
    .createDialog('AutomationTriggerDialog', { organizationId: 1, isNew: false, trigger })
    .open()
  await expect.poll(() => document.body.textContent).toContain('It matches now')
  expect(document.body.textContent?.includes('Time alone sets nothing off')).toBe(isTold)
})
