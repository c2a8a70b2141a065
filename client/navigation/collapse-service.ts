/**
 * `NavigationCollapseService`: which parts of the tree somebody has closed on this device. All others are open. A
 * drawing that asks follows.
 */
import { type Needs, peek, Scope } from '#client/core'

export type NavigationCollapseService = ReturnType<typeof makeCollapseService>

declare module '#client/core' {
  interface Services {
    NavigationCollapseService: NavigationCollapseService
  }
}

interface ByKey {
  key: string
  /** A press that an inner control has taken toggles nothing. */
  event?: Event
}

export function makeCollapseService({ ApplicationEventBus }: Needs<'ApplicationEventBus'>) {
  const scope = new Scope('NavigationCollapseService')
  const collapsed$ = scope.PersistedObservableValue<Readonly<Record<string, boolean>> | undefined>({
    key: 'tavrik-navigation-collapsed-state',
    value: {},
  })
  scope.own(ApplicationEventBus.on('tavrik-user-logged-out', () => collapsed$.setValue({})))

  const isCollapsed = ({ key }: ByKey) => collapsed$.getValue()?.[key] === true
  const isOpen = (node: ByKey) => !isCollapsed(node)
  const setCollapsed = ({ key, collapsed }: ByKey & { collapsed: boolean }) =>
    collapsed$.setValue({ ...peek(collapsed$), [key]: collapsed })
  const collapse = ({ key }: ByKey) => setCollapsed({ key, collapsed: true })
  const open = ({ key }: ByKey) => setCollapsed({ key, collapsed: false })
  function toggleCollapsed({ key, event }: ByKey): void {
    if (!event?.defaultPrevented) setCollapsed({ key, collapsed: isOpen({ key }) })
  }

  const getKeyForWorkspaceId = (id: number) => `workspace-${id}`
  const getKeyForOrganizationId = (id: number) => `organization-${id}`
  const byId =
    (getKey: (id: number) => string) =>
    <Answer>(operation: (node: ByKey) => Answer) =>
    ({ id, event }: { id: number; event?: Event }) =>
      operation({ key: getKey(id), event })
  const ofWorkspace = byId(getKeyForWorkspaceId)
  const ofOrganization = byId(getKeyForOrganizationId)

  return {
    isCollapsed,
    isOpen,
    setCollapsed,
    collapse,
    open,
    toggleCollapsed,
    getKeyForWorkspaceId,
    getKeyForOrganizationId,
    isWorkspaceOpen: ofWorkspace(isOpen),
    isWorkspaceCollapsed: ofWorkspace(isCollapsed),
    openWorkspace: ofWorkspace(open),
    collapseWorkspace: ofWorkspace(collapse),
    toggleWorkspaceCollapsed: ofWorkspace(toggleCollapsed),
    isOrganizationOpen: ofOrganization(isOpen),
    isOrganizationCollapsed: ofOrganization(isCollapsed),
    openOrganization: ofOrganization(open),
    collapseOrganization: ofOrganization(collapse),
    toggleOrganizationCollapsed: ofOrganization(toggleCollapsed),
  }
}
