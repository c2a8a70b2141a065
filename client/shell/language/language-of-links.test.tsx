import { expect, onTestFinished, test } from 'vitest'
import { createRouter } from '#client/core'
import { followLanguageOfLinks } from './language-of-links'

test('a link that is followed inside the page chooses its language once', async () => {
  const before = location.href
  const router = createRouter('path')
  onTestFinished(() => {
    router.dispose()
    history.replaceState(null, '', before)
  })
  for (const name of ['home', 'list']) router.stateRegistry.register({ name, url: `/${name}` })
  const chosen: string[] = []
  history.replaceState(null, '', '/home?lang=de')
  followLanguageOfLinks(router, {
    isReady: async () => true,
    chooseLanguage: async language => void chosen.push(language),
  })
  router.urlService.listen()
  router.urlService.sync()
  await expect.poll(() => router.globals.current.name).toBe('home')
  history.pushState(null, '', '/list?lang=fr&other=1')
  router.urlService.sync()
  await expect.poll(() => chosen).toEqual(['de', 'fr'])
  expect(location.pathname + location.search).toBe('/list?other=1')
  await router.stateService.go('home', {}, { custom: { language: 'it' } })
  await router.stateService.go('list')
  await expect.poll(() => chosen).toEqual(['de', 'fr', 'it'])
})
