import { expect, onTestFinished, test, vi } from 'vitest'
import { Scope } from '../reactive/scope'
import { setTexts, text } from './texts'

const write = text as (key: string, values?: Record<string, string | number>) => string

const english = {
  PLAIN: "It's <b>here</b>",
  GREETING: "{name}'s list",
  COUNT: '{count, plural, =0 {No entries} one {# entry} other {# entries}}',
  ROLE: '{role, select, admin {Administrator} other {Member}}',
  BROKEN: '{count, plural, one {#}}',
}

test.each([
  ['markup is text like any other', 'PLAIN', {}, "It's <b>here</b>"],
  ['a value stays as it is', 'GREETING', { name: '<i>{count}</i>' }, "<i>{count}</i>'s list"],
  ['none', 'COUNT', { count: 0 }, 'No entries'],
  ['one', 'COUNT', { count: 1 }, '1 entry'],
  ['many', 'COUNT', { count: 1200 }, '1,200 entries'],
  ['a choice', 'ROLE', { role: 'admin' }, 'Administrator'],
  ['an unknown key shows itself', 'MISSING', {}, 'MISSING'],
])('%s', (_case, key, values, expected) => {
  setTexts(english)
  expect(write(key, values)).toBe(expected)
})

test('a text that can’t be written is told and shown as it stands, and breaks no drawing', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  setTexts(english)
  expect([write('GREETING'), write('BROKEN', { count: 1 })]).toEqual([english.GREETING, english.BROKEN])
  expect(logged).toHaveBeenCalledTimes(2)
})

test('another language is followed, and English fills its gaps by its own rules', () => {
  setTexts(english)
  // Files of tests share the texts.
  onTestFinished(() => setTexts({}))
  const seen: string[] = []
  new Scope('test').createEffect(() => seen.push(write('GREETING', { name: 'Ana' }), write('COUNT', { count: 1 })))
  setTexts({ GREETING: '{name} のリスト' }, 'ja', english)
  expect(seen).toEqual(["Ana's list", '1 entry', 'Ana のリスト', '1 entry'])
})
