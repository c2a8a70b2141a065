/** Each switch of an organization, by what its people can no longer do then. Before, they can. */
import { expect, test } from 'vitest'
import type { OrganizationPermissions, OrganizationSettings } from '#contract/organizations'
import { activityModes, activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { anja } from '../accounts/testing'
import { receiveMails } from '../mail/testing'
import { openOrganization } from './testing'

/** Anja has an account that the organization manages. */
async function openMember() {
  const post = await receiveMails()
  const opened = await openOrganization()
  const { ask, signIn, organization, list, workspaceId } = opened
  const { uuid } = await ask(
    'POST organizations/:organizationId/users',
    { name: anja.fullname, email: anja.email },
    organization,
  )
  const hash = (await post.next()).link.pathname.split('/').at(-1) ?? ''
  await signIn('')('POST auth/organization-invite', { hash, password: anja.password })
  const access = { uuid: createUUID(), userUUID: uuid, roleId: 'workspaceUser' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId: workspaceId })
  const enter = () => signIn('')('POST auth/login', { emailOrUsername: anja.email, password: anja.password })
  return {
    ...opened,
    own: signIn((await enter()).token),
    enter,
    newcomer: () => ({ name: 'Noor Aziz', email: `${createUUID()}@example.org` }),
    set: (settings: OrganizationSettings) =>
      ask('PUT organizations/:organizationId/settings', { settings }, organization),
    permit: (permissions: Partial<OrganizationPermissions>) =>
      ask('PUT organizations/:organizationId/permissions', permissions, organization),
    entry: { ...list, entryAllId: (await ask('POST lists/:listAllId/entries', {}, list)).uuid },
  }
}
const codeOf = (answer: unknown) => (answer as { error?: { code: string } } | undefined)?.error?.code

const { code } = new TavrikError('FORBIDDEN_BY_ORGANIZATION').toRecord()

test('whoever administers an organization decides what its people can do', async () => {
  const member = await openMember()
  const { own, ask, organization, list, permit, set, newcomer, enter } = member
  const stranger = await member.share('kenji')
  const userId = (await own('GET auth/currentuser')).id
  const switches: [string, () => Promise<unknown>, () => Promise<unknown>][] = [
    [
      'change their names',
      () => permit({ canUsersChangeTheirNames: false }),
      () => own('PUT users/me', { fullname: `Anja ${createUUID()}` }),
    ],
    [
      'change their user names',
      () => permit({ canUsersChangeTheirUsernames: false }),
      () => own('PUT users/me/profile', { username: `anja-${createUUID().slice(0, 8)}` }),
    ],
    [
      'change their addresses',
      () => permit({ canUsersChangeTheirEmails: false }),
      () => own('POST users/me/emails', { email: newcomer().email, password: anja.password }),
    ],
    [
      'install apps',
      () => set({ installableApps: { todos: false } }),
      () => own('POST users/me/apps', { appType: 'todos' }),
    ],
    [
      'make accounts',
      () => permit({ allowManualProvisioning: false }),
      () => ask('POST organizations/:organizationId/users', newcomer(), organization),
    ],
    [
      'import accounts',
      () => permit({ allowManualProvisioning: false }),
      () => ask('POST organizations/:organizationId/users/import', { users: [newcomer()] }, organization),
    ],
    [
      'change accounts',
      () => permit({ allowManualProvisioning: false }),
      () => ask('PUT organizations/:organizationId/users/:userId', { fullname: 'Anja' }, { ...organization, userId }),
    ],
    [
      'invite strangers to lists',
      () => set({ preventExternalUserAccesses: true }),
      () => ask('POST lists/:listAllId/invites', newcomer(), list),
    ],
    ['sign in with a password', () => permit({ canUsersLoginWithPassword: false }), enter],
  ]
  for (const [what, forbid, attempt] of switches) {
    await permit({ allowManualProvisioning: true })
    if (what === 'install apps')
      await own('DELETE users/me/apps/:appType', { password: anja.password }, { appType: 'todos' })
    else expect(codeOf(await attempt()), what).toBeUndefined()
    await forbid()
    expect(codeOf(await attempt()), what).toBe(code)
  }
  const invitation = { uuid: createUUID(), userUUID: stranger.uuid, roleId: 'listUser' }
  expect((await ask('POST lists/:listAllId/accesses', invitation, list)).error?.code).toBe(code)
  await permit({ canUsersDeleteThemselves: false })
  expect(codeOf(await own('DELETE users/me', { password: anja.password }))).toBe(code)
  await permit({ canUsersDeleteThemselves: true })
  expect(await own('DELETE users/me', { password: anja.password })).toBeUndefined()
})

test('a feed in which an organization hides what people did tells only what they said', async () => {
  const { own, ask, list, entry, workspaceId, set } = await openMember()
  await own('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Hello' }, list)
  await own(
    'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
    { uuid: createUUID(), message: 'Hello' },
    entry,
  )
  const feeds = {
    [activityModes.LIST]: () => own('GET lists/:listAllId/activities', list),
    [activityModes.LIST_ENTRY]: () => own('GET lists/:listAllId/entries/:entryAllId/activities', entry),
    [activityModes.WORKSPACE]: () => own('GET workspaces/:workspaceAllId/activities', { workspaceAllId: workspaceId }),
    [activityModes.USER]: () => own('GET users/me/activities', {}),
  }
  const tellsActions = async (read: () => Promise<{ activities: readonly { type: number }[] }>) => {
    const { activities } = await read()
    expect(activities.some(({ type }) => type === activityTypes.TYPE.COMMENT)).toBe(true)
    return activities.some(({ type }) => type !== activityTypes.TYPE.COMMENT)
  }
  for (const [mode, read] of Object.entries(feeds)) {
    expect(await tellsActions(read), mode).toBe(true)
    await set({ hideActivitiesInMode: { [mode]: true } })
    expect(await tellsActions(read), mode).toBe(false)
  }
  expect((await ask('GET lists/:listAllId/activities', list)).total).toBeGreaterThan(1)
})

test('settings that nobody understands are refused, and the others stay', async () => {
  const { ask, organization } = await openOrganization()
  await ask('PUT organizations/:organizationId/settings', { settings: { hideAppSelector: true } }, organization)
  const malformed: object[] = [
    { hideAppSelector: 'yes' },
    { hideActivitiesInMode: { LIST: 1 } },
    { hideActivitiesInMode: { ELSEWHERE: true } },
    { hideActivitiesInMode: [] },
    { installableApps: { todos: null } },
    { ipAddressRestrictions: [{}] },
    { ipAddressRestrictions: [{ addresses: ['127.0.0.1', '10.0.0.0/33'] }] },
    { ipAddressRestrictions: [{ addresses: ['127.0.0.1', '1:2'] }] },
    { somethingElse: true },
    JSON.parse('{ "__proto__": true }'),
  ]
  for (const settings of malformed)
    expect(
      await ask('PUT organizations/:organizationId/settings', { settings }, organization),
      JSON.stringify(settings),
    ).toMatchObject({ error: { statusCode: 400 } })
  const { settings } = await ask('GET organizations/:organizationId/details', organization)
  expect(settings).toEqual({ hideAppSelector: true })
})
