import { expect, test } from 'vitest'
import { codeAt, stepAt } from './one-time-codes'
import { anja, openServer } from './testing'

test('the second factor asks for a code, and takes each one once', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  const { ask } = await enter('anja')
  const password = anja.password
  const signIn = async (token?: string) =>
    (await guest('POST auth/login', { emailOrUsername: 'anja', password, token })).error?.code ?? 'in'

  const { secret, qrcode } = await ask('GET users/me/twofactor/setup')
  expect(decodeURIComponent(qrcode)).toMatch(/^data:image\/svg\+xml,<svg/)
  const now = stepAt(Date.now())
  expect((await ask('PUT users/me/twofactor/setup', { token: '000000', password })).error?.code).toBe('2FA2')
  const { user, backupCodes } = await ask('PUT users/me/twofactor/setup', { token: codeAt(secret, now), password })
  expect([user.isTwoFactorAuthenticationEnabled, new Set(backupCodes).size]).toEqual([true, 10])

  expect(await signIn()).toBe('2FA3')
  expect(await signIn(codeAt(secret, now))).toBe('2FA2')
  expect(await signIn(codeAt(secret, now + 1))).toBe('in')
  expect(await signIn(codeAt(secret, now + 1))).toBe('2FA2')
  expect([await signIn(backupCodes[0]), await signIn(backupCodes[0])]).toEqual(['in', '2FA2'])

  const token = backupCodes[1]?.toLowerCase().replaceAll('-', ' ') as string
  expect((await ask('DELETE users/me/twofactor/setup', { token, password: 'wrong' })).error?.code).toBe('A9')
  expect(await ask('DELETE users/me/twofactor/setup', { token, password })).toMatchObject({
    isTwoFactorAuthenticationEnabled: false,
  })
  expect(await signIn()).toBe('in')
})
