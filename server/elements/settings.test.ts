import { expect, test } from 'vitest'
import type { PayloadOf } from '#contract/define'
import type { Category, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { checkEntryValues } from '#shared/entries/check-values'
import { createUUID } from '#shared/utils/random'
import { mergeCategories } from '#shared/views/categories'
import { openList } from '../lists/testing'
import { takeDefaultCategories } from './element-data'

test('a field is made with its default category, and new entries hold it until it is archived', async () => {
  const { ask, list } = await openList()
  const uuid = createUUID()
  const high = createUUID()
  const entry = createUUID()
  const field = {
    uuid,
    name: 'Priority',
    elementcategory: elementcategoriesByName.Categories.id,
    elementData: {
      predefinedCategories: [
        { uuid: createUUID(), name: 'Low', colorHex: '#43bfff' },
        { uuid: high, name: 'High', colorHex: '#0089d1' },
      ],
    },
    businessData: { categories: [high] },
  }
  const elements = await ask('POST lists/:listAllId/elements', [field], list)
  const made = elements.find(element => element.uuid === uuid)
  const id = made?.elementData?.predefinedCategories?.[1]?.id
  expect(made?.businessData?.categories).toEqual([id])
  await ask('POST lists/:listAllId/entries', { uuid: entry }, list)
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(entries.find(each => each.uuid === entry)).toMatchObject({ [`${uuid}_categories`]: [id] })

  const predefinedCategories = made?.elementData?.predefinedCategories?.map(category =>
    category.id === id ? { ...category, deprecated_at: new Date().toISOString() } : category,
  )
  const change = { elementData: { ...made?.elementData, predefinedCategories } }
  const changed = await ask('PUT lists/:listAllId/elements/:elementAllId', change, { ...list, elementAllId: uuid })
  expect(changed.find(element => element.uuid === uuid)?.businessData?.categories).toEqual([])

  const nobody = { ...field, uuid: createUUID(), businessData: { categories: [createUUID()] } }
  expect(await ask('POST lists/:listAllId/elements', [nobody], list)).toMatchObject({ error: { code: 'C21' } })
})

test('a list keeps what its entries rest on', async () => {
  const { ask, list, workspaceId, field, addField } = await openList()
  const makeList = (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'database' }, { workspaceAllId: workspaceId })
  const clients = await makeList('Clients')
  const suppliers = await makeList('Suppliers')
  const references = await addField('References', { childListUUID: clients.uuid })
  const stage = field('stage')
  const archived = new Date().toISOString()
  const categories = stage.elementData?.predefinedCategories as Category[]
  const without = (role: string) => ({
    elementData: {
      ...stage.elementData,
      predefinedCategories: categories.map(each =>
        each.resourceRole === role ? { ...each, deprecated_at: archived } : each,
      ),
    },
  })
  const system = (await ask('GET lists/:listAllId/elements', list)).find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Created_at.id,
  )
  const update = (uuid: string, body: PayloadOf<'UPDATE_LIST_ELEMENT'>) =>
    ask('PUT lists/:listAllId/elements/:elementAllId', body, { ...list, elementAllId: uuid })
  const archive = (uuid: string | undefined) =>
    ask('DELETE lists/:listAllId/elements/:elementAllId', { ...list, elementAllId: uuid as string })

  const refused: [string, () => Promise<unknown>, string][] = [
    ['its stage field', () => archive(stage.uuid), 'E3'],
    ['a field that every list has', () => archive(system?.uuid), 'E3'],
    ['what is open', () => update(stage.uuid, without('todo')), 'E3'],
    ['what is done', () => update(stage.uuid, without('done')), 'E3'],
    [
      'the list that a field refers to',
      () => update(references.uuid, { elementData: { childListUUID: suppliers.uuid } }),
      'E3',
    ],
    ['the form of its settings', () => update(references.uuid, { elementData: { allowSearch: 'yes' } }), 'C21'],
  ]
  for (const [what, run, code] of refused) expect(await run(), what).toMatchObject({ error: { code } })

  // What a caller does not name stays.
  const elements = await update(references.uuid, { elementData: { allowSearch: false } })
  expect(elements.find(({ uuid }) => uuid === references.uuid)?.elementData).toMatchObject({
    allowSearch: false,
    childListUUID: clients.uuid,
    mirrorElementUUID: references.elementData?.mirrorElementUUID,
  })
})

test('a field of many labels is gone through a few times, and not once for each that is named', () => {
  let looks = 0
  const look = <T>(value: T) => {
    looks++
    return value
  }
  const held = Array.from({ length: 300 }, (_, place) => ({
    name: 'A',
    colorHex: '#ffffff',
    get id() {
      return look(place)
    },
    get uuid() {
      return look(`label ${place}`)
    },
  }))
  const given = held.map(({ id }) => ({ uuid: `new ${id}`, name: 'B', colorHex: '#ffffff' }))
  expect(mergeCategories(given, held, '')).toHaveLength(600)
  const categories = given.map(({ uuid }) => uuid)
  const elementData = { predefinedCategories: held }
  takeDefaultCategories({ elementData }, { categories })
  const field = { uuid: 'a', elementcategory: elementcategoriesByName.Categories.id, elementData }
  const ids = held.map(({ id }) => id)
  expect(checkEntryValues({ a_categories: ids }, { a: field as ListElement })).toEqual([])
  expect(looks).toBeLessThan(5000)
})
