import 'temporal-polyfill/global'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { graphIntervals } from '#shared/formats/aggregations'
import { categoryColors } from '#shared/formats/colors'
import { createCategoryForListElement } from './categories'
import { hexToRgba } from './colors'
import { getReadableFormulaString } from './formulas'
import { calculateMinimumAndMaximumDate } from './intervals'
import { EndlessLoopPrevention } from './loop-guard'
import { executePromiseFn, mapSeries, timeout } from './promises'
import { anyStringMatches, closestFirst } from './strings'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const after = <T>(milliseconds: number, value: T) => new Promise<T>(resolve => setTimeout(resolve, milliseconds, value))

test('one after the other, in order, whoever is quicker', async () => {
  const log: string[] = []
  const run = mapSeries([30, 10], async wait => {
    log.push(`${wait} begins`)
    await after(wait, null)
    log.push(`${wait} ends`)
    return wait * 2
  })
  await vi.runAllTimersAsync()
  expect([await run, log]).toEqual([
    [60, 20],
    ['30 begins', '30 ends', '10 begins', '10 ends'],
  ])
})

test('a promise is waited for so long and no longer, and leaves no timer', async () => {
  const quick = timeout(after(10, 'value'), 5000)
  const slow = timeout(after(9000, 'value'), 5000)
  const failed = expect(slow).rejects.toThrow('Promise timed out after 5000ms.')
  await vi.advanceTimersByTimeAsync(10)
  expect([await quick, vi.getTimerCount()]).toEqual(['value', 2])
  await vi.advanceTimersByTimeAsync(5000)
  await failed
})

test('a failing call is repeated as often as asked, and the last failure is told', async () => {
  let calls = 0
  const fail = async () => {
    throw new Error(`call ${++calls}`)
  }
  await expect(executePromiseFn({ fn: fail, retries: 2 })).rejects.toThrow('call 3')
})

test('a loop is stopped until it has been quiet, refused calls included', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const guard = EndlessLoopPrevention({ key: 'grid', max: 2 })
  const sameKey = EndlessLoopPrevention({ key: 'grid', max: 2 })
  const save = vi.fn()
  guard(save)
  sameKey(save)
  await expect(guard(save)).rejects.toThrow('EndlessLoopPrevention: Max calls exceeded.')
  vi.advanceTimersByTime(999)
  await expect(guard(save)).rejects.toThrow()
  expect(save).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(1000)
  guard(save)
  expect(save).toHaveBeenCalledTimes(3)
  warned.mockRestore()
})

test.each([
  ['#abc', undefined, 'rgba(170,187,204, 1)'],
  ['#0a0B0c', 2, 'rgba(10,11,12, 1)'],
  ['#abcd', 1, 'rgba(0,0,0,0)'],
  ['abc', 1, 'rgba(0,0,0,0)'],
])('the colour %s with transparency %s', (hex, alpha, expected) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(hexToRgba(hex, alpha)).toBe(expected)
  logged.mockRestore()
})

test.each([
  ['DAYS', 1, '2031-02-12', '2031-03-04'],
  ['WEEKS', 1, '2031-02-10', '2031-03-09'],
  ['WEEKS', 7, '2031-02-09', '2031-03-08'],
  ['MONTHS', 1, '2031-02-01', '2031-03-31'],
  ['YEARS', 1, '2031-01-01', '2031-12-31'],
] as const)('an axis in %s, weeks from day %i', (interval, firstDayOfWeek, from, to) => {
  const bounds = { minimum: Temporal.PlainDate.from('2031-02-12'), maximum: Temporal.PlainDate.from('2031-03-04') }
  const { minimumDate, maximumDate } = calculateMinimumAndMaximumDate(bounds, graphIntervals[interval], firstDayOfWeek)
  expect([minimumDate.toString(), maximumDate.toString()]).toEqual([from, to])
})

test('a formula is written with the names of its fields, those of referenced entries included', async () => {
  const uuid = (digit: number) => `0000000${digit}-0000-4000-8000-000000000000`
  const field = (digit: number, name: string, more: Partial<ListElement> = {}): ListElement => ({
    id: digit,
    uuid: uuid(digit),
    name,
    listId: 1,
    elementcategory: 1,
    ...more,
  })
  const listElements = [
    field(1, 'Price'),
    field(2, 'Due date'),
    field(3, 'Parts', {
      elementcategory: elementcategoriesByName.References.id,
      elementData: { childList: { id: 7 } },
    }),
    field(4, 'Subtasks'),
  ]
  const loadElements = async (listId: number) => (listId === 7 ? [field(5, 'Cost')] : listElements)
  const formulaWithIds = `${uuid(1)} * ${uuid(2)} + sum(${uuid(3)}:${uuid(5)}) - sum(${uuid(4)}:${uuid(1)}) + ${uuid(1)}`
  const readable = await getReadableFormulaString({ formulaWithIds, listElements, loadElements })
  expect(readable).toBe('Price * {Due date} + sum({Parts:Cost}) - sum({Subtasks:Price}) + Price')
  await expect(getReadableFormulaString({ formulaWithIds: uuid(9), listElements, loadElements })).rejects.toThrow(
    uuid(9),
  )
})

test('a new category stands behind the others, with the next colour, and comes back as it was saved', async () => {
  const categories = Array.from({ length: categoryColors.length + 1 }, (_, index) => ({
    uuid: `${index}`,
    name: `${index}`,
    colorHex: '#000',
  }))
  const listElement: ListElement = {
    id: 1,
    uuid: 'a',
    listId: 1,
    name: 'Stage',
    elementcategory: 1,
    elementData: { predefinedCategories: categories },
  }
  const save = async (changed: ListElement) => structuredClone(changed)
  const category = await createCategoryForListElement({ listElement, name: 'Review', save })
  expect(category).toMatchObject({
    name: 'Review',
    colorHex: categoryColors[1]?.colorHex,
    uuid: expect.stringMatching(/^[\da-f-]{36}$/),
  })
  expect(listElement.elementData?.predefinedCategories).toHaveLength(categories.length)
})

test.each([
  ['cafe', true],
  ['Zielinski', true],
  ['café', true],
  ['cafè', false],
  ['', true],
])('“%s” is found in names with accents: %s', (query, isFound) => {
  expect(anyStringMatches([null, 'Harbour Street café', 'Tomasz Zieliński'], query)).toBe(isFound)
})

test('what begins with the words that were typed comes before what merely holds them', () => {
  const names = ['Hugo Lemoine', 'Marin', 'Ada In', 'Inès Roux', 'in', 'Zoé']
  const find = (query: string) => closestFirst(names, query, name => [name])
  expect(find('IN')).toEqual(['in', 'Ada In', 'Inès Roux', 'Hugo Lemoine', 'Marin', 'Zoé'])
  expect([find('ines')[0], find('(')[0], find(' ')]).toEqual(['Inès Roux', 'Hugo Lemoine', names])
})
