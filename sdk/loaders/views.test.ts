import { expect, onTestFinished, test } from 'vitest'
import type { User } from '#contract/users'
import { toValue } from '#shared/entries/rules'
import { createUUID, makeRandom } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../../server/lists/testing'
import { openStore } from '../sync/testing'

/** Mara's list, and Jonas on two devices: one keeps the list, the other asks the server. */
async function open() {
  const opened = await openList()
  const { listId, url, runtime } = opened
  const jonas = await opened.share('jonas', 'listUser')
  const actAs = async (ask: typeof opened.ask) => runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const keeping = await openStore({ url, token: jonas.token })
  const asking = await openStore({ url, token: jonas.token })
  for (const store of [keeping, asking]) onTestFinished(store.end)
  await asking.synchronization.deactivateListSynchronization({ listId })
  await keeping.synchronization.createListSynchronization({ listId })
  for (const store of [keeping, asking]) await store.SocketService.getSparkId()
  await expect.poll(() => keeping.inMemoryDb.isListAvailableOffline({ listId })).toBe(true)
  return {
    ...opened,
    keeping,
    asking,
    mara: await actAs(opened.ask),
    jonas: await actAs(jonas.ask),
    asJonas: jonas.ask,
  }
}

test.each([1, 2, 3])(
  'whatever two people do to views and filters, both devices answer as the server does (seed %i)',
  async seed => {
    const { listId, list, mara, jonas, asJonas, keeping, asking, ask } = await open()
    const { pick: any } = makeRandom(seed)
    const views = Array.from({ length: 5 }, createUUID)
    const filters = Array.from({ length: 4 }, createUUID)
    for (let step = 0; step < 60; step++) {
      const act = any([mara, jonas])
      const [view, filter] = [views, filters].map(uuids => ({ listId, uuid: any(uuids) })) as [
        { listId: number; uuid: string },
        { listId: number; uuid: string },
      ]
      const values = { name: any(['beta', 'Alpha', 'alpha']), isPublic: any([true, false]) }
      const change = any<() => Promise<unknown>>([
        () => act('CREATE_LIST_VIEW', view, { ...values, type: viewTypes.KANBAN }),
        () => act('UPDATE_LIST_VIEW', view, values),
        () => act('REORDER_LIST_VIEW', { listId }, { toSortUuid: view.uuid, beforeAnchorUuid: any([null, ...views]) }),
        () => act('CREATE_LIST_FILTER', filter, values),
        () => act('UPDATE_LIST_FILTER', filter, values),
        () => (step % 3 ? act('DEPRECATE_LIST_VIEW', view, {}) : act('DEPRECATE_LIST_FILTER', filter, {})),
      ])
      await change().catch(error => expect(['NOT_FOUND', 'RESOURCE_ALREADY_EXISTS']).toContain(error.key))
    }
    const seen = [
      await asJonas('GET users/me/lists/:listAllId/views', list),
      await asJonas('GET users/me/lists/:listAllId/filters', list),
    ]
    for (const { load } of [keeping, asking]) {
      await expect
        .poll(() =>
          Promise.all([
            load('VIEWS', 'load', { listId }, undefined),
            load('LIST_FILTERS', 'load', { listId }, undefined),
          ]),
        )
        .toEqual(seen)
    }
    const { id } = await ask('GET auth/currentuser')
    expect(seen.flat().filter(({ isPublic, userId }) => !isPublic && userId === id)).toEqual([])
  },
)

test.each(['keeping', 'asking'] as const)(
  'the %s device opens the view that is named, else the last used, and makes a missing type',
  async name => {
    const opened = await open()
    const { listId, faults } = opened
    const { load, events } = opened[name]
    const prefer = (wish: object = {}) => load('VIEWS', 'loadPreferred', { listId }, wish)
    const table = await prefer()
    expect(table).toMatchObject({ type: viewTypes.TABLE, isPublic: true })
    expect((await prefer({ viewType: viewTypes.KANBAN })).uuid).toBe(table.uuid)
    const board = await prefer({ viewType: viewTypes.KANBAN, autoCreatePreferredViewType: true })
    expect(board).toMatchObject({ type: viewTypes.KANBAN, name: 'Board', isPublic: false })
    await expect
      .poll(() => events)
      .toContainEqual(
        expect.objectContaining({ resource: 'VIEWS', changes: expect.objectContaining({ added: [board] }) }),
      )
    expect((await prefer({ viewType: 'any' })).uuid).toBe(board.uuid)
    expect((await prefer({ similarViewAllId: table.shortId })).uuid).toBe(table.uuid)
    expect((await prefer({ similarViewAllId: board.id })).uuid).toBe(board.uuid)
    faults.cut(true)
    expect((await prefer()).uuid).toBe(board.uuid)
  },
)

test('an occurrence that nobody stored keeps its number when another is taken out', async () => {
  const { listId, field, mara, keeping, asking } = await open()
  const date = `${field('dueDate').uuid}_date` as const
  const entry = await mara(
    'CREATE_LIST_ENTRY',
    { listId, uuid: createUUID() },
    { ...toValue(`${field('title').uuid}_text`, 'Plants'), ...toValue(date, '2131-03-05') },
  )
  const payload = {
    elementId: field('dueDate').id,
    entryId: entry.id as number,
    rule: { frequency: 'daily', interval: 1, count: 3 },
  }
  const rule = { listId, id: (await mara('CREATE_RECURRENCE_RULE', { listId }, payload)).rule.id }
  await mara('CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE', rule, { sequence: 1 })
  for (const { load } of [keeping, asking]) {
    const at = (sequence: number) =>
      load('RECURRENCE_RULE', 'getVirtualOccurrenceAtSequence', rule, { sequence }).then(
        it => it && `${it.displayString} ${it[date]}`,
      )
    await expect
      .poll(() => Promise.all([0, 1, 2, 3].map(at)))
      .toEqual(['Plants 2131-03-05', null, 'Plants 2131-03-07', null])
  }
})
