import { beforeEach, expect, test } from 'vitest'
import { type Services, setTexts } from '#client/core'
import type { ListElement } from '#contract/lists'
import texts from '#localization/en/model.json'
import {
  TavrikElementcategories as elementcategories,
  elementcategoriesByName,
} from '#shared/elements/element-categories'
import { aField } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { makeListElementGenerator } from './element-generator'

beforeEach(() => setTexts(texts))

function open(fields: ListElement[], isPermitted = true) {
  const TavrikStore = {
    elements: () => ({ load: async () => fields, create: (field: object) => field }),
    currentUser: () => ({
      checkPermissions: () =>
        isPermitted ? Promise.resolve() : Promise.reject(new TavrikError('MISSING_PERMISSIONS')),
    }),
    dispatch: async (field: ListElement) => fields[fields.push(field) - 1],
  }
  return makeListElementGenerator({ TavrikStore: TavrikStore as unknown as Services['TavrikStore'] })
}

test('new fields are numbered, also when a proposed name comes back, and share no defaults', () => {
  const { createListElementFor } = open([])
  const elementcategory = elementcategoriesByName.Categories
  const make = (count: number, name?: string) =>
    createListElementFor({
      elementcategory,
      name,
      listElements: [aField('Date', 'due'), ...Array(count).fill(aField('Categories', 'kind'))],
    })
  const made = [make(0), make(1), make(2, 'Labels 2'), make(2, 'Stage')]
  expect(made.map(({ name }) => name)).toEqual(['Labels', 'Labels 2', 'Labels 3', 'Stage'])
  expect(new Set(made.map(({ uuid }) => uuid)).size).toBe(4)
  expect(made[0]?.elementData).toEqual(elementcategory.elementDataDefaults)
  expect(made[0]?.elementData).not.toBe(elementcategory.elementDataDefaults)
})

test('a field that is needed is made once, and only making it takes a right', async () => {
  const [fields, inList] = [[aField('Date', 'due')], { list: { id: 1 }, elementcategories }]
  await expect(open(fields, false).getOrCreateDateElementForList(inList)).resolves.toMatchObject({ uuid: 'due' })
  await expect(open(fields, false).getOrCreateFileElementForList(inList)).rejects.toMatchObject({
    key: 'MISSING_PERMISSIONS',
  })
  for (const _ of [1, 2]) await open(fields).getOrCreateFileElementForList(inList)
  expect(fields.slice(1)).toMatchObject([{ name: 'Files', elementcategory: elementcategoriesByName.Files.id }])
})
