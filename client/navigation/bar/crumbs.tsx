/** The links of the bar that lead up: a path in a window, one step back on a phone. */
import { component, ignoreCancel, type Observable, type Scope, stateLink, text } from '#client/core'
import { Button, findDialog, getIconClassNamesForList, Icon, iconOf, type MenuItems, MenuToggle } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { findWorkspacesAbove } from './path'

interface Crumb {
  key: string
  title: string
  target: Parameters<typeof stateLink>[1]
}

/** The first is the organization or home. It is empty at home, and for whoever may see nothing but the open list. */
export function followPath(scope: Scope): Observable<readonly Crumb[]> {
  const [{ workspace$, list$ }, urls] = [
    scope.service('NavigationBarParameterService'),
    scope.service('TavrikUrlService'),
  ]
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { organizationsById$ } = scope.service('TavrikOrganizationService')
  const selection = scope.service('SelectedOrganizationService')
  const { getWorkspaceName } = scope.service('SharedAppLogic')
  const { isGuest } = scope.service('AuthenticationService')
  const { getUiVisibilityMap } = scope.service('UiVisibilityService')

  function findTop(): Crumb {
    const workspace = workspace$.getValue()
    const target = { name: 'index' }
    const selected = selection.isAllOrganizationsEnabled() ? undefined : selection.selectedOrganization$.getValue()
    const organization = workspace ? organizationsById$.getValue()[workspace.organizationId ?? Number.NaN] : selected
    return organization
      ? { key: 'organization', title: organization.name, target }
      : { key: 'home', title: text('NAVIGATION.HOME'), target }
  }

  return scope.ComputedObservableValue(() => {
    if (isGuest() || !getUiVisibilityMap().workspaceLists || /^index(\.|$)/.test(urls.state$.getValue().name)) return []
    const above = findWorkspacesAbove(workspace$.getValue(), list$.getValue(), allWorkspacesById$.getValue())
    return [
      findTop(),
      ...above.map(workspace => ({
        key: workspace.uuid,
        title: getWorkspaceName(workspace),
        target: urls.getResourceState({ workspace }),
      })),
    ]
  })
}

interface PathProps {
  path$: Observable<readonly Crumb[]>
  /** So many have room. The others lie in a menu before them. */
  most: number
}

export const Path = component<PathProps>('tavrikNavigationBarPath', ({ path$, most$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  const { workspace$ } = scope.service('NavigationBarParameterService')
  const { isDocked$ } = scope.service('NavigationDialogService')
  const slash = <span aria-hidden="true">/</span>
  return () => {
    // Beside the sidebar the organization stands there already.
    const path = path$.getValue().slice(Number(isDocked$.getValue()))
    const folded = path.slice(0, Math.max(0, path.length - most$.getValue()))
    return (
      <>
        {folded.length > 0 && (
          <>
            <MenuToggle
              items={() => folded.map(({ title, target }) => ({ title, onPress: () => void urls.goToState(target) }))}
            >
              <Button kind="quiet" size="s" icon="dots" label={text('NAVIGATION.WHOLE_PATH')} />
            </MenuToggle>
            {slash}
          </>
        )}
        {path.slice(folded.length).map(({ key, title, target }) => [
          <a key={key} dir="auto" {...stateLink(scope, target)}>
            {title}
          </a>,
          key === workspace$.getValue()?.uuid && <ListsMenu />,
          slash,
        ])}
      </>
    )
  }
})

/** Beside the folder of the open list: the way to its other lists. */
const ListsMenu = component('tavrikNavigationBarLists', (_, scope) => {
  const { workspace$, list$ } = scope.service('NavigationBarParameterService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const urls = scope.service('TavrikUrlService')
  const create = findDialog(scope, 'CreateResourceDialog')
  const settings = findDialog(scope, 'WorkspaceDialog')
  const present$ = scope.ComputedObservableValue(() => allWorkspacesById$.getValue()[workspace$.getValue()?.id ?? -1])

  function items(workspace: Workspace): MenuItems {
    const canCreate = hasPermissionsInResource({ workspaceId: workspace.id, permissions: ['createListsInWorkspace'] })
    return [
      ...(workspace.lists ?? []).map(list => ({
        title: list.name,
        icon: iconOf(getIconClassNamesForList(list)),
        color: list.iconBackgroundColor ?? list.iconColor ?? undefined,
        isSelected: list.id === list$.getValue()?.id,
        onPress: () => void urls.goToState(urls.getResourceState({ list })),
      })),
      'line',
      canCreate &&
        create && {
          title: text('BUTTONS.CREATE'),
          icon: 'plus',
          onPress: () => void create({ workspace }).open().catch(ignoreCancel),
        },
      settings && {
        title: text('ACCOUNT.MENU.SETTINGS'),
        icon: 'settings',
        onPress: () => void settings({ workspace }).open().catch(ignoreCancel),
      },
    ]
  }
  return () => {
    const workspace = present$.getValue()
    return (
      workspace &&
      list$.getValue() && (
        <MenuToggle items={() => items(workspace)} heading={workspace.name}>
          <Button kind="quiet" size="s" icon="selector" label={text('NAVIGATION.LISTS_IN', { name: workspace.name })} />
        </MenuToggle>
      )
    )
  }
})

export const WayBack = component<Pick<PathProps, 'path$'>>('tavrikNavigationBarBack', ({ path$ }, scope) => {
  const history = scope.service('TavrikHistoryService')
  const last = history.getLastState()
  // Whoever came from home expects to be there again, however deep this lies.
  const isFromHome = (typeof last === 'string' ? last : last?.name) === 'index'
  return () => {
    const path = path$.getValue()
    const above = path.length > 1 && !isFromHome ? path.at(-1) : undefined
    return (
      path.length > 0 && (
        <a
          {...stateLink(scope, above?.target ?? { name: 'index' }, {
            class: 'tavrik-navigation-bar__back ui-button ui-button--quiet',
          })}
        >
          <Icon name="chevron-left" size="l" />
          <span class="ui-truncate" dir="auto">
            {above?.title ?? text('NAVIGATION.HOME')}
          </span>
        </a>
      )
    )
  }
})
