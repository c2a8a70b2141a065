import 'temporal-polyfill/global'
import { expect, test, vi } from 'vitest'
import { Application, peek, Scope, ServicesContext } from '#client/core'
import type { ListElement } from '#contract/lists'
import { aField } from '#shared/entries/testing'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { openTestStore } from '../../store/testing'
import { makeEntriesImport } from './entries-import'

const title = aField('Textfield', 'title', { isPrimary: true })
const price = aField('Number', 'price')
const owner = aField('Persons', 'owner')

async function open(elements: readonly ListElement[]) {
  const { store } = await openTestStore({ elements })
  const search = vi.fn(async () => ({ users: [{ id: 7, fullname: 'Mara Lind' }] }))
  vi.spyOn(store, 'listUsers').mockReturnValue({ search } as never)
  const reader = { getUserSettings: () => getUserSettingsWithDefaults({}), getTimezone: () => 'Europe/Berlin' }
  const scope = new Scope('test')
  const services = new Application().provide('TavrikStore', store)
  scope.offer(ServicesContext, services.provide('AuthenticationService', reader as never))
  const importing = makeEntriesImport(scope, 1)
  await expect.poll(() => peek(importing.fields$)).toHaveLength(elements.length)
  const read = async () => {
    await expect.poll(() => peek(importing.isReading$)).toBe(false)
    return peek(importing.entries$).map(({ uuid, ...values }) => values)
  }
  const columnOf = (name: string) => peek(importing.columns$).find(column => column.name === name) ?? null
  return { importing, search, read, columnOf }
}
const aFile = (csv: string) => new File([csv], 'teas.csv')

test('nothing of an earlier choice is ready while a later one is read, and names are looked up once', async () => {
  const { importing, search, read, columnOf } = await open([title, owner])
  importing.take(aFile('Title,Buyer,Seller\nTea,Mara Lind,\nCup,,Mara Lind'))
  expect(await read()).toEqual([{ title_text: 'Tea' }, { title_text: 'Cup' }])
  for (const [column, values] of [
    ['Buyer', [{ title_text: 'Tea', owner_persons: [7] }, { title_text: 'Cup' }]],
    ['Seller', [{ title_text: 'Tea' }, { title_text: 'Cup', owner_persons: [7] }]],
    ['Buyer', [{ title_text: 'Tea', owner_persons: [7] }, { title_text: 'Cup' }]],
  ] as const) {
    importing.match(owner, columnOf(column))
    expect(peek(importing.isReading$)).toBe(true)
    expect(await read()).toEqual(values)
  }
  expect(search).toHaveBeenCalledTimes(2)
})

test('names that could not be looked up are asked for again by the next choice', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { importing, search, read, columnOf } = await open([owner])
  search.mockRejectedValueOnce(new Error('lost'))
  importing.take(aFile('Owner,Other\nMara Lind,x'))
  expect(await read()).toEqual([])
  expect(peek(importing.failed$).map(({ unread }) => unread)).toEqual([[0]])
  importing.match(owner, null)
  importing.match(owner, columnOf('Owner'))
  expect(await read()).toEqual([{ owner_persons: [7] }])
})

test('cells that are to stay empty do so in their column only, and without a header the first row counts', async () => {
  const { importing, read, columnOf } = await open([title, price])
  importing.take(aFile('Title;Price;Before\nTea;many;few\nCup;2,5;3'))
  expect(await read()).toEqual([])
  const leaveEmpty = () => importing.leaveEmpty(peek(importing.failed$)[0] as never)
  leaveEmpty()
  expect(await read()).toEqual([{ title_text: 'Tea' }, { title_text: 'Cup', price_number: 2.5 }])
  importing.match(price, columnOf('Before'))
  expect(await read()).toEqual([])
  leaveEmpty()
  expect(await read()).toEqual([{ title_text: 'Tea' }, { title_text: 'Cup', price_number: 3 }])
  for (const hasHeader of [false, true]) importing.hasHeader$.setValue(hasHeader)
  expect(await read()).toEqual([{ title_text: 'Tea' }, { title_text: 'Cup', price_number: 3 }])
  importing.match(price, null)
  importing.hasHeader$.setValue(false)
  expect((await read()).map(each => Reflect.get(each, 'title_text'))).toEqual(['Title', 'Tea', 'Cup'])
})
