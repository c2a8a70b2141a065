/*
 * Draws the workspaces grouped by organization, each group under a heading that opens and closes
 * it. The sections are computed from the workspaces and organizations that the services hold; a
 * second computed value puts loading and failure around them, and Loaded draws the skeleton, the
 * empty text or the sections from that. Whether a section is open is kept by the collapse service,
 * not here.
 */
import './tree.css'
import { sortBy } from 'es-toolkit'
import { component, peek, text } from '#client/core'
import { Icon, Loaded, type Loading, Skeleton } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isListNotesList, isWorkspaceNotebook } from '#shared/lists/resource-types'
import { isInTree, type TreeWorkspace } from './nodes'
import { TreeRows } from './tree-rows'

interface Section {
  id: number
  name: string
  workspaces: readonly TreeWorkspace[]
}

/** The workspaces with their lists, a section for each organization that is shown. */
export const ResourceTree = component('tavrikNavigationResourceTreeSection', (_, scope) => {
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const collapse = scope.service('NavigationCollapseService')
  const { workspaces$, selectedOrganizationId$, isLoading$ } = scope.service('SelectedOrganizationService')
  const organizations = scope.service('TavrikOrganizationService')

  // In their own app notebooks have no other place.
  const isOfNotebooks = scope.service('globals').appType === 'quillbrook'
  const isShown = isOfNotebooks ? isWorkspaceNotebook : isInTree

  const sections$ = scope.ComputedObservableValue((): Section[] => {
    const shown = workspaces$.getValue().filter(isShown)
    // Their own rows lead to their notes.
    const withoutNotes = ({ lists, ...workspace }: Workspace) => ({
      ...workspace,
      lists: lists?.filter(list => !isListNotesList(list)),
    })
    // Only the top level is divided by organization below. What is nested goes along with the
    // workspace around it.
    const top = cache.buildNestedWorkspaces(isOfNotebooks ? shown.map(withoutNotes) : shown)
    // The selected organization gives 0 and the others 1, so it comes first and the rest follow by
    // name: with Zeta selected, the order is Zeta, Alpha, Beta.
    const inOrder = sortBy(Object.values(organizations.organizationsById$.getValue()), [
      ({ id }) => Number(id !== selectedOrganizationId$.getValue()),
      'name',
    ])
    // An organization with nothing to show gets no section, so an empty array means that there is
    // nothing to draw at all.
    return inOrder
      .map(({ id, name }) => ({ id, name, workspaces: top.filter(({ organizationId }) => organizationId === id) }))
      .filter(({ workspaces }) => workspaces.length)
  })
  // The order of the cases matters. Sections that exist are shown even while loading or after a
  // failure; with none, loading comes before the error. Empty without either counts as loaded,
  // which leads to the empty text.
  const state$ = scope.ComputedObservableValue((): Loading<Section[]> => {
    const value = sections$.getValue()
    const error = cache.failure$.getValue() ?? organizations.failure$.getValue()
    if (!value.length && isLoading$.getValue()) return { at: 'loading' }
    return !value.length && error ? { at: 'failed', error } : { at: 'loaded', value }
  })
  function reload(): void {
    // Only the sources that failed are loaded again, and nobody waits for them here: the result
    // arrives through state$.
    for (const source of [cache, organizations]) if (peek(source.failure$)) void source.reload()
  }
  // The shape that Loaded takes. Nothing is written through it, so setValue does nothing.
  const sections = { state$, reload, setValue: () => {} }

  // Passed straight to map, hence the unused index and the whole array as third argument. A single
  // section of an organization that isn't selected still shows its name.
  function drawSection({ id, name, workspaces }: Section, _: number, all: readonly Section[]) {
    // The selected organization is named above already.
    const label =
      all.length === 1 && id === selectedOrganizationId$.getValue()
        ? text(isOfNotebooks ? 'NOTEBOOKS.TITLE' : 'NAVIGATION.WORKSPACES')
        : name
    // While a section is closed, its TreeRows are not mounted at all.
    const isOpen = collapse.isOrganizationOpen({ id })
    return (
      <div key={id} class="tavrik-navigation-tree tavrik-navigation-compact-list-container">
        <button
          type="button"
          class="tavrik-navigation-tree__header ui-nav-label"
          aria-expanded={isOpen}
          data-onboarding-anchor-id="tavrik-navigation-resource-tree:organization"
          onClick={event => collapse.toggleOrganizationCollapsed({ id, event })}
        >
          <span class="ui-truncate" dir="auto">
            {label}
          </span>
          <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
        </button>
        {isOpen && <TreeRows workspaces={workspaces} label={label} />}
      </div>
    )
  }

  // The widths double as keys, so no two may be equal.
  const skeleton = (
    <div class="tavrik-navigation-tree__skeleton">
      {['40%', '65%', '50%', '70%'].map(width => (
        <Skeleton key={width} width={width} />
      ))}
    </div>
  )
  const drawEmpty = () => (
    <p class="tavrik-navigation-tree__empty">
      <Icon name="folder-open" />
      {text('NAVIGATION.NO_WORKSPACES')}
    </p>
  )
  return () => (
    <Loaded of={sections} skeleton={skeleton} empty={drawEmpty()}>
      {all => all.map(drawSection)}
    </Loaded>
  )
})
