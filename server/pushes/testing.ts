/** A push service for tests. It checks who sends, and keeps what each phone would get. */
import { createVerify, generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json, text } from 'node:stream/consumers'
import { onTestFinished, vi } from 'vitest'

export interface ReceivedPush {
  token: string
  notification: { title: string; body: string }
  data: Record<string, string>
  apns: { payload: { aps: { badge: number } } }
}

/** Servers that start after this send their pushes here. */
export async function startPushService() {
  const pushes: ReceivedPush[] = []
  const gone = new Set<string>()
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const state = { isDown: false, asked: 0 }

  function isSigned(assertion: string): boolean {
    const at = assertion.lastIndexOf('.')
    return createVerify('RSA-SHA256')
      .update(assertion.slice(0, at))
      .verify(publicKey, assertion.slice(at + 1), 'base64url')
  }
  const server = createServer(async (request, response) => {
    const answer = (status: number, body: object) => response.writeHead(status).end(JSON.stringify(body))
    if (request.url === '/token') {
      const assertion = new URLSearchParams(await text(request)).get('assertion') ?? ''
      return isSigned(assertion) ? answer(200, { access_token: 'pass', expires_in: 3600 }) : answer(400, {})
    }
    const { message } = (await json(request)) as { message: ReceivedPush }
    state.asked++
    if (state.isDown) return answer(503, {})
    if (request.headers.authorization !== 'Bearer pass') return answer(401, {})
    if (request.url !== '/v1/projects/kestrel/messages:send') return answer(404, {})
    if (gone.has(message.token)) return answer(404, { error: { details: [{ errorCode: 'UNREGISTERED' }] } })
    pushes.push(message)
    return answer(200, { name: 'projects/kestrel/messages/1' })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-pushes-'))
  const file = join(folder, 'key.json')
  writeFileSync(
    file,
    JSON.stringify({
      project_id: 'kestrel',
      client_email: 'server@kestrel.example.org',
      private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
      token_uri: `${address}/token`,
    }),
  )
  vi.stubEnv('TAVRIK_PUSH_KEY', file)
  vi.stubEnv('TAVRIK_PUSH_ADDRESS', address)
  vi.stubEnv('TAVRIK_PRIVATE_HOSTS', '127.0.0.1')
  onTestFinished(() => {
    server.close()
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  return {
    pushes,
    state,
    /** The app was removed from this phone. */
    forget: (token: string) => void gone.add(token),
    next: () => vi.waitUntil(() => pushes.shift(), { timeout: 60_000, interval: 10 }),
  }
}
