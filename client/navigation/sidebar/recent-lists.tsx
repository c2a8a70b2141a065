import { component, stateLink, text } from '#client/core'
import { Icon, ResourceIcon } from '#client/ui'
import type { List } from '#contract/lists'
import { isListNotesList } from '#shared/lists/resource-types'
import { nameWithFolder } from '#shared/places/names'
import { findWorkspacesAbove } from '../bar/path'

const key = 'recent-lists'
/** The sidebar is for finding the way back: what was opened longer ago stands in the tree. */
const maxShown = 3
/** With fewer lists the tree itself shows them at a glance. */
const minLists = 8

/** The lists that the user opened last, above the tree. */
export const RecentLists = component('tavrikNavigationRecentLists', (_, scope) => {
  const collapse = scope.service('NavigationCollapseService')
  const { recentLists$, workspaces$, workspacesById$ } = scope.service('SelectedOrganizationService')
  const urls = scope.service('TavrikUrlService')
  const { list$ } = scope.service('NavigationBarParameterService')

  /** The tree marks it, unless a closed folder hides it there. */
  const isMarked = (list: List) =>
    list$.getValue()?.uuid === list.uuid &&
    findWorkspacesAbove(workspacesById$.getValue()[list.workspaceId] ?? null, list, workspacesById$.getValue()).some(
      ({ id }) => collapse.isWorkspaceCollapsed({ id: id }),
    )

  const nameWorkspace = (list: List) => workspacesById$.getValue()[list.workspaceId]?.name
  /** The notes of every notebook are called the same. */
  const nameOf = (list: List) =>
    (isListNotesList(list) && nameWorkspace(list)) || nameWithFolder(list, workspaces$.getValue())

  return () => {
    const count = workspaces$.getValue().reduce((sum, { lists = [] }) => sum + lists.length, 0)
    const lists = recentLists$.getValue().slice(0, maxShown)
    if (count < minLists || !lists.length) return null
    const isOpen = !collapse.isCollapsed({ key })
    return (
      <div class="tavrik-navigation-compact-list-container">
        <button
          type="button"
          class="tavrik-navigation-tree__header ui-nav-label"
          aria-expanded={isOpen}
          onClick={event => collapse.toggleCollapsed({ key, event })}
        >
          <span class="ui-truncate">{text('NAVIGATION.RECENT')}</span>
          <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
        </button>
        {isOpen &&
          lists.map(list => (
            <a
              key={list.uuid}
              {...stateLink(scope, urls.getResourceState({ list }), { class: 'ui-nav-row' })}
              aria-current={isMarked(list) ? 'page' : undefined}
              title={nameWorkspace(list) ?? text('ERRORS.NOT_FOUND.NAME')}
            >
              <ResourceIcon resource={list} resourceType="list" size="bare" />
              <span class="ui-truncate" dir="auto">
                {nameOf(list)}
              </span>
            </a>
          ))}
      </div>
    )
  }
})
