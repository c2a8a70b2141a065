/*
 * Tests holdBackButton against the browser's real history: what Back closes, and on which entry it
 * ends up. Steps through the history take effect later than the call, so the tests poll for
 * results and replace history.back to make something happen in just that gap. The names of closed
 * sheets gather in one list that is emptied before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Injector, isSecondPress, Scope, ServicesContext } from '#client/core'
import { pageServices } from '../../core/testing'
import { holdBackButton } from './back-button'

let closed: string[] = []
/**
 * Stands for a sheet: Back adds its name to the list, and ending the returned scope closes it from
 * the code's side. A given router is handed out for every service asked for.
 */
function open(name: string, router?: object): Scope {
  const scope = new Scope(name)
  if (router) scope.offer(ServicesContext, { has: () => true, get: () => router } as unknown as Injector)
  holdBackButton(scope, async () => {
    closed.push(name)
    return false
  })
  return scope
}
beforeEach(() => {
  closed = []
})

test('whoever taps the same line again right after Back means it', async () => {
  const events = pageServices().get('TavrikGlobalEventService')
  onTestFinished(events.destroy)
  const tap = () => {
    for (const type of ['pointerdown', 'click'])
      document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: 'touch', detail: 1 }))
    return isSecondPress()
  }
  // In the time of a double tap, however long the browser takes for the step.
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(performance.now())
  expect([tap(), tap()]).toEqual([false, true])
  open('chat')
  history.back()
  await expect.poll(() => closed).toEqual(['chat'])
  // The frozen time stamp keeps all taps within a double tap, so only the Back in between can make
  // this one count as a first press.
  expect(tap()).toBe(false)
})

test('Back that closes a sheet also passes over what the sheet before has left below it', async () => {
  history.pushState('the screen', '')
  open('menu').end()
  const settings = open('settings')
  history.back()
  await expect.poll(() => [closed, history.state]).toEqual([['settings'], 'the screen'])
  settings.end()
})

test('Back stays on the screen also when the sheet before would remove its entry just then', async () => {
  // Holds back the work that the menu has put off, so that it can be let loose exactly during the
  // second step.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Bound before the spy takes its place; otherwise the replacement would call itself.
  const goBack = history.back.bind(history)
  const back = vi.spyOn(history, 'back').mockImplementation(() => {
    goBack()
    // The second step passes over the entry of the menu.
    if (back.mock.calls.length === 2) vi.runOnlyPendingTimers()
  })
  onTestFinished(() => {
    back.mockRestore()
    vi.useRealTimers()
  })
  history.pushState('the screen', '')
  open('menu').end()
  open('settings')
  history.back()
  await expect.poll(() => [closed, history.state]).toEqual([['settings'], 'the screen'])
  // One call is the test's own, the other passes over the menu's entry. A third would leave the
  // screen.
  expect(back).toHaveBeenCalledTimes(2)
})

test('Back closes a sheet that opened while the one before was taking its entry of the history along', async () => {
  // Listens before the menu ends, so that its step back cannot be missed. The test's own Back must
  // come only after that step has landed.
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
  await expect.poll(() => closed).toEqual(['filter'])
  filter.end()
})

test('a screen that opens while a sheet is taking its entry along stays, and nobody asks for the one before', async () => {
  const { href } = location
  onTestFinished(() => history.replaceState(null, '', href))
  // Replaced by the listener that the sheet registers, so that the test decides when a screen has
  // opened.
  let hasOpened = () => {}
  const onSuccess = (_: object, listener: () => void) => {
    hasOpened = listener
    return () => {}
  }
  const askRouter = vi.fn()
  addEventListener('popstate', askRouter)
  onTestFinished(() => removeEventListener('popstate', askRouter))

  history.pushState('archived', '', '#archived')
  const push = vi.spyOn(history, 'pushState')
  // The step is only asked for when the new screen replaces the current entry. It then lands on
  // "archived", so "home" has to be pushed again.
  vi.spyOn(history, 'back').mockImplementationOnce(() => {
    history.go(-1)
    history.replaceState('home', '', '#home')
    hasOpened()
  })
  open('question', { globals: {}, transitionService: { onSuccess } }).end()
  await expect.poll(() => push.mock.lastCall?.[0]).toBe('home')
  expect([history.state, location.hash]).toEqual(['home', '#home'])
  expect(askRouter).not.toHaveBeenCalled()
})
