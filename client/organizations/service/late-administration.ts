import type { Needs } from '#client/core'

type Administration = ReturnType<typeof import('./administration').makeAdministration>

const members: Record<keyof Administration, 1> = {
  addUserToOrganization: 1,
  inviteUserToOrganization: 1,
  removeUserFromOrganization: 1,
  acquireUser: 1,
  updateSettings: 1,
  updatePermissions: 1,
  updateSAMLConfig: 1,
  updateSCIMConfig: 1,
  generateSCIMSecret: 1,
  deleteSCIMSecret: 1,
  getSAMLUrlsForUser: 1,
  authenticateWithSAMLUrl: 1,
  installAppForUser: 1,
  uninstallAppForUser: 1,
  removeUserFromResourcesOfApp: 1,
  removeUserFromResourcesOfAllApps: 1,
  importOrganizationUsers: 1,
}

/** The service comes with home, but few people ever ask for these: their code comes with the first call. */
export function makeLateAdministration(needed: Needs<'HttpService' | 'Injector'>): Administration {
  const load = async () => (await import('./administration')).makeAdministration(needed)
  const calls = (Object.keys(members) as (keyof Administration)[]).map(name => [
    name,
    async (...given: unknown[]) => ((await load())[name] as (...given: unknown[]) => unknown)(...given),
  ])
  return Object.fromEntries(calls)
}
