import { expect, test } from 'vitest'
import { archive, constant, createIn, whenCreatedIn } from '#shared/automations/testing'
import { activityTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import { changeWorkspace } from '../lists/changing'
import { openList } from '../lists/testing'
import type { AskAs } from '../testing'
import { automations } from './automations'

const { TYPE } = activityTypes

async function openAutomations() {
  const opened = await openList()
  const organizationId = (await opened.ask('GET auth/currentuser')).organizationId as number
  const addList = async (ask: AskAs, workspaceAllId: number) =>
    (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Other' }, { workspaceAllId })).id
  async function create(ask: AskAs, listId: number, actions = [archive()]) {
    const path = { organizationId, automationUUID: createUUID() }
    const { error } = await ask(
      'POST organizations/:organizationId/automations/:automationUUID',
      { name: 'Rule', trigger: whenCreatedIn(listId), actions },
      path,
    )
    return { path, code: error?.code }
  }
  return {
    ...opened,
    organizationId,
    addList,
    create,
    otherId: await addList(opened.ask, opened.workspaceId),
    jonas: await opened.share('jonas', 'listAdmin'),
  }
}

test('a rule reaches no list that is not its author’s to automate, nor one of another organization', async () => {
  const { ask, listId, otherId, jonas, create, addList } = await openAutomations()
  const foreignId = await addList(jonas.ask, (await jonas.ask('POST workspaces', { name: 'Own' })).id)
  const entry = { type: 'entry-identifiers', listId: constant(otherId), uuid: constant(createUUID()) }
  const copying = createIn(listId, [
    { elementUUID: constant('title'), value: { type: 'entry-element-value', entryIdentifiers: entry } },
  ])

  const refused = [
    create(jonas.ask, listId, [createIn(otherId)]),
    create(jonas.ask, listId, [copying]),
    create(ask, foreignId),
    create(jonas.ask, foreignId),
  ]
  expect((await Promise.all(refused)).map(({ code }) => code)).toEqual(['C2', 'C2', 'C2', 'C2'])
  const { path } = await create(jonas.ask, listId)
  const { error } = await jonas.ask(
    'PUT organizations/:organizationId/automations/:automationUUID',
    { actions: [createIn(otherId)] },
    path,
  )
  expect(error?.code).toBe('C2')
  expect((await ask('GET users/me/automations')).automations).toMatchObject([
    { actions: [{ type: 'deprecate-entry-action' }] },
  ])
})

test('who administers one list sees the rules that touch it and their history, and changes those that stay in it', async () => {
  const { ask, listId, otherId, jonas, create, organizationId } = await openAutomations()
  const own = await create(ask, listId)
  const shared = await create(ask, listId, [createIn(otherId)])
  const hidden = await create(ask, otherId)
  expect((await jonas.ask('GET users/me/automations')).automations.map(({ uuid }) => uuid)).toEqual(
    [own, shared].map(({ path }) => path.automationUUID),
  )

  const change = async ({ path }: typeof own) =>
    (
      await jonas.ask(
        'PUT organizations/:organizationId/automations/:automationUUID',
        { name: 'New', active: false },
        path,
      )
    ).error?.statusCode
  expect([await change(own), await change(shared), await change(hidden)]).toEqual([undefined, 403, 404])
  await ask('DELETE organizations/:organizationId/automations/:automationUUID', own.path)

  const history = (page: object) =>
    ask('GET organizations/:organizationId/automations/:automationUUID/activities', { ...own.path, ...page })
  expect(await history({ limit: 2 })).toMatchObject({
    activities: [{ type: TYPE.DEPRECATED_AUTOMATION }, { type: TYPE.DEACTIVATED_AUTOMATION }],
    thereAreMoreResults: true,
  })
  expect(await history({ skip: 2 })).toMatchObject({
    activities: [
      { type: TYPE.UPDATED_AUTOMATION, userId: jonas.userId, changedData: { updatedAutomation: { name: 'New' } } },
      { type: TYPE.CREATED_AUTOMATION },
    ],
    thereAreMoreResults: false,
  })
  const count = async (as: AskAs) =>
    (await as('GET organizations/:organizationId/automations/activities', { organizationId })).total
  expect([await count(ask), await count(jonas.ask)]).toEqual([6, 5])
})

test('rules go to another organization with their lists; one that would work in both is off until they are together again', async () => {
  const { ask, listId, workspaceId, create, addList, runtime, jonas, organizationId: from } = await openAutomations()
  const { database } = runtime
  const elsewhere = await addList(ask, (await ask('POST workspaces', { name: 'Elsewhere' })).id)
  const rules = [await create(ask, listId), await create(ask, listId, [createIn(elsewhere)])]
  const organizationId = (await jonas.ask('GET auth/currentuser')).organizationId as number
  const give = (organizationId: number) =>
    runtime.writeAs({})(({ now }) => changeWorkspace({ database, caller: {}, now }, workspaceId, { organizationId }))
  await give(organizationId)
  const read = ({ path }: (typeof rules)[number]) => {
    const rule = automations.getByAllId(database, path.automationUUID)
    return [rule.organizationId, rule.active]
  }
  expect(rules.map(read)).toEqual([
    [organizationId, true],
    [from, false],
  ])
  await give(from)
  expect(rules.map(read)).toEqual([
    [from, true],
    [from, true],
  ])
})
