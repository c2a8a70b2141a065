import {
  component,
  ignoreCancel,
  type Observable,
  ObservableValue,
  peek,
  stateLink,
  tavrikIsOnMobile,
  tavrikIsOnTouchScreen,
  text,
} from '#client/core'
import { countNews } from '#client/shell'
import { Button, Count, classes, findDialog, Icon, ResourceIcon } from '#client/ui'
import { isFolder, type TreeResource } from './nodes'
import { rowAttributes } from './row-elements'

/** All that a row shows, and nothing of the tree around it: it is drawn again only when one of these changes. */
export type TreeRowData = TreeResource & {
  id: number
  depth: number
  place: number
  count: number
  /** Absent where there is nothing to fold. */
  isOpen: boolean | undefined
  isSelected: boolean
  /** The one row of its tree that Tab comes to. */
  isTabStop: boolean
}

interface TreeRowProps {
  row: TreeRowData
  onMenu: (button: HTMLElement, href: string) => void
}

/**
 * There they show only under pointer or focus, so a row makes them when one of these first comes: they are half of its
 * cost.
 */
const hidesButtons = matchMedia('(hover: hover)').matches && !tavrikIsOnTouchScreen

/** A link to a list or workspace. A press on a control inside it is none on the link. */
export const TreeRow = component<TreeRowProps>('tavrikNavigationTreeRow', (props, scope) => {
  const urls = scope.service('TavrikUrlService')
  const names = scope.service('SharedAppLogic')
  const appConfig = scope.service('appConfig')
  const row$: Observable<TreeRowData> = scope.DistinctObservableValue(() => props.row$.getValue())
  const targetOf = ({ resourceType, resource }: TreeRowData) => urls.getResourceState({ [resourceType]: resource })
  // Each step of the router makes every target anew, and few of them differ.
  const target$ = scope.DistinctObservableValue(() => targetOf(row$.getValue()))
  const href$ = scope.ComputedObservableValue(() => urls.getHref(target$.getValue()) ?? '')
  /** An open folder leaves it to its rows. */
  const news$ = scope.ComputedObservableValue(() => {
    const { resourceType, id, isOpen } = row$.getValue()
    return countNews(scope, resourceType === 'list' ? { listId: id } : { workspaceId: id, isAlone: isOpen === true })
  })
  const wasNear$ = ObservableValue(!hidesButtons)
  const comeNear = () => wasNear$.setValue(true)
  // Where the buttons always show, one is enough: the menu offers it too.
  const create = tavrikIsOnMobile ? undefined : findDialog(scope, 'CreateResourceDialog')
  const { hasPermissionsInResource } = scope.service('UserAccessService')

  function toggle(event: MouseEvent): void {
    scope.service('NavigationCollapseService').toggleWorkspaceCollapsed({ id: peek(row$).id, event })
    event.preventDefault()
  }
  function open(event: MouseEvent): void {
    const row = peek(row$)
    const building =
      row.resourceType === 'list' &&
      row.resource.isBuilding &&
      findDialog(scope, 'ListImportInProgressDialog')?.({ list: row.resource })
    if (building && !event.defaultPrevented) {
      event.preventDefault()
      void building.open().catch(ignoreCancel)
    } else if (
      row.resourceType === 'workspace' &&
      !appConfig.get('tavrikNestedNavigationWorkspaces.openWorkspaceState')
    )
      toggle(event)
    else stateLink(scope, targetOf(row), { options: { reload: true } }).onClick(event)
  }
  function openMenu(event: MouseEvent): void {
    // A finger that rests begins a drag, and with Shift the browser's own menu comes.
    if (event.defaultPrevented || (event.shiftKey && event.button === 2)) return
    event.preventDefault()
    const button = (event.currentTarget as Element).closest('a')?.querySelector<HTMLElement>('[aria-haspopup=menu]')
    if (button) props.onMenu(button, peek(href$))
  }
  function createInside(event: MouseEvent): void {
    event.preventDefault()
    const row = peek(row$)
    if (row.resourceType === 'workspace') void create?.({ workspace: row.resource }).open().catch(ignoreCancel)
  }

  function drawMark({ isOpen, ...row }: TreeRowData) {
    const icon = <ResourceIcon resource={row.resource} resourceType={row.resourceType} size="bare" />
    if (isOpen === undefined) return icon
    const isPlainFolder = isFolder(row) && !row.resource.iconClassNames && !row.resource.imageId
    return (
      // The arrows do the same, and the row says how it stands.
      <span class="tavrik-navigation-tree__toggle" aria-hidden="true" onClick={toggle}>
        {!isPlainFolder && icon}
        <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
      </span>
    )
  }

  function drawButtons(row: TreeRowData, name: string) {
    const canCreate =
      create &&
      isFolder(row) &&
      hasPermissionsInResource({ workspaceId: row.id, permissions: ['createListsInWorkspace'] })
    const tool = { kind: 'quiet', size: 's', tabIndex: row.isTabStop ? 0 : -1 } as const
    return (
      <span class="tavrik-navigation-tree__actions">
        {canCreate && (
          <Button {...tool} icon="plus" label={text('NAVIGATION.CREATE_IN', { name })} onPress={createInside} />
        )}
        <Button {...tool} icon="dots" label={text('NAVIGATION.MORE')} aria-haspopup="menu" onPress={openMenu} />
      </span>
    )
  }

  return () => {
    const row = row$.getValue()
    const name = row.resourceType === 'list' ? names.getListName(row.resource) : names.getWorkspaceName(row.resource)
    const isMuted = row.resourceType === 'list' && appConfig.getInContext('isListMuted', { list: row.resource })
    return (
      <a
        {...rowAttributes(row)}
        href={href$.getValue()}
        draggable={false}
        role="treeitem"
        aria-label={news$.getValue() > 0 ? `${name} ${text('UI.NEW_COUNT', { count: news$.getValue() })}` : name}
        aria-level={row.depth + 1}
        aria-posinset={row.place}
        aria-setsize={row.count}
        aria-expanded={row.isOpen}
        aria-current={row.isSelected ? 'page' : undefined}
        tabIndex={row.isTabStop ? 0 : -1}
        class={classes(
          'tavrik-navigation-tree__row ui-nav-row',
          row.isSelected && 'tavrik-navigation__selected-list',
          row.isOpen !== undefined && 'tavrik-nested-navigation-workspaces__row--collapsible',
        )}
        style={{ '--ui-level': row.depth }}
        onClick={open}
        onContextMenu={openMenu}
        onMouseEnter={nameInFull}
        onPointerEnter={comeNear}
        onFocus={comeNear}
      >
        {drawMark(row)}
        <span class="ui-truncate" dir="auto">
          {name}
        </span>{' '}
        {isMuted && <Icon name="bell-off" />}
        {news$.getValue() > 0 && (
          <span class="ui-push">
            <Count isNew value={news$.getValue()} />
          </span>
        )}
        {(wasNear$.getValue() || row.isTabStop) && drawButtons(row, name)}
      </a>
    )
  }
})

/** Only a name that is cut needs a tip. */
function nameInFull({ currentTarget: row }: { currentTarget: HTMLElement }): void {
  const name = row.querySelector<HTMLElement>('.ui-truncate')
  if (name) name.title = name.scrollWidth > name.clientWidth ? (name.textContent ?? '') : ''
}
