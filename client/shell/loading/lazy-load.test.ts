import { beforeEach, expect, test, vi } from 'vitest'
import { Application, type Module, module } from '#client/core'
import { type LazyModules, makeLazyLoad } from './lazy-load'

const openErrorDialog = vi.fn()
const listeners = new Set<(event: Event) => void>()
beforeEach(() => {
  openErrorDialog.mockClear()
  listeners.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** Each module writes its name into `ran` when it is added. */
function start(requires: Record<string, readonly string[]>, open = async (made: Module) => made) {
  const ran: string[] = []
  const application = new Application()
    .provide('ApplicationEventBus', {
      emit: (_name: string, event: Event) => listeners.forEach(listen => void listen(event)),
    } as never)
    .provide('ErrorDialogService', { openErrorDialog } as never)
    .provide('Elements', new Map())
  const lazyModules: LazyModules = new Map(
    Object.entries(requires).map(([name, required]) => {
      const made = module(name, { requires: required }).run([], () => void ran.push(name))
      return [name, async () => [await open(made)]]
    }),
  )
  return { ...makeLazyLoad(application, lazyModules), ran }
}

test.each([
  ['what a module requires comes first', { a: ['b'], b: ['c'], c: [] }, 'a', ['c', 'b', 'a']],
  ['each is added once', { a: ['c'], b: ['c'], c: [] }, ['a', 'b'], ['c', 'a', 'b']],
])('%s', async (_case, requires, asked, expected) => {
  const { load, ran } = start(requires as Record<string, string[]>)
  const loads = await Promise.all([load(asked, ['Elements']), load(asked)])
  expect(ran).toEqual(expected)
  expect(loads).toEqual([{ Elements: new Map() }, {}])
})

test('what could not be fetched is told, and comes with the next try', async () => {
  let isBlocked = true
  const { load, ran } = start({ a: [] }, async made => {
    if (isBlocked) throw new Error('Failed to fetch')
    return made
  })
  await expect(load('a')).rejects.toThrow('Failed to fetch')
  expect(openErrorDialog).toHaveBeenCalledOnce()
  isBlocked = false
  await load('a')
  expect(ran).toEqual(['a'])
})

test('a name that nobody has and a prevented start fail without a dialog, a missing service with one', async () => {
  const { load, ran } = start({ a: [] })
  await expect(load(['a', 'tavrik.nothing'])).rejects.toThrow('The lazy module "tavrik.nothing" could not be found.')
  listeners.add(event => event.preventDefault())
  await expect(load('a')).rejects.toThrow('Lazy loading was prevented')
  expect([ran, openErrorDialog.mock.calls]).toEqual([[], []])
  listeners.clear()
  await expect(load('a', ['EmojiService' as never])).rejects.toThrow('EmojiService')
  expect(openErrorDialog).toHaveBeenCalledOnce()
})

test('a service is found by its own name, wherever it is made, and one that nobody makes is not offered', async () => {
  const application = new Application()
    .provide('ApplicationEventBus', { emit: () => {} } as never)
    .provide('Elements', new Map())
  const lazy = module('emoji').factory('Logger', [], () => ({ debug: 'lazy' }) as never)
  const { find } = makeLazyLoad(application, new Map([['emoji', async () => [lazy]]]), { Logger: 'emoji' })
  expect(await find('Elements')?.()).toEqual(new Map())
  expect(await find('Logger')?.()).toEqual({ debug: 'lazy' })
  expect(find('Missing')).toBeUndefined()
})
