import { expect, test, vi } from 'vitest'
import { Application } from '#client/core'
import { configure, makeAppConfig } from './app-config'

declare module '#client/shell' {
  interface Hooks {
    canListBeOpened: (context: { list: { isLocked: boolean } }) => boolean
    firstScreen: () => string
  }
}

test('areas give defaults, and the product has the last word whatever the order of files', () => {
  const steps = [
    configure('forms', config =>
      config.assign({ supportsChats: true, 'TavrikUiDialogService.defaultDockSettings': { chat: 1 } }),
    ),
    configure('base', config => config.set('supportsWebhooks', false)),
    configure(config =>
      config.assign({ supportsChats: false, 'TavrikUiDialogService.defaultDockSettings': { list: 1 } }),
    ),
  ]
  const config = makeAppConfig('forms', steps, new Application())
  expect(config.get('supportsChats')).toBe(true)
  expect(config.get('supportsWebhooks')).toBe(true)
  expect(config.get('TavrikUiDialogService.defaultDockSettings')).toEqual({ chat: 1 })
  expect(config.get('supportsListAddon.colorfulEntries')).toBe(false)
  expect(makeAppConfig('base', steps, new Application()).get('supportsChats')).toBe(true)
})

test('a hook gets services and the context, runs anew for each question, and can be taken away', () => {
  const ask = vi.fn(({ Elements }, { list }) => !list.isLocked && Elements.size === 0)
  const application = new Application().provide('Elements', new Map())
  const share = configure(config => config.setInContext('canListBeOpened', ['Elements'], ask))
  const config = makeAppConfig('base', [share], application)
  expect([
    config.getInContext('canListBeOpened', { list: { isLocked: true } }),
    config.getInContext('canListBeOpened', { list: { isLocked: false } }),
  ]).toEqual([false, true])
  expect(ask).toHaveBeenCalledTimes(2)
  expect(config.getInContext('firstScreen')).toBeNull()
  const withoutHook = makeAppConfig(
    'base',
    [share, configure('base', taken => taken.setInContext('canListBeOpened', null))],
    application,
  )
  expect(withoutHook.getInContext('canListBeOpened', { list: { isLocked: false } })).toBeNull()
})

test.each([
  ['says nothing', [], 'usual'],
  ['has its own', [configure(config => config.setInContext('firstScreen', [], () => 'own'))], 'own'],
  ['has taken it away', [configure(config => config.setInContext('firstScreen', null))], null],
])('a usual answer that comes late, where the product %s', (_, steps, expected) => {
  const config = makeAppConfig('base', steps, new Application())
  config.addUsualAnswers([configure(late => late.setInContext('firstScreen', [], () => 'usual'))])
  expect(config.getInContext('firstScreen')).toBe(expected)
})
