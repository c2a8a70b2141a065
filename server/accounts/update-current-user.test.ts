import { expect, test } from 'vitest'
import { startServer } from '../testing'

test('the name is changed for the person who asks, and stays', async () => {
  const server = await startServer()
  const ask = server.signIn()
  expect(await ask('PUT users/me', { fullname: ' Mara Holm ' })).toMatchObject({
    fullname: 'Mara Holm',
    username: 'mara',
  })
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Holm' })
})

test.each([
  ['an empty name', 'valid', { fullname: ' ' }, 'C21'],
  ['101 characters', 'valid', { fullname: 'x'.repeat(101) }, 'C21'],
  ['a stranger', 'wrong', { fullname: 'Eve' }, 'UNAUTHENTICATED'],
])('%s is refused and changes nothing', async (_case, token, body, code) => {
  const server = await startServer()
  const ask = server.signIn()
  expect((await (token === 'valid' ? ask : server.signIn(token))('PUT users/me', body)).error?.code).toBe(code)
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Lindqvist' })
})
