import { memoryLocationPlugin } from '@uirouter/core'
import { expect, test } from 'vitest'
import { createRouter } from '#client/core'
import { makeHistoryService } from './history-service'

test.each([
  ['nowhere', ['login'], '/index'],
  ['a list, by two ways to sign in', ['list', 'login', 'register'], '/list?id=7'],
  ['a list, by an error and a sign-out', ['list', 'error', 'logout', 'login'], '/list?id=7'],
  ['a list that failed to open', ['index', 'failing'], '/failing?id=7'],
  ['what was set by hand while another screen was open', ['list', 'by hand', 'login'], '/failing?id=8'],
  ['what came after that', ['by hand', 'login', 'list', 'login'], '/list?id=7'],
])('the way back from %s', async (_, steps, expected) => {
  const router = createRouter(memoryLocationPlugin)
  router.stateService.defaultErrorHandler(() => {})
  let isFailing = true
  for (const name of ['index', 'login', 'register', 'error', 'logout'])
    router.stateRegistry.register({ name, url: `/${name}` })
  router.stateRegistry.register({ name: 'list', url: '/list?id' })
  router.stateRegistry.register({
    name: 'failing',
    url: '/failing?id',
    onEnter: () => (isFailing ? Promise.reject() : undefined),
  })
  const history = makeHistoryService({ TavrikRouter: router })
  history.init()

  for (const step of steps) {
    if (step === 'by hand') history.setLastState('failing', { id: 8 })
    else await router.stateService.go(step, { id: 7 }).catch(() => {})
  }
  isFailing = false
  history.goBackToLastState()
  await expect.poll(() => router.urlService.url()).toBe(expected)
})
