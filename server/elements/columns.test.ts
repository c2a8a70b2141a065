import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { readElements } from './elements'

async function openBoard() {
  const { ask, runtime, workspaceId } = await openList()
  const user = (await ask('GET auth/currentuser')) as { id: number }
  const act = runtime.actAs({ user: user as never })
  const listId = (await act('CREATE_LIST', {}, { workspaceId, name: 'Tasks', resourceType: 'taskList' })).id
  const fieldOf = (isMeant: (element: ListElement) => boolean) =>
    readElements(runtime.database, listId).find(isMeant) as ListElement
  const stage = fieldOf(({ resourceRole }) => resourceRole === 'stage')
  const people = fieldOf(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
  const [todo, doing, done] = (stage.elementData?.predefinedCategories ?? []).map(({ id }) => id) as [
    number,
    number,
    number,
  ]
  const held = [[doing], [todo, doing], [doing, done], [done]]
  const uuids = held.map(createUUID)
  const entries = held.map((ids, index) => ({ uuid: uuids[index], ...toValue(`${stage.uuid}_categories`, ids) }))
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  const remove = (element: ListElement, combination: number[]) =>
    act('DELETE_CATEGORIES_COMBINATION', { listId, elementId: element.id }, { combination })
  const read = async () => {
    const found = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: listId })
    return uuids.map(uuid => found.find(entry => entry.uuid === uuid)?.[`${stage.uuid}_categories`] ?? [])
  }
  return { remove, read, stage, people, todo, doing, done, user, held }
}

test('a column of several categories only takes them from the entries that hold just these', async () => {
  const { remove, read, stage, todo, doing, done, held } = await openBoard()
  const { sortedCategoryIds } = await remove(stage, [doing, todo])
  expect(await read()).toEqual([held[0], [], held[2], held[3]])
  expect(sortedCategoryIds).toEqual([[], [todo], [doing], [done], [doing, done]])
})

test('what says whether a task is open or done, and one person alone, stay on the board', async () => {
  const { remove, read, stage, people, todo, done, user, held } = await openBoard()
  for (const [element, combination] of [
    [stage, [todo]],
    [stage, [done]],
    [stage, []],
    [people, [user.id]],
  ] as const)
    await expect(remove(element, [...combination])).rejects.toMatchObject({ key: 'NOT_ELIGIBLE' })
  expect(await read()).toEqual(held)
})

test('a column is deleted by those who may, from entries that they see, and the others keep their order', async () => {
  const { ask, list, listId, field, stages, share } = await openList()
  const [todo, doing, done] = stages
  const stage = field('stage')
  const key = `${stage.uuid}_categories` as const
  const held = [[todo, doing], [doing, done], [todo]]
  for (const ids of held) await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(key, ids) }, list)
  const column = { listAllId: listId, elementAllId: stage.id }
  const sort = (by: typeof ask, toSortId: number[]) =>
    by('PUT lists/:listAllId/elements/:elementAllId/kanbanSort', { toSortId, beforeAnchorId: -1 }, column)
  const remove = (by: typeof ask, combination: number[]) =>
    by('DELETE lists/:listAllId/elements/:elementAllId/categories-sort-order-combination', { ...column, combination })
  const byAge = [{ column: 'created_at', direction: 'asc' }] as const
  const readHeld = async () =>
    (await ask('POST lists/:listAllId/entries/filter', { orderBy: byAge }, list)).map(entry => entry[key] ?? [])
  await sort(ask, [doing, done])

  const filter = { AND: { TERMS: [{ elementId: stage.id, filterCategories: [todo], modus: 'contains' }] } }
  const stranger = await share('kenji')
  const reader = await share('amira', 'readOnlyListUser')
  const restricted = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  for (const [person, combination] of [
    [stranger, [todo, doing]],
    [reader, [todo, doing]],
    // That would archive the category, for everybody.
    [restricted, [doing]],
  ] as const)
    expect((await remove(person.ask, [...combination])).error).toBeDefined()
  await remove(restricted.ask, [doing, done])
  expect(await readHeld()).toEqual(held)

  await remove(restricted.ask, [todo, doing])
  expect(await readHeld()).toEqual([[], ...held.slice(1)])
  const [shown] = await restricted.ask('POST lists/:listAllId/category-sort-orders', {}, list)
  expect(shown?.sortedCategoryIds).toContainEqual([done])
  expect(shown?.sortedCategoryIds).not.toContainEqual([doing, done])
  await sort(restricted.ask, [todo])
  const [order] = await ask('POST lists/:listAllId/category-sort-orders', {}, list)
  expect(order?.sortedCategoryIds).toContainEqual([doing, done])
})
