/*
 * Checks over real connections how requests are read, refused, cut and answered. Each test starts
 * a server of its own, so faults set in one don't reach another. Most ask with fetch; where the
 * order or the packets on one connection matter, the bytes are written to a socket by hand.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { decode, encode } from '@msgpack/msgpack'
import { expect, onTestFinished, test } from 'vitest'
import { startServer } from '../testing'

test('requests are understood and answered in every form that clients use', async () => {
  const server = await startServer()
  const token = server.signInSample()
  // Headers of a single request are spread last, so they can replace the token.
  const ask = (path: string, { headers, ...options }: RequestInit = {}) =>
    fetch(`${server.url}${path}`, { ...options, headers: { authorization: `Bearer ${token}`, ...headers } })

  // The slash at the end is meant: the address has to match with it and without it.
  const packed = await ask('/api/v1/users/me/', {
    method: 'PUT',
    headers: { 'content-type': 'application/msgpack', accept: 'application/msgpack' },
    body: encode({ fullname: 'Mara Holm' }),
  })
  expect(packed.headers.get('content-type')).toBe('application/msgpack')
  expect(packed.headers.get('cache-control')).toBe('no-store')
  expect(decode(await packed.arrayBuffer())).toMatchObject({ fullname: 'Mara Holm' })

  const body = (text: string) => ({
    method: 'PUT',
    headers: { 'content-type': 'application/json;charset=UTF-8' },
    body: text,
  })
  // The body holds an escaped NUL character, which is dropped from the text while the rest of the
  // name is kept.
  expect(await (await ask('/api/v1/users/me', body('{"fullname":"Ma\\u0000ra"}'))).json()).toMatchObject({
    fullname: 'Mara',
  })

  // A body that is too long gets the same code as one that is broken JSON.
  const failures: [string, RequestInit, number, string][] = [
    ['/api/v1/nowhere', {}, 404, 'C2'],
    ['/api/v1/users/me', body('{"fullname":'), 400, 'C21'],
    ['/api/v1/users/me', body(JSON.stringify({ fullname: 'x'.repeat(21 * 1024 * 1024) })), 400, 'C21'],
    ['/api/v1/auth/currentuser', { headers: { authorization: '' } }, 401, 'UNAUTHENTICATED'],
    // Other sites can make a browser send its cookie along: it is good for reading only.
    [
      '/api/v1/users/me',
      { ...body('{}'), headers: { authorization: '', cookie: `access_token=${token}` } },
      401,
      'UNAUTHENTICATED',
    ],
  ]
  for (const [path, options, status, code] of failures) {
    const answer = await ask(path, options)
    // The whole body is compared, so an answer that told more than these fields would fail.
    expect([answer.status, await answer.json()]).toEqual([
      status,
      {
        error: {
          code,
          statusCode: status,
          name: expect.any(String),
          message: expect.any(String),
          description: expect.any(String),
        },
      },
    ])
  }
  // The same cookie that was refused for PUT counts for GET, also where it stands behind another
  // one.
  expect(
    (await ask('/api/v1/auth/currentuser', { headers: { authorization: '', cookie: `a=b; access_token=${token}` } }))
      .status,
  ).toBe(200)
  expect((await ask('/alive')).ok).toBe(true)
})

test('an app from another origin may send its headers, and read the time of the server', async () => {
  const server = await startServer()
  const headers = {
    origin: 'https://phone.example',
    'access-control-request-method': 'PUT',
    'access-control-request-headers': 'authorization,tavrik-app-type',
  }
  const asked = await fetch(`${server.url}/api/v1/users/me`, { method: 'OPTIONS', headers })
  expect(asked.headers.get('access-control-allow-headers')).toContain('tavrik-app-type')
  expect(asked.headers.get('access-control-allow-methods')).toContain('PUT')
  const alive = await fetch(`${server.url}/alive`, { headers })
  expect(alive.headers.get('access-control-allow-origin')).toBe('*')
  // Compared as a whole: another entry in answerHeaders has to be added here too.
  expect(alive.headers.get('access-control-expose-headers')).toBe('date, tavrik-out-of-sight, tavrik-left-alone')
  expect(Date.parse(alive.headers.get('date') ?? '')).toBeGreaterThan(0)
})

test('faults reach the request that they are meant for', async () => {
  const server = await startServer()
  const ask = server.signIn()
  const code = async () => (await ask('GET auth/currentuser')).error?.code
  server.faults.refuseNext('PUT users/me', 'FORBIDDEN')
  // A fault for another request lets this one pass and stays set until its own comes.
  expect(await code()).toBeUndefined()
  expect((await ask('PUT users/me', {})).error?.code).toBe('A5')
  // The star meets whichever request comes next, and only that one: the second call gets through.
  server.faults.refuseNext('*', 'FORBIDDEN')
  expect([await code(), await code()]).toEqual(['A5', undefined])

  server.faults.cutNext('PUT users/me')
  await expect(ask('PUT users/me', { fullname: 'Mara Holm' })).rejects.toThrow()
  // The cut came before the write was carried out, so the new name was not saved.
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Lindqvist' })
})

test('the server ends without waiting for whoever has gone, also where one request waited behind another', async () => {
  const server = await startServer()
  // The first request is held for 500 ms and then cut, so the second, sent on the same connection,
  // is still waiting behind it when the client leaves.
  server.faults.delay('GET users/me/views', 500)
  server.faults.cutNext('GET users/me/views')
  // Used only to listen: it returns false for every request. Neither request bears a token, but
  // faults are met before anyone is asked who they are.
  const hasSecondArrived = new Promise<void>(resolve =>
    server.faults.loseEach(request => {
      if (request === 'GET users/me') resolve()
      return false
    }),
  )
  const connection = connect(server.port)
  for (const path of ['users/me/views', 'users/me'])
    connection.write(`GET /api/v1/${path} HTTP/1.1\r\nHost: localhost\r\n\r\n`)
  // Leaving sooner could end the connection before the second request was read, and the case would
  // not arise.
  await hasSecondArrived
  connection.destroy()
  const began = performance.now()
  await server.stop()
  expect(performance.now() - began).toBeLessThan(15_000)
})

test('whoever offers a protocol that is not known here is answered in the one they speak', async () => {
  const { port, signInSample } = await startServer()
  const connection = connect(port)
  // The ø takes two bytes in UTF-8: 24 characters make 25 bytes. A Content-Length of 24 would
  // leave the closing brace to be read as the start of the next request.
  const body = '{"fullname":"Mara Høst"}'
  const offer = 'Connection: Upgrade, HTTP2-Settings\r\nUpgrade: h2c\r\nHTTP2-Settings: AAMAAABkAAQAAP__'
  const head = `Host: localhost\r\nAuthorization: Bearer ${signInSample()}\r\nContent-Type: application/json`
  connection.write(
    `PUT /api/v1/users/me HTTP/1.1\r\n${head}\r\n${offer}\r\nContent-Length: ${Buffer.byteLength(body)}\r\n\r\n`,
  )
  // It comes in a packet of its own.
  setTimeout(() => connection.write(`${body}GET /alive HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n`), 50)
  // Resolves when the server ends the connection, which the second request asks for with
  // Connection: close.
  const answers = await text(connection)
  // The 204 of the second request shows that the first body was read to its exact end and the
  // connection stayed in use.
  expect(answers.match(/HTTP\/1\.1 \d+/g)).toEqual(['HTTP/1.1 200', 'HTTP/1.1 204'])
  expect(answers).toContain('Mara Høst')
})

test('of the files of the page players get a part, and whoever asks for one that is not there gets all', async () => {
  const client = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(client, { recursive: true }))
  writeFileSync(join(client, 'index.html'), 'page')
  writeFileSync(join(client, 'bell.mp3'), 'ding dong')
  const { url } = await startServer({ client })
  // The sound has 9 bytes, numbered 0 to 8. A range that ends before it begins, or begins at 9, is
  // passed over, and the whole file comes with 200. No file is called home, so the page is sent.
  for (const [path, range, status, content] of [
    ['bell.mp3', '0-3', 206, 'ding'],
    ['bell.mp3', '5-', 206, 'dong'],
    ['bell.mp3', '5-2', 200, 'ding dong'],
    ['bell.mp3', '9-', 200, 'ding dong'],
    ['home', '5-2', 200, 'page'],
  ] as const) {
    const answer = await fetch(`${url}/${path}`, { headers: { range: `bytes=${range}` } })
    // Path and range are compared along, so that a failure shows which case it was.
    expect([path, range, answer.status, await answer.text()]).toEqual([path, range, status, content])
  }
})
