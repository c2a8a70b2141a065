import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openSession } from '../accounts/sessions'
import { openOrganization } from '../organizations/testing'
import { admits } from './borders'

test.each<[string, string[], boolean]>([
  ['10.1.2.3', ['10.0.0.0/8'], true],
  ['::ffff:10.1.2.3', ['10.0.0.0/8'], true],
  ['11.1.2.3', ['10.0.0.0/8', '192.0.2.7'], false],
  ['2001:DB8::7', ['2001:db8::/32'], true],
  ['2001:db9::7', ['2001:db8::/32'], false],
  ['fe80::1%eth0', ['fe80::/10'], true],
  ['', ['0.0.0.0/0'], false],
])('%s among %j: %s', (address, addresses, isAdmitted) => expect(admits(addresses, address)).toBe(isAdmitted))

test('from elsewhere a member keeps what is their own, and sees public lists as any visitor does', async () => {
  const { ask, url, runtime, signInSample, listen, field, organization, jonas, list, workspaceId } =
    await openOrganization({
      isBehindProxy: true,
    })
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' },
    { workspaceAllId: workspaceId },
  )
  const restrict = (addresses: string[]) =>
    ask(
      'PUT organizations/:organizationId/settings',
      { settings: { ipAddressRestrictions: [{ addresses }] } },
      organization,
    )
  // Whoever sends the list must not be shut out by it.
  expect([await restrict(['203.0.113.0/24']), await restrict([])]).toEqual(
    [1, 2].map(() => ({ error: expect.objectContaining({ statusCode: 400 }) })),
  )
  const home = '127.0.0.1'
  const away = '203.0.113.9'
  const window = await listen(jonas.token, { 'x-forwarded-for': away })
  await restrict(['127.0.0.1', '::1'])
  // What it shows is not open to it any more, and nothing else would ever tell.
  await expect.poll(() => window.heard).toContainEqual({ messagetype: 'sync', modelName: 'workspaces' })

  const read = async (path: string, address: string, token = jonas.token) => {
    const headers = { ...(token && { authorization: `Bearer ${token}` }), 'x-forwarded-for': address }
    const response = await fetch(`${url}/api/v1/${path}`, { headers })
    if (!response.ok) return response.status
    const isJson = response.headers.get('content-type')?.includes('json')
    return isJson ? response.json() : (await response.text()).slice(0, 5)
  }
  const own = (await jonas.ask('POST workspaces', { name: 'Mine' })).id
  const namesFrom = async (address: string) =>
    (await read('users/me/workspacesWithLists', address)).map(({ id }: { id: number }) => id)
  const organizationsFrom = async (address: string) =>
    (await read('users/me/organizations', address)).organizations.map(({ id }: { id: number }) => id)
  expect([await namesFrom(home), await namesFrom(away)]).toEqual([[workspaceId, own], [own]])
  expect(await organizationsFrom(home)).toContain(organization.organizationId)
  expect(await organizationsFrom(away)).not.toContain(organization.organizationId)

  const path = `lists/${list.listAllId}`
  for (const delegate of [undefined, 'apiKey', 'oauthClient'] as const) {
    const token = openSession(runtime.database, { userId: jonas.userId, device: '', delegate })
    expect([await read(path, away, token), await read(path, home, token)]).toEqual([404, expect.any(Object)])
  }
  // Nor is the address of a calendar, which is asked for without a token.
  const icalLink = { hash: 'abc', dateElementId: field('dueDate').id, summaryElementId: field('title').id }
  await ask('PUT lists/:listAllId', { settings: { icalLink } }, list)
  expect([await read(`${path}/ical/abc`, away, ''), await read(`${path}/ical/abc`, home, '')]).toEqual([404, 'BEGIN'])

  // Nor does whoever made a list get it by asking for that again.
  const { uuid } = await ask('GET lists/:listAllId', list)
  const entries = Array.from({ length: 501 }, () => ({ uuid: createUUID() }))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  const copyAgain = async () => {
    const response = await fetch(`${url}/api/v1/clone/list/${list.listAllId}/workspace/${workspaceId}`, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${signInSample()}`,
        'content-type': 'application/json',
        'x-forwarded-for': away,
      },
      body: JSON.stringify({ uuid }),
    })
    return response.json()
  }
  expect(await copyAgain()).toMatchObject({ error: { statusCode: 404 } })

  await ask('PUT lists/:listAllId/publish', { roleId: 'readOnlyListUser' }, list)
  expect(await read(path, away)).toMatchObject({ id: list.listAllId })
  expect((await copyAgain()).settings).not.toHaveProperty('icalLink')
})
