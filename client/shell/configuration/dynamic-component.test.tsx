import { expect, test, vi } from 'vitest'
import { Application, applicationScope, component, type Observable, ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { drawn, show } from '../../core/testing'
import { configure, makeAppConfig } from './app-config'
import { DynamicComponent } from './dynamic-component'
import type { ElementName } from './elements'

const Named = (name: string) =>
  component<{ count$?: Observable<number> }>(name, ({ count$ }) => () => <b>{`${name} ${count$.getValue() ?? ''}`}</b>)
const elements = new Map(['tavrik-footer', 'tavrik-navigation-sidebar'].map(name => [name, async () => Named(name)]))

test('a part of the page is shown, replaced or left out, and a slow choice never takes the place of a newer one', async () => {
  const answers: ((name: ElementName | null) => void)[] = []
  const config = configure(config =>
    config.transformComponent('tavrik-footer', [], () => new Promise(resolve => answers.push(resolve))),
  )
  const application = new Application().provide('Elements', elements)
  application.provide('appConfig', makeAppConfig('base', [config], application))
  const changed$ = ObservableValue(0)
  const count$ = ObservableValue(1)
  const place = show(
    <>
      <DynamicComponent component="tavrik-navigation-sidebar" attributes={{ count$ }} />
      <DynamicComponent component="tavrik-docked-chats" />
      <DynamicComponent component="tavrik-footer" rerenderOnChange$={changed$} />
    </>,
    applicationScope(application),
  )
  await drawn()
  expect(place.innerHTML).toBe('<b>tavrik-navigation-sidebar 1</b>')
  count$.setValue(2)
  changed$.setValue(1)
  const [older, newer] = answers
  newer?.('tavrik-footer')
  await drawn()
  older?.('tavrik-navigation-sidebar')
  await drawn()
  expect(place.innerHTML).toBe('<b>tavrik-navigation-sidebar 2</b><b>tavrik-footer </b>')
  changed$.setValue(2)
  answers[2]?.(null)
  await drawn()
  expect(place.innerHTML).toBe('<b>tavrik-navigation-sidebar 2</b>')
})

test('a view that could not be fetched says so, and comes with the next try', async () => {
  setTexts(texts)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  let isBlocked = true
  const open = async () => {
    if (isBlocked) throw new TypeError('Failed to fetch dynamically imported module')
    return Named('table')
  }
  const application = new Application().provide('Elements', new Map([['tavrik-footer', open]]))
  application.provide('appConfig', makeAppConfig('base', [], application))
  const place = show(<DynamicComponent component="tavrik-footer" />, applicationScope(application))
  await drawn()
  expect(place.textContent).toContain(texts['UI.LOADED.FAILED.TITLE'])
  isBlocked = false
  place.querySelector('button')?.click()
  await drawn()
  expect(place.textContent).toBe('table ')
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})

test('a button that could not be fetched comes once the connection is back', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const isOnline$ = ObservableValue(false)
  const open = async () => {
    if (!isOnline$.getValue()) throw new TypeError('Failed to fetch dynamically imported module')
    return Named('share')
  }
  const onConnectionChanged = (tell: (state: { onLine: boolean }) => void) =>
    isOnline$.onChange(onLine => tell({ onLine }))
  const application = new Application()
    .provide('Elements', new Map([['tavrik-footer', open]]))
    .provide('TavrikStore', { isOnline$, onConnectionChanged } as never)
  application.provide('appConfig', makeAppConfig('base', [], application))
  const place = show(<DynamicComponent component="tavrik-footer" isDecoration />, applicationScope(application))
  await drawn()
  expect(place.textContent).toBe('')
  isOnline$.setValue(true)
  await drawn()
  expect(place.textContent).toBe('share ')
  log.mockRestore()
})
