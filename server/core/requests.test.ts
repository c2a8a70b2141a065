import { connect } from 'node:net'
import { decode, encode } from '@msgpack/msgpack'
import { expect, test } from 'vitest'
import { startServer } from '../testing'

test('requests are understood and answered in every form that clients use', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const ask = (path: string, { headers, ...options }: RequestInit = {}) =>
    fetch(`${server.url}${path}`, { ...options, headers: { authorization: `Bearer ${token}`, ...headers } })

  const packed = await ask('/api/v1/users/me/', {
    method: 'PUT',
    headers: { 'content-type': 'application/msgpack', accept: 'application/msgpack' },
    body: encode({ fullname: 'Mara Holm' }),
  })
  expect(packed.headers.get('content-type')).toBe('application/msgpack')
  expect(decode(await packed.arrayBuffer())).toMatchObject({ fullname: 'Mara Holm' })

  const body = (text: string) => ({
    method: 'PUT',
    headers: { 'content-type': 'application/json;charset=UTF-8' },
    body: text,
  })
  expect(await (await ask('/api/v1/users/me', body('{"fullname":"Ma\\u0000ra"}'))).json()).toMatchObject({
    fullname: 'Mara',
  })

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
  expect(alive.headers.get('access-control-expose-headers')).toBe('date, tavrik-out-of-sight')
  expect(Date.parse(alive.headers.get('date') ?? '')).toBeGreaterThan(0)
})

test('faults reach the request that they are meant for', async () => {
  const server = await startServer()
  const ask = server.signIn()
  const code = async () => (await ask('GET auth/currentuser')).error?.code
  server.faults.refuseNext('PUT users/me', 'FORBIDDEN')
  expect(await code()).toBeUndefined()
  expect((await ask('PUT users/me', {})).error?.code).toBe('A5')
  server.faults.refuseNext('*', 'FORBIDDEN')
  expect([await code(), await code()]).toEqual(['A5', undefined])

  server.faults.cutNext('PUT users/me')
  await expect(ask('PUT users/me', { fullname: 'Mara Holm' })).rejects.toThrow()
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Lindqvist' })
})

test('the server ends without waiting for whoever has gone, also where one request waited behind another', async () => {
  const server = await startServer()
  server.faults.delay('GET users/me/views', 500)
  server.faults.cutNext('GET users/me/views')
  const hasSecondArrived = new Promise<void>(resolve =>
    server.faults.loseEach(request => {
      if (request === 'GET users/me') resolve()
      return false
    }),
  )
  const connection = connect(server.port)
  for (const path of ['users/me/views', 'users/me'])
    connection.write(`GET /api/v1/${path} HTTP/1.1\r\nHost: localhost\r\n\r\n`)
  await hasSecondArrived
  connection.destroy()
  const began = performance.now()
  await server.stop()
  expect(performance.now() - began).toBeLessThan(15_000)
})
