import { expect, test, vi } from 'vitest'

test('a page that speaks to a store which was replaced at once hears that it is gone', async () => {
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('navigator', { locks: { request: () => new Promise(() => {}) } })
  const { serve } = await import('./serve')
  const { port1, port2 } = new MessageChannel()
  const heard: unknown[] = []
  port2.addEventListener('message', ({ data }) => heard.push(data))
  port2.start()
  serve(port1)
  port2.postMessage({ type: 'open', page: 'one', build: '', settings: {} })
  port2.postMessage({ type: 'hello', page: 'one' })
  await expect.poll(() => heard).toEqual([{ type: 'waiting' }, { type: 'gone' }])
  port2.close()
})
