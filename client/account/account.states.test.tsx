import { expect, test } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { found } from '../shell/modules'
import { showFailedStates } from '../shell/routes/main-view'
import { registerStates } from '../shell/routes/register'
import { openTestPage } from '../testing'

test('whose session has ended while a screen opens is led to the sign-in, and not back and forth', async () => {
  const { application, scope, store, server } = await openTestPage()
  let asked = 0
  server.answer('GET lists/:listAllId', () => {
    asked++
    // Else a page that asks without end would do so behind the next tests, too.
    if (asked > 5) return new Promise(() => {}) as never
    throw new TavrikError('NOT_FOUND')
  })
  server.answer('POST users/me/apps', () => null as never)
  const router = application.get('TavrikRouter')
  registerStates(router, application, found)
  showFailedStates(scope, router, application)
  await store.internalLogout()
  void router.stateService.go('list', { listShortId: 'gone' })
  await expect.poll(() => router.globals.current.name).toBe('login')
  expect(router.globals.params.isRefused).toBe(false)
})
