import type { UIRouter } from '@uirouter/core'
import { expect, test, vi } from 'vitest'
import { isMomentToReload, watchForReload } from './reload-watch'

const at = (name: string, listShortId?: string) => ({ name, listShortId })

test.each([
  ['going home', at('list', 'a'), at('index'), true],
  ['leaving home', at('index'), at('inbox'), true],
  ['going to another list', at('list.entry', 'a'), at('list', 'b'), true],
  ['opening an entry', at('list', 'a'), at('list.entry', 'a'), false],
  ['going from a list to a folder', at('list', 'a'), at('workspace'), false],
])('%s after a long rest', (_case, from, to, reloads) => expect(isMomentToReload('long rest', from, to)).toBe(reloads))

test('a newer version waits for a step that somebody takes', () => {
  let meet = (_transition: object): unknown => undefined
  const router = {
    transitionService: { onBefore: (_match: object, hook: typeof meet) => (meet = hook) },
    stateService: { href: () => '/home' },
  } as unknown as UIRouter
  const load = vi.fn()
  watchForReload(router, () => true, load)('new version')
  const step = (custom?: object) => ({
    ignored: () => false,
    dynamic: () => false,
    options: () => ({ custom }),
    from: () => ({ name: 'list' }),
    to: () => ({ name: 'index' }),
    params: () => ({}),
  })
  meet(step({ isForced: true }))
  expect(load).not.toHaveBeenCalled()
  meet(step())
  expect(load).toHaveBeenCalledWith('/home')
})
