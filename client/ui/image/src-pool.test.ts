/*
 * Checks the order, limit, retries and caching of the picture pool with a fetch that the tests
 * answer by hand. Each attempt is recorded in `asked`, a retry as an entry of its own.
 */
import { expect, test } from 'vitest'
import { makeSrcPool } from './src-pool'

function open() {
  const asked: { src: string; answer(): void; fail(): void }[] = []
  const fetch = (src: string) =>
    new Promise((resolve, reject) =>
      asked.push({ src, answer: () => resolve(new Response(src)), fail: () => reject(new Error('Down')) }),
    )
  return { asked, pool: makeSrcPool({ HttpService: { fetch }, DeviceShell: undefined } as never) }
}

test('ten are on their way at once; the others follow by priority, also after failures, unless they were cancelled', async () => {
  const { pool, asked } = open()
  const first = Promise.allSettled(Array.from({ length: 10 }, (_, index) => pool.load({ src: `${index}` })))
  for (const [src, priority] of Object.entries({ A: 0, B: 1, C: 0, D: 1 })) void pool.load({ src, priority })
  const cancelled = pool.load({ src: 'E', priority: 2 })
  // E still waits and is rejected; 0 is already on its way, so cancelling it has no effect and it
  // is fulfilled below.
  for (const src of ['E', '0']) pool.cancel({ src })
  await expect(cancelled).rejects.toBeUndefined()
  expect(asked).toHaveLength(10)

  // Each of the ten is tried once more, which makes 20 entries. Entry 10 is the second attempt for
  // 0 and succeeds; the other nine fail for good.
  for (const { fail } of asked) fail()
  await expect.poll(() => asked.length).toBe(20)
  asked[10]?.answer()
  for (const { fail } of asked) fail()
  expect((await first).map(({ status }) => status)).toEqual(['fulfilled', ...Array(9).fill('rejected')])
  await expect.poll(() => asked.slice(20).map(({ src }) => src)).toEqual(['B', 'D', 'A', 'C'])
})

test('what is cached is asked for once, unless that failed', async () => {
  const { pool, asked } = open()
  const failing = pool.load({ src: 'a', cacheResult: true })
  expect(pool.load({ src: 'a' })).toBe(failing)
  asked[0]?.fail()
  await expect.poll(() => asked.length).toBe(2)
  asked[1]?.fail()
  await expect(failing).rejects.toThrow('Down')
  // The failure emptied the cache, so these two uncached loads each fetch: two attempts before
  // plus two now make four.
  expect(pool.load({ src: 'a' })).not.toBe(pool.load({ src: 'a' }))
  expect(asked).toHaveLength(4)
  expect(() => pool.load({ src: '' })).toThrow('src')
})
