/** `TavrikOrganizationService`: the page's one place for the organizations that the person belongs to or works in. */
import { ifRefused, keepTrying, type Needs, ObservableValue, peek, Scope } from '#client/core'
import { type Dialog, findDialog } from '#client/ui'
import type { Organization } from '#contract/organizations'
import { makeCaptchaLoader } from './captcha'
import { facts } from './facts'
import { holdOrganizations } from './held-organizations'
import { makeLateAdministration } from './late-administration'

export type TavrikOrganizationService = ReturnType<typeof makeOrganizationService>

declare module '#client/core' {
  interface Services {
    TavrikOrganizationService: TavrikOrganizationService
  }
}

type In = { organizationId: number }

export const organizationNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'WorkspacesAndListsLiveCache',
  'HttpService',
  'Injector',
  'globals',
] as const

export function makeOrganizationService(needed: Needs<(typeof organizationNeeds)[number]>) {
  const { TavrikStore, WorkspacesAndListsLiveCache: cache, Injector } = needed
  const scope = new Scope('TavrikOrganizationService')
  const { whenLoaded, ...held } = holdOrganizations(scope, needed)
  const { organizationsById$, primaryOrganizationId$ } = held
  const organizationOfCurrentUser$ = scope.ComputedObservableValue(
    () => organizationsById$.getValue()[primaryOrganizationId$.getValue() ?? Number.NaN],
  )

  const getOrganization = ({ organizationId }: { organizationId: number | null | undefined }) =>
    whenLoaded().then(() => peek(organizationsById$)[organizationId ?? Number.NaN])
  const getOrganizationOfCurrentUser = () => whenLoaded().then(() => peek(organizationOfCurrentUser$))
  async function getOrganizationForWorkspace({ workspaceId }: { workspaceId: number }) {
    const workspace = await cache
      .getWorkspace({ id: workspaceId }, { loadIfNotInCache: false })
      .catch(ifRefused(undefined))
    return (await getOrganization({ organizationId: workspace?.organizationId })) ?? null
  }

  /** The administration is a part of the person's own settings, which bring the services of all their pages. */
  const openOrganizationSettingsDialog = async ({
    organizationId,
    initialTab = 'organization',
  }: In & { initialTab?: string }): Promise<void> =>
    needed.AuthenticationService.openProfileDialog({ organizationId, initialTab } as never)

  async function getOrganizationGroupDialog({
    organizationId,
    groupId,
  }: In & { groupId: number }): Promise<Dialog<unknown> | null> {
    const organization = peek(organizationsById$)[organizationId]
    if (!organization) {
      console.error('Organization not found', organizationId)
      return null
    }
    const resources = await TavrikStore.organization({ id: organizationId }).loadResources()
    const group = resources.groups.find(({ id }) => id === groupId)
    if (!group) {
      console.error('Group not found', organizationId, groupId)
      return null
    }
    const input = {
      resources$: ObservableValue(resources),
      group$: ObservableValue(group),
      organization$: ObservableValue(organization),
    }
    return findDialog(Injector, 'OrganizationGroupDialog')?.(input) ?? null
  }

  return {
    ...held,
    ...facts,
    ...makeLateAdministration(needed),
    initializeRecaptcha: makeCaptchaLoader(needed),
    organizationOfCurrentUser$,
    onChange: (callback: () => void) => organizationsById$.onChange(() => callback()),

    getOrganization,
    getOrganizationOfCurrentUser,
    getOrganizationForWorkspace,
    async getOrganizationForList({ listId }: { listId: number }) {
      const list = await cache.getList({ id: listId }, { loadIfNotInCache: false })
      return list ? getOrganizationForWorkspace(list) : null
    },
    async getGroupsForOrganizationOfCurrentUser() {
      const organization = await getOrganizationOfCurrentUser()
      return organization ? TavrikStore.organizationGroups({ organizationId: organization.id }).load() : []
    },
    async loadUsersOfOrganization({ organizationId }: In) {
      const userIds = (await getOrganization({ organizationId }))?.volumeDetails?.userIds ?? []
      const known = await TavrikStore.users().loadByIds(userIds)
      if (known.length === userIds.length) return known
      // The others come with its accesses. Without a connection those who are known have to do until then.
      const { load } = TavrikStore.organizationAccesses({ organizationId })
      await load().catch(keepTrying(TavrikStore, load))
      return TavrikStore.users().loadByIds(userIds)
    },
    canCurrentUserManageOrganization: ({ organizationId }: In) =>
      TavrikStore.currentUser().hasPermissions({ organizationId, permissions: ['updateOrganization'] }),
    doesCurrentUserOwnOrganization: async ({ id }: Pick<Organization, 'id'>) =>
      (await getOrganization({ organizationId: id }))?.roleId === 'organizationOwner',

    openOrganizationSettingsDialog,
    async openPrimaryOrganizationSettingsDialog({ initialTab }: { initialTab?: string } = {}) {
      const organization = await getOrganizationOfCurrentUser()
      return organization && openOrganizationSettingsDialog({ organizationId: organization.id, initialTab })
    },
    getOrganizationGroupDialog,
  }
}
