import { beforeEach, expect, test, vi } from 'vitest'
import { Scope } from '#client/core'
import { holdBackButton } from './back-button'

let closed: string[] = []
function open(name: string): Scope {
  const scope = new Scope(name)
  holdBackButton(scope, async () => {
    closed.push(name)
    return false
  })
  return scope
}
beforeEach(() => {
  closed = []
})

test('Back that closes a sheet also passes over what the sheet before has left below it', async () => {
  history.pushState('the screen', '')
  open('menu').end()
  const settings = open('settings')
  history.back()
  await expect.poll(() => [closed, history.state]).toEqual([['settings'], 'the screen'])
  settings.end()
})

test('Back closes a sheet that opened while the one before was taking its entry of the history along', async () => {
  const stepped = new Promise(resolve => addEventListener('popstate', resolve, { once: true }))
  const opened = new Promise<Scope>(resolve => {
    vi.spyOn(history, 'back').mockImplementationOnce(() => {
      history.go(-1)
      resolve(open('filter'))
    })
  })
  open('menu').end()
  const filter = await opened
  await stepped
  history.back()
  await vi.waitFor(() => expect(closed).toEqual(['filter']))
  filter.end()
})
