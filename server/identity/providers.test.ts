import { expect, test } from 'vitest'
import { errorKeyOf } from '#shared/errors/errors'
import { anja, openServer } from '../accounts/testing'
import { startProvider } from './testing-provider'

/** Follows every redirect, and keeps the cookies of each site, until the sign-in screen is there. */
async function walk(start: string, cookies: Map<string, string>): Promise<URL> {
  let url = new URL(start)
  while (url.pathname !== '/login') {
    const jar = [...cookies].flatMap(([name, value]) =>
      name.startsWith(`${url.host} `) ? `${name.split(' ')[1]}=${value}` : [],
    )
    const response = await fetch(url, { redirect: 'manual', headers: { cookie: jar.join('; ') } })
    for (const cookie of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? []
      cookies.set(`${url.host} ${name}`, value)
    }
    const location = response.headers.get('location')
    if (!location) throw new Error(`${url.pathname} answers ${response.status}: ${await response.text()}`)
    url = new URL(location, url)
  }
  return url
}

test('a provider brings in its own accounts, and none that is here already without its password', async () => {
  const server = await openServer()
  const { url, guest, database } = server
  const site = await startProvider(url)
  const cookies = new Map<string, string>()
  const cookieHeader = () => ({
    'content-type': 'application/json',
    cookie: `outside_sign_in=${cookies.get(`${new URL(url).host} outside_sign_in`)}`,
  })
  const post = async (path: string, body: object) =>
    (
      await fetch(`${url}/api/v1/${path}`, { method: 'POST', headers: cookieHeader(), body: JSON.stringify(body) })
    ).json()
  async function come(visitor?: { id: string; email: string; name: string; isEmailProved?: boolean }) {
    site.visitor = visitor
    // Whoever comes next is signed in there anew.
    for (const name of cookies.keys()) if (!name.startsWith(new URL(url).host)) cookies.delete(name)
    const back = (await walk(`${url}/api/v1/auth/google?language=de`, cookies)).searchParams
    const errorCode = back.get('errorCode')
    return errorCode
      ? errorKeyOf(errorCode)
      : back.has('code') && (await post('auth/login/code', { code: back.get('code') })).user
  }
  const lea = { id: 'lea at google', email: 'lea@example.org', name: 'Lea Braun' }

  expect(await come()).toBe(false)
  const newcomer = await come(lea)
  expect(newcomer).toMatchObject({
    fullname: 'Lea Braun',
    settings: { language: 'de' },
    emails: [{ isVerified: false }],
  })
  // She is who she is there, whatever her address.
  expect((await come({ ...lea, email: 'braun@example.org' })).id).toBe(newcomer.id)

  await guest('POST auth/register', anja)
  const atGoogle = { id: 'anja at google', email: anja.email, name: 'Anja' }
  expect(await come({ ...atGoogle, isEmailProved: false })).toBe('RESOURCE_ALREADY_EXISTS')
  await post('auth/login', { emailOrUsername: anja.email, password: anja.password })
  expect(await come(atGoogle)).toBe('RESOURCE_ALREADY_EXISTS')
  await post('auth/login', { emailOrUsername: anja.email, password: anja.password })
  expect(await come(atGoogle)).toMatchObject({ fullname: anja.fullname, providers: [{ provider: 'google' }] })

  const organizationId = newcomer.organizationId
  database.prepare('UPDATE organizations SET canUsersLoginWithGoogle = 0 WHERE id = ?').run(organizationId)
  expect(await come(lea)).toBe('FORBIDDEN_BY_ORGANIZATION')
})
