/**
 * `SelectedOrganizationService`: the one organization whose workspaces the navigation shows. The choice stays on the
 * device, also while its organization can't be chosen: the person's own stands in for so long.
 */
import { sortBy } from 'es-toolkit'
import { type ItemStorage, type Needs, peek, Scope, text } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import type { Organization } from '#contract/organizations'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { countMembers, nameRole } from '../service/facts'

export type SelectedOrganizationService = ReturnType<typeof makeSelectedOrganizationService>

declare module '#client/core' {
  interface Services {
    SelectedOrganizationService: SelectedOrganizationService
  }
}

interface Selection {
  organizationId?: number
  showAll?: boolean
}

/**
 * Each window keeps its own choice, and a new one begins with the latest: who has work open beside something private
 * would else find the folders of one in the window of the other, and make the next there.
 */
const ofEachWindow = (device: ItemStorage, window: ItemStorage): ItemStorage => ({
  getItem: key => window.getItem(key) ?? device.getItem(key),
  setItem(key, text) {
    for (const storage of [window, device]) storage.setItem(key, text)
  },
  removeItem(key) {
    for (const storage of [window, device]) storage.removeItem(key)
  },
})

export const selectedOrganizationNeeds = [
  'TavrikOrganizationService',
  'WorkspacesAndListsLiveCache',
  'AuthenticationService',
  'appConfig',
  'Injector',
  'LocalStorageService',
  'SessionStorageService',
] as const

export function makeSelectedOrganizationService(needed: Needs<(typeof selectedOrganizationNeeds)[number]>) {
  const {
    TavrikOrganizationService: organizations,
    WorkspacesAndListsLiveCache: cache,
    AuthenticationService,
    appConfig,
  } = needed
  const { organizationsById$, primaryOrganizationId$ } = organizations
  const scope = new Scope('SelectedOrganizationService')
  const derive = <T>(compute: () => T) => scope.ComputedObservableValue(compute)

  // Older versions stored the id alone.
  const stored$ = scope.PersistedObservableValue<Selection | number | null>({
    key: 'tavrik-selected-organization',
    value: null,
    storage: ofEachWindow(needed.LocalStorageService, needed.SessionStorageService),
  })
  const selection$ = derive((): Selection => {
    const stored = stored$.getValue()
    return typeof stored === 'number' ? { organizationId: stored } : (stored ?? {})
  })
  const store = (changed: Selection) => stored$.setValue({ ...peek(selection$), ...changed })

  function isLegacyMode(): boolean {
    const before = appConfig.get('SelectedOrganizationService.useLegacyModeForUsersRegisteredBefore')
    const registered = AuthenticationService.currentUser$.getValue()?.registered_at
    return Boolean(before && registered && Date.parse(registered) < Date.parse(before))
  }
  const isAllOrganizationsEnabled = (): boolean =>
    appConfig.get('SelectedOrganizationService.alwaysShowAllResources') ||
    (isLegacyMode() && selection$.getValue().showAll === true)

  const selectableOrganizations$ = derive(() => {
    const primaryId = primaryOrganizationId$.getValue()
    const workedIn = new Set(
      cache.workspaces$
        .getValue()
        .flatMap(workspace => (isWorkspacePrivateChat(workspace) ? [] : workspace.organizationId)),
    )
    const selectable = Object.values(organizationsById$.getValue()).filter(
      ({ id, role }) => id === primaryId || role || workedIn.has(id),
    )
    return sortBy(selectable, [({ id }) => Number(id !== primaryId), 'id'])
  })
  /**
   * On a device where nobody has chosen yet: where this person worked last, else the only one that holds anything. Before
   * there is anything: the one that they were invited to.
   */
  function findWorkedIn(): number | null | undefined {
    const workspaces = cache.workspaces$.getValue().filter(workspace => !isWorkspacePrivateChat(workspace))
    const recent = AuthenticationService.getUserSettings().recentListShortIds ?? []
    for (const shortId of recent) {
      const last = workspaces.find(({ lists }) => lists?.some(list => list.shortId === shortId))
      if (last) return last.organizationId
    }
    const isNothingThere = !workspaces.length && !cache.isLoading$.getValue() && !cache.failure$.getValue()
    if (isNothingThere) return selectableOrganizations$.getValue().at(-1)?.id
    const [only, ...others] = new Set(workspaces.map(({ organizationId }) => organizationId))
    return others.length ? undefined : only
  }
  const selectedOrganizationId$ = derive(() => {
    const [{ organizationId }, selectable] = [selection$.getValue(), selectableOrganizations$.getValue()]
    const isChosen = Number.isFinite(organizationId)
    const wanted = isChosen ? organizationId : (findWorkedIn() ?? selectable[0]?.id)
    return selectable.find(({ id }) => id === wanted)?.id ?? primaryOrganizationId$.getValue()
  })
  const selectedOrganization$ = derive(
    () => organizationsById$.getValue()[selectedOrganizationId$.getValue() ?? Number.NaN],
  )

  function keepSelected(workspaces: readonly Workspace[]): readonly Workspace[] {
    const id = selectedOrganizationId$.getValue()
    return id === undefined || isAllOrganizationsEnabled()
      ? workspaces
      : workspaces.filter(({ organizationId }) => organizationId === id)
  }
  const workspaces$ = derive(() => keepSelected(cache.workspaces$.getValue()))
  const workspacesById$ = derive(
    (): Readonly<Record<number, Workspace>> => Object.fromEntries(workspaces$.getValue().map(each => [each.id, each])),
  )

  return {
    isLegacyMode,
    isAllOrganizationsEnabled,
    setShowAllOrganizations(value: boolean): void {
      if (isLegacyMode()) store({ showAll: Boolean(value) })
    },
    selectableOrganizations$,
    selectedOrganizationId$,
    selectedOrganization$,
    setSelectedOrganizationId(organizationId: number | null | undefined): void {
      if (organizationId && peek(organizationsById$)[organizationId]) store({ organizationId })
    },
    selectedOrganizationDisplayName$: derive(() => {
      const name = selectedOrganization$.getValue()?.name
      if (name === undefined) return ''
      return isLegacyMode() && isAllOrganizationsEnabled()
        ? `${name} (+${selectableOrganizations$.getValue().length - 1})`
        : name
    }),
    isLoading$: derive(() => cache.isLoading$.getValue() || organizations.isLoading$.getValue()),

    workspaces$,
    workspacesById$,
    lists$: derive((): readonly List[] => workspaces$.getValue().flatMap(({ lists }) => lists ?? [])),
    recentLists$: derive(() => {
      const recent = needed.Injector.get('TavrikRecentListsService').recentLists$.getValue()
      return recent.filter(({ workspaceId }) => workspacesById$.getValue()[workspaceId])
    }),
    async getWorkspacesWithLists() {
      const [workspaces] = await Promise.all([
        cache.getWorkspacesWithLists(),
        organizations.getOrganizationOfCurrentUser(),
      ])
      return keepSelected(workspaces)
    },
    getWorkspacesWithPermissions: (params: { permissions?: readonly Permission[] }) =>
      keepSelected(cache.getWorkspacesWithPermissions(params)),
    getWorkspacesInWhichWeCanCreateLists: () => keepSelected(cache.getWorkspacesInWhichWeCanCreateLists()),
    getOrganizationInfos(organization: Organization | null | undefined): string {
      if (!organization) return ''
      const role = nameRole(organization)
      return role ? `${role} · ${countMembers(organization)}` : text('ORGANIZATION_GUEST')
    },
  }
}
