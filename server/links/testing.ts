/** A site outside, for tests. Servers reach it under this address, and under no other name of this machine. */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { onTestFinished, vi } from 'vitest'

export async function openSite(
  answer: (request: IncomingMessage & { body: string }, response: ServerResponse) => unknown,
): Promise<string> {
  const site = createServer(async (request, response) =>
    answer(Object.assign(request, { body: await text(request) }), response),
  )
  await once(site.listen(0, '127.0.0.1'), 'listening')
  vi.stubEnv('TAVRIK_PRIVATE_HOSTS', '127.0.0.1')
  onTestFinished(() => {
    vi.unstubAllEnvs()
    site.close().closeAllConnections()
  })
  return `http://127.0.0.1:${(site.address() as AddressInfo).port}`
}
