/**
 * `CreationPlacesService`: where this person may create something new. Whatever creates entries, lists, forms, folders,
 * imports or copies asks here, so that nobody is led to a place that refuses them. A drawing that asks follows the
 * answers.
 *
 * Of several lists comes first the one that is open, then the one used last, then the first; of several folders the one
 * that is open.
 */
import type { Needs } from '#client/core'
import type { List, Workspace } from '#contract/lists'

export type CreationPlacesService = ReturnType<typeof makeCreationPlacesService>

declare module '#client/core' {
  interface Services {
    CreationPlacesService: CreationPlacesService
  }
}

export type WorkspaceWithLists = Workspace & { lists: List[] }
/** An entry, or a view such as a form. */
type CreationInList = 'CREATE_LIST_ENTRY' | 'CREATE_LIST_VIEW'

export const creationPlacesNeeds = [
  'UserAccessService',
  'WorkspacesAndListsLiveCache',
  'SelectedOrganizationService',
  'TavrikOrganizationService',
  'TavrikRecentListsService',
] as const

export function makeCreationPlacesService({
  UserAccessService: { can },
  WorkspacesAndListsLiveCache: cache,
  SelectedOrganizationService: selection,
  TavrikOrganizationService: organizations,
  TavrikRecentListsService: recent,
}: Needs<(typeof creationPlacesNeeds)[number]>) {
  const takes = (action: CreationInList) => (list: List) => can(action, { listId: list.id })
  const isAmong =
    (places: readonly { id: number }[]) =>
    ({ id }: { id: number }) =>
      places.some(place => place.id === id)

  /** All lists of the app unless others are given. Workspaces without a list that takes something are left out. */
  function getWorkspacesWithLists(
    workspaces: readonly Workspace[] = cache.workspaces$.getValue(),
    action: CreationInList = 'CREATE_LIST_ENTRY',
  ): readonly WorkspaceWithLists[] {
    return workspaces.flatMap(workspace => {
      const lists = workspace.lists?.filter(takes(action)) ?? []
      return lists.length ? [{ ...workspace, lists }] : []
    })
  }

  /** `usedLast` are the lists to which something was added before, the last one first. */
  function chooseList(
    workspaces: readonly Workspace[] = cache.workspaces$.getValue(),
    { open, usedLast = [] }: { open?: List | null; usedLast?: readonly List[] } = {},
  ): List | undefined {
    const lists = getWorkspacesWithLists(workspaces).flatMap(workspace => workspace.lists)
    const preferred = [...(open ? [open] : []), ...usedLast, ...recent.recentLists$.getValue()]
    const found = preferred.find(isAmong(lists))
    return lists.find(({ id }) => id === found?.id) ?? lists[0]
  }

  const mayCreateWorkspaceIn = (organizationId: number | undefined) =>
    organizationId !== undefined && can('CREATE_WORKSPACE', { organizationId })

  /** The selected organization, unless nothing can be created in it: then one's own, or any that permits it. */
  function chooseOrganizationId(): number | undefined {
    const selectedId = selection.selectedOrganizationId$.getValue()
    const others = Object.values(organizations.organizationsById$.getValue()).map(({ id }) => id)
    const ids = [selectedId, organizations.primaryOrganizationId$.getValue(), ...others]
    return ids.find(mayCreateWorkspaceIn) ?? selectedId
  }

  /**
   * Folders that take lists, and with them forms, imports and copies. Whoever can have none in the selected
   * organization gets those of the others.
   */
  function getFolders(): readonly Workspace[] {
    const selected = selection.getWorkspacesInWhichWeCanCreateLists()
    const isStuck = !selected.length && !mayCreateWorkspaceIn(selection.selectedOrganizationId$.getValue())
    return isStuck ? cache.getWorkspacesInWhichWeCanCreateLists() : selected
  }

  /** Undefined where the person has to create a folder first. */
  function chooseFolder(open?: Workspace | null): Workspace | undefined {
    const folders = getFolders()
    return folders.find(({ id }) => id === open?.id) ?? folders[0]
  }

  return { getWorkspacesWithLists, chooseList, getFolders, chooseFolder, chooseOrganizationId }
}
