import { expect, onTestFinished, test, vi } from 'vitest'
import { show } from '../testing'
import { Scope } from './scope'

const key = 'tavrik-test'

function persist<T>(stored: string | undefined, value: T) {
  if (stored !== undefined) localStorage.setItem(key, stored)
  const scope = new Scope('test')
  onTestFinished(() => {
    scope.end()
    localStorage.removeItem(key)
  })
  return { scope, value$: scope.PersistedObservableValue({ key, value }) }
}

test.each([
  ['nothing', undefined, 'default'],
  ['a record', '{"value":"kept"}', 'kept'],
  ['a record of false', '{"value":false}', false],
  ['another program’s number', '0', 'default'],
])('starts from storage that holds %s', (_case, stored, expected) => {
  expect(persist<unknown>(stored, 'default').value$.getValue()).toBe(expected)
  expect(localStorage.getItem(key)).toBe(stored ?? null)
})

test('what cannot be read is told, and the default stands in', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(persist('{"value', 1).value$.getValue()).toBe(1)
  expect(logged).toHaveBeenCalledExactlyOnceWith(`Could not parse persisted value for ${key}.`, expect.any(SyntaxError))
  logged.mockRestore()
})

test('a change is stored until the scope ends, and other windows follow each other without writing', async () => {
  const { scope, value$ } = persist(undefined, ['a'])
  value$.setValue(['a', 'b'])
  expect(localStorage.getItem(key)).toBe('{"value":["a","b"]}')

  const elsewhere = (show(<iframe title="another window" />).querySelector('iframe') as HTMLIFrameElement)
    .contentWindow as Window
  elsewhere.localStorage.setItem(key, '{"value": ["c"]}')
  await expect.poll(() => value$.getValue()).toEqual(['c'])
  expect(localStorage.getItem(key)).toBe('{"value": ["c"]}')
  elsewhere.localStorage.removeItem(key)
  await expect.poll(() => value$.getValue()).toEqual(['a'])
  expect(localStorage.getItem(key)).toBeNull()

  scope.end()
  value$.setValue(['d'])
  expect([value$.getValue(), localStorage.getItem(key)]).toEqual([['d'], null])
})
