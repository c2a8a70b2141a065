import { expect, test } from 'vitest'
import { findLostFailures } from './lost-failures.mjs'

test.each([
  ['users.load().catch(() => [])', ['load']],
  ['users.load().then(show).catch(console.error)', ['load']],
  ['users.load().then(show, () => {})', ['load']],
  ['users.count().catch(() => ({ total: 0 }))', ['count']],
  ['users.load().catch(error => console.warn("No users", error))', ['load']],
  ['async function show() { try { await load() } catch { return null } }', ['show']],
  ['users.load().catch(ifRefused([]))', []],
  ['users.load().catch(error => failure$.setValue(error))', []],
  ['async function show() { try { await load() } catch (error) { if (!isCancel(error)) throw error } }', []],
  ['function read() { try { return JSON.parse(stored) } catch { return undefined } }', []],
])('%s', (code, expected) => {
  expect(findLostFailures('example.ts', code).map(({ name }) => name)).toEqual(expected)
})
