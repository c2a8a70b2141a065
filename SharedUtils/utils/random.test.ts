/*
 * Checks that both ways of `createUUID`, with and without `crypto.randomUUID`, yield distinct
 * version 4 uuids.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createUUID } from './random'

afterEach(() => vi.unstubAllGlobals())

test.each(['a secure page', 'a page on plain http'])('%s makes its own uuids', place => {
  // Kept from before the stubbing, or the stub would call itself.
  const { crypto } = globalThis
  if (place.includes('http'))
    vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes) })
  const made = Array.from({ length: 100 }, createUUID)
  expect(new Set(made).size).toBe(100)
  expect(made.filter(uuid => !/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(uuid))).toEqual(
    [],
  )
})
