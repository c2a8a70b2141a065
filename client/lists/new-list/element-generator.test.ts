/*
 * Checks how new fields are named and filled, and that a needed field is made just once. Each test
 * opens a store of its own and builds the generator on it, because the generator remembers its
 * last proposal and the requests under way.
 */
import { beforeEach, expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { ListElement } from '#contract/lists'
import texts from '#localization/en/model.json'
import {
  TavrikElementcategories as elementcategories,
  elementcategoriesByName,
} from '#shared/elements/element-categories'
import { aField } from '#shared/entries/testing'
import { openTestStore } from '../../store/testing'
import { makeListElementGenerator } from './element-generator'

beforeEach(() => setTexts(texts))

/**
 * `roleId` is passed only when given, so that the test store otherwise keeps its own default role.
 */
async function open(elements: ListElement[] = [], roleId?: string) {
  const opened = await openTestStore({ elements, ...(roleId && { roleId }) })
  return { ...opened, ...makeListElementGenerator({ TavrikStore: opened.store }) }
}

test('new fields are numbered, also when a proposed name comes back, and share no defaults', async () => {
  const { createListElementFor } = await open()
  const elementcategory = elementcategoriesByName.Categories
  // The list always has one date field besides `count` fields of the tested type. The date field
  // must not count towards the number.
  const make = (count: number, name?: string) =>
    createListElementFor({
      elementcategory,
      name,
      listElements: [aField('Date', 'due'), ...Array(count).fill(aField('Categories', 'kind'))],
    })
  // The order matters. One existing field gives "Labels 2"; handing that back with two fields
  // present counts as not chosen and gives "Labels 3". "Stage" was never proposed, so it stays.
  const made = [make(0), make(1), make(2, 'Labels 2'), make(2, 'Stage')]
  expect(made.map(({ name }) => name)).toEqual(['Labels', 'Labels 2', 'Labels 3', 'Stage'])
  expect(new Set(made.map(({ uuid }) => uuid)).size).toBe(4)
  expect(made[0]?.elementData).toEqual(elementcategory.elementDataDefaults)
  // Equal but not the same object: a change to one field's data must not reach the defaults.
  expect(made[0]?.elementData).not.toBe(elementcategory.elementDataDefaults)
})

test('a field that is needed is made once, and only making it takes a right', async () => {
  const fields = [aField('Date', 'due')]
  const inList = { list: { id: 1 }, elementcategories }
  const reader = await open(fields, 'readOnlyListUser')
  await expect(reader.getOrCreateDateElementForList(inList)).resolves.toMatchObject({ uuid: 'due' })
  await expect(reader.getOrCreateFileElementForList(inList)).rejects.toMatchObject({ key: 'MISSING_PERMISSIONS' })
  const { getOrCreateFileElementForList, store } = await open(fields)
  // Two files that are dropped together, and a later one.
  await Promise.all([1, 2].map(() => getOrCreateFileElementForList(inList)))
  // The first two share one request. That one is over by now, so this call has to find the field
  // in the store.
  await getOrCreateFileElementForList(inList)
  const made = (await store.elements({ listId: 1 }).load()).filter(({ uuid }) => uuid !== 'due')
  // Matching an array also compares its length, so a second "Files" field would fail here.
  expect(made).toMatchObject([{ name: 'Files', elementcategory: elementcategoriesByName.Files.id }])
})
