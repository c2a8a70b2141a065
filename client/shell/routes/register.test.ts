import { memoryLocationPlugin } from '@uirouter/core'
import { expect, test } from 'vitest'
import { Application, createRouter } from '#client/core'
import { prefetchOnTheWay } from './prefetch'
import { registerStates } from './register'
import { after, type NamedState, type Resolves } from './states'

function start(states: NamedState[], resolves: Resolves = {}, load = async () => ({})) {
  const router = createRouter(memoryLocationPlugin)
  const application = new Application()
    .provide('tavrikLazyLoad', { load } as never)
    .provide('Elements', new Map([['a', async () => () => null]]))
    .provide('appConfig', { getComponent: (name: string) => (name === 'tavrik-replaced' ? 'a' : name) } as never)
  registerStates(router, application, { states, resolves, elements: application.get('Elements') })
  router.stateService.defaultErrorHandler(() => {})
  return { router, go: (state: string, params = {}) => router.stateService.go(state, params) }
}

test('a state waits for its module, for what every state knows, and for what its steps name', async () => {
  const log: unknown[] = []
  const standard: Resolves = {
    authenticatedUser: async () => 'Mara',
    isReady: after(['authenticatedUser'], (_, { authenticatedUser }) => log.push(`ready for ${authenticatedUser}`)),
  }
  const loadModule = async () => {
    await new Promise(resolve => setTimeout(resolve))
    log.push('module')
    return {}
  }
  const list: NamedState = {
    name: 'list',
    url: '/lists/:listId',
    module: 'tavrik.list',
    resolve: {
      list: ({ service, params }) => `list ${params.listId} of ${service('Elements').size}`,
      entries: after(['list', 'authenticatedUser'], (_, { list, authenticatedUser }) =>
        log.push(`entries of ${list} for ${authenticatedUser}`),
      ),
    },
    onEnter: after(['list'], ({ state }, { list }) => {
      log.push(`${state} shows ${list}`)
      return () => log.push('left')
    }) as NamedState['onEnter'],
  }
  const { go } = start([list, { name: 'home', url: '/' }], standard, loadModule)
  await go('list', { listId: 7 })
  await go('home')
  expect(log).toEqual([
    'ready for Mara',
    'module',
    'entries of list 7 of 1 for Mara',
    'list shows list 7 of 1',
    'ready for Mara',
    'left',
  ])
})

test('a step that is given up half way leaves the open screen as it was', async () => {
  const log: string[] = []
  const onEnter = () => {
    log.push('entered')
    return () => void log.push('left')
  }
  const { router, go } = start([
    { name: 'list', url: '/list', onEnter },
    { name: 'home', url: '/', resolve: { slow: () => void go('list').catch(() => {}) } },
  ])
  await go('list')
  await expect(go('home')).rejects.toBeDefined()
  expect([router.globals.current.name, log]).toEqual(['list', ['entered']])
})

test('what a screen begins with is asked for once, before the steps to it, also where its address is mended', async () => {
  const log: unknown[] = []
  const prefetch: NamedState['prefetch'] = async ({ params, isPageNew }) => {
    log.push(['asked', params.listName, isPageNew])
  }
  const states: NamedState[] = [
    { name: 'home', url: '/' },
    {
      name: 'list',
      url: '/:listName',
      prefetch,
      resolve: { list: ({ params }) => log.push(['opened', params.listName]) },
      redirectTo: after(['list'], ({ params }) =>
        params.listName === 'plums' ? null : { state: 'list', params: { listName: 'plums' } },
      ),
    },
  ]
  const { router, go } = start(states)
  prefetchOnTheWay(router, { states, resolves: {}, elements: new Map() }, {} as never)
  await go('list', { listName: 'plums' })
  await go('home')
  await go('list', { listName: 'pears' })
  expect(log).toEqual([
    ['opened', 'plums'],
    ['asked', 'pears', false],
    ['opened', 'pears'],
    ['opened', 'plums'],
  ])
})

test('redirects are given as they stand or worked out, and an address that nobody has leads to the start', async () => {
  const { router, go } = start([
    {
      name: 'start',
      url: '/',
      redirectTo: after(['isGuest'], (_, { isGuest }) => (isGuest ? 'login' : null)),
      resolve: { isGuest: async () => true },
    },
    { name: 'login', url: '/login' },
    { name: 'oldList', url: '/l/:id', redirectTo: ({ params }) => ({ state: 'list', params: { listId: params.id } }) },
    { name: 'list', url: '/lists/:listId' },
  ])
  await go('oldList', { id: 3 })
  expect(router.urlService.path()).toBe('/lists/3')
  router.urlService.listen()
  router.urlService.url('/nowhere')
  await expect.poll(() => router.globals.current.name).toBe('login')
})

test('a screen that no area offers has no state, or ends as not supported where only its records could tell', async () => {
  const { router, go } = start([
    { name: 'inbox', url: '/inbox', element: 'tavrik-missing' as never },
    { name: 'inbox.notification', url: '/:id' },
    { name: 'workspace', url: '/w', element: after([], () => 'tavrik-missing' as never) },
    { name: 'list', url: '/l', element: after([], () => 'tavrik-replaced' as never) },
  ])
  expect(router.stateRegistry.get().map(({ name }) => name)).toEqual(['', 'workspace', 'list'])
  await expect(go('workspace')).rejects.toMatchObject({ detail: { key: 'FEATURE_NOT_SUPPORTED_BY_APP' } })
  // The app may show another element in its place.
  await expect(go('list')).resolves.toBeTruthy()
})
