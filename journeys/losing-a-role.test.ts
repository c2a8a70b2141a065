import { expect, test } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

test('a role that is given to a group, and then taken away, opens and closes the right on a page that stays open', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const listId = (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Tasks' }, { workspaceAllId })).id
  const mara = await app.visit('/profile')
  const jonas = await app.visitAs('jonas', '/profile')
  for (const page of [mara, jonas]) await page.waitForFunction(() => globalThis.tavrik)
  const told: boolean[] = []
  await jonas.exposeFunction('tell', (isPermitted: boolean) => told.push(isPermitted))
  const user = await jonas.evaluate(listId => {
    const stream = tavrik.currentUser().hasPermissionsStream({ listId, permissions: ['updateListEntries'] })
    stream.subscribe(isPermitted => (globalThis as unknown as { tell(value: boolean): void }).tell(isPermitted))
    return tavrik.currentUser().load()
  }, listId)
  await expect.poll(() => told).toEqual([false])

  const group = await mara.evaluate(
    async ({ listId, userId, uuids }) => {
      const { primaryOrganizationId: organizationId } = await tavrik.organizations().load()
      await tavrik.dispatch(
        tavrik.organizationAccesses({ organizationId }).create({ uuid: uuids[0], userId, roleId: 'organizationUser' }),
      )
      const { id, uuid: groupUUID } = await tavrik.dispatch(
        tavrik.organizationGroups({ organizationId }).createGroup({ name: 'Design' }),
      )
      await tavrik.dispatch(tavrik.organizationGroup({ id, organizationId }).addUser({ userId }))
      await tavrik.dispatch(tavrik.listAccesses({ listId }).create({ uuid: uuids[1], groupUUID, roleId: 'listUser' }))
      return { id, organizationId }
    },
    { listId, userId: user.id, uuids: [createUUID(), createUUID()] as const },
  )
  await expect.poll(() => told).toEqual([false, true])
  // Her device may just have made its first copy of the list, with the people of a moment before: it looks again by itself.
  await expect
    .poll(() => mara.evaluate(listId => tavrik.listUsers({ listId }).search({ query: 'WEB' }), listId))
    .toMatchObject({ total: 1, users: [{ username: 'jonas', access: { groupId: group.id } }] })

  await mara.evaluate(group => tavrik.dispatch(tavrik.organizationGroup(group).delete()), group)
  await expect.poll(() => told).toEqual([false, true, false])
  const groups = await mara.evaluate(
    ({ organizationId }) => tavrik.organizationGroups({ organizationId }).load(),
    group,
  )
  expect(groups).toMatchObject([{ isAllUsers: true }])
})

test('a task that somebody has open closes when they may no longer see it', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Tasks' }, { workspaceAllId })
  const list = { listAllId: id }
  const title = (await ask('GET lists/:listAllId/elements', list)).find(({ isPrimary }) => isPrimary)
  const uuid = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid, ...toValue(`${title?.uuid ?? ''}_text`, 'Logo') }, list)
  const { uuid: userUUID } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const access = { uuid: createUUID(), userUUID, roleId: 'listUser' }
  await ask('POST lists/:listAllId/accesses', access, list)
  const jonas = await app.visitAs('jonas', `/c/${shortId}/tasks/i/${uuid}`)
  const details = jonas.getByRole('region', { name: 'Logo' })
  await details.waitFor()

  const filter = { AND: { TERMS: [{ elementId: title?.id, modus: 'contains', negated: false, text: 'Box' }] } }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { entryRestrictions: { filter } },
    { ...list, accessAllId: access.uuid },
  )
  await details.waitFor({ state: 'detached' })
})

/** Jonas sees only what is assigned to him. */
async function shareOwnTasks(app: Awaited<ReturnType<typeof openApp>>) {
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const place = { name: 'Tasks', resourceType: 'taskList' } as const
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', place, { workspaceAllId })
  const list = { listAllId: id }
  const elements = await ask('GET lists/:listAllId/elements', list)
  const people = elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
  const title = elements.find(({ isPrimary }) => isPrimary)
  const user = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const mine = { elementId: people?.id, modus: 'contains', negated: false, filterPersons: [user.id] }
  const entryRestrictions = { filter: { AND: { TERMS: [mine] } } }
  const access = { uuid: createUUID(), userUUID: user.uuid, roleId: 'listUser', entryRestrictions }
  await ask('POST lists/:listAllId/accesses', access, list)
  const key = `${people?.uuid ?? ''}_persons` as const
  async function addTask(name: string): Promise<string> {
    const uuid = createUUID()
    const values = { ...toValue(`${title?.uuid ?? ''}_text`, name), ...toValue(key, [user.id]) }
    await ask('POST lists/:listAllId/entries', { uuid, ...values }, list)
    return uuid
  }
  const { id: maraId } = await ask('GET auth/currentuser')
  return { ask, list, shortId, access, key, addTask, maraId, userId: user.id }
}

test('somebody who sees only their own tasks hands one over, is told that it goes, and can take that back', async () => {
  const app = await openApp()
  const { ask, list, shortId, key, addTask, maraId, userId } = await shareOwnTasks(app)
  const uuid = await addTask('Logo')

  const jonas = await app.visitAs('jonas', `/c/${shortId}`)
  const cell = jonas.getByRole('gridcell', { name: 'Jonas Weber' })
  await cell.click()
  const option = (name: string) => jonas.getByRole('option', { name })
  // First themselves off, then the other one on.
  await option('Jonas Weber').click()
  await option('Mara Lindqvist').click()
  await jonas.keyboard.press('Escape')
  const read = () => ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid })
  await expect.poll(async () => (await read())[key]).toEqual([maraId])
  const notice = jonas.locator('.ui-toast')
  await notice.getByText('“Logo” is no longer visible to you').waitFor()
  await cell.waitFor({ state: 'detached' })
  await notice.getByRole('button', { name: 'Undo' }).click()
  await cell.waitFor()
  await expect.poll(async () => (await read())[key]).toEqual([userId])
})

test('what is open closes with one notice when it is taken from somebody, and gives back what they were writing', async () => {
  const app = await openApp()
  const { ask, list, shortId, access, key, addTask, maraId } = await shareOwnTasks(app)
  const jonas = await app.visitAs('jonas', `/c/${shortId}`)
  const notices = jonas.locator('.ui-toast')
  async function writeIn(name: string) {
    const uuid = await addTask(name)
    await jonas.goto(`${app.url}/c/${shortId}/tasks/i/${uuid}`)
    const details = jonas.getByRole('region', { name })
    const line = details.getByRole('textbox', { name: 'Write a comment' })
    await line.fill(`About ${name}`)
    return { uuid, details, line }
  }

  const logo = await writeIn('Logo')
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(key, [maraId]), { ...list, entryAllId: logo.uuid })
  await logo.details.waitFor({ state: 'detached' })
  await expect
    .poll(() => notices.allTextContents())
    .toEqual([expect.stringMatching(/“Logo”.*no longer shared.*“About Logo”/)])

  // Whoever hands a task over hears nothing of others.
  const flyer = await writeIn('Flyer')
  await flyer.line.fill('')
  await flyer.details.getByRole('button', { name: 'Remove Jonas Weber' }).click()
  await flyer.details.waitFor({ state: 'detached' })
  await jonas.getByText('No tasks yet').waitFor()
  await expect
    .poll(() => notices.allTextContents())
    .toEqual([expect.stringContaining('“Flyer” is no longer visible to you')])

  // With the list goes its open task.
  const poster = await writeIn('Poster')
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: access.uuid })
  await poster.details.waitFor({ state: 'detached' })
  await expect
    .poll(() => notices.allTextContents())
    .toEqual([expect.stringMatching(/“Tasks”.*no longer shared.*“About Poster”/)])
})

test('a task that was opened outside its list closes with the access, also where strangers may still add some', async () => {
  const app = await openApp()
  const { ask, list, access, addTask } = await shareOwnTasks(app)
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  await addTask('Logo')
  const jonas = await app.visitAs('jonas', '/inbox')
  await jonas.getByText('Logo').first().click()
  const details = jonas.getByRole('region', { name: 'Logo' })
  await details.waitFor()
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: access.uuid })
  await details.waitFor({ state: 'detached' })
})

/** Orders refer to suppliers, and Jonas may see neither yet. */
async function makeOrders(app: Awaited<ReturnType<typeof openApp>>) {
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  async function addList(name: string) {
    const { id, uuid, shortId } = await ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId })
    const list = { listAllId: id }
    const title = (await ask('GET lists/:listAllId/elements', list)).find(({ isPrimary }) => isPrimary)
    const addEntry = async (title_text: string, values: object = {}) => {
      const entry = { uuid: createUUID(), ...toValue(`${title?.uuid ?? ''}_text`, title_text), ...values }
      await ask('POST lists/:listAllId/entries', entry, list)
      return entry.uuid
    }
    const addField = async (type: 'References' | 'Checkbox', elementData = {}) => {
      const field = { uuid: createUUID(), name: 'From', elementcategory: elementcategoriesByName[type].id, elementData }
      const elements = await ask('POST lists/:listAllId/elements', [field], list)
      return { uuid: field.uuid, id: elements.find(({ uuid }) => uuid === field.uuid)?.id }
    }
    return { list, uuid, shortId, addEntry, addField }
  }
  const suppliers = await addList('Suppliers')
  const orders = await addList('Orders')
  const field = await orders.addField('References', { childListUUID: suppliers.uuid, multiple: true })
  const mill = await suppliers.addEntry('Mill')
  const paper = await orders.addEntry('Paper', toValue(`${field.uuid}_references`, [mill]))

  const { uuid: userUUID } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const share = async ({ list }: typeof orders, restrictions = {}) => {
    const access = { uuid: createUUID(), userUUID, roleId: 'listUser', ...restrictions }
    await ask('POST lists/:listAllId/accesses', access, list)
    return { ...list, accessAllId: access.uuid }
  }
  await share(orders)
  return { ask, suppliers, orders, mill, paper, share }
}

test('an open entry shows what lies in another list as soon as somebody may see that list, and no longer than that', async () => {
  const app = await openApp()
  const { ask, suppliers, orders, paper, share } = await makeOrders(app)
  const jonas = await app.visitAs('jonas', `/c/${orders.shortId}/orders/i/${paper}`)
  const details = jonas.getByRole('region', { name: 'Paper' })
  const refusal = details.getByText('You have no access to this')
  await refusal.waitFor()
  const access = await share(suppliers)
  await details.getByText('Mill', { exact: true }).waitFor()
  await refusal.waitFor({ state: 'detached' })
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', access)
  await refusal.waitFor()
  expect(await details.getByText('Mill', { exact: true }).count()).toBe(0)
})

test('an open table names an entry of another list for as long as somebody sees that one', async () => {
  const app = await openApp()
  const { ask, suppliers, mill, share } = await makeOrders(app)
  const approved = await suppliers.addField('Checkbox')
  const approve = (isApproved: boolean) => {
    const entry = { ...suppliers.list, entryAllId: mill }
    return ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${approved.uuid}_checked`, isApproved), entry)
  }
  await approve(true)
  const filter = { AND: { TERMS: [{ elementId: approved.id, checked: 'selected' }] } }
  await share(suppliers, { entryRestrictions: { filter } })
  const jonas = await app.visitAs('jonas', `/c/${suppliers.shortId}`)
  await jonas.getByRole('gridcell', { name: 'Mill' }).waitFor()
  await jonas.getByText('Orders', { exact: true }).first().click()
  const named = jonas.getByRole('gridcell', { name: 'Mill' })
  await named.waitFor()
  await approve(false)
  await named.waitFor({ state: 'detached' })
  await approve(true)
  await named.waitFor()
})
