/** The navigation itself, the same in the sidebar and in the dialog. */
import './sidebar.css'
import { component, findOut, peek, stateLink, type TextKey, tavrikIsOnMobilePhone, text } from '#client/core'
import { countNews } from '#client/shell'
import { Count, DialogToggle, Icon, type IconName, OrganizationTile } from '#client/ui'
import { showOrganization } from '../show-organization'
import { isInTree } from '../tree/nodes'
import { ResourceTree } from '../tree/resource-tree'
import { LateButton, openSearch } from './buttons'
import { RecentLists } from './recent-lists'

/** Each is offered where the app has its screen. On phones the navigation lies over home. */
const screens: readonly { name: string; icon: IconName; title: TextKey }[] = [
  ...(tavrikIsOnMobilePhone ? [] : [{ name: 'index', icon: 'home', title: 'NAVIGATION.HOME' } as const]),
  { name: 'inbox', icon: 'inbox', title: 'ROUTES.INBOX' },
]

/**
 * The personal views come after home. Their room is kept from the start: else what stands below them would move away from
 * the pointer. On a new device their number tells it.
 */
export const heightOfPersonalViews = { key: 'tavrik-navigation-personal-views-height', value: 0 }
const headingHeightPx = tavrikIsOnMobilePhone ? 44 : 37
const viewHeightPx = tavrikIsOnMobilePhone ? 44 : 28
/** Until they are counted. */
const likelyHeightPx = headingHeightPx + 6 * viewHeightPx

export const LatePersonalViews = component('tavrikLatePersonalViews', (_, scope) => {
  const hasPersonalViews = scope.service('appConfig').getComponent('tavrik-navigation-personal-views') !== null
  const height$ = scope.PersistedObservableValue(heightOfPersonalViews)
  if (hasPersonalViews && !peek(height$)) {
    void findOut(scope.service('TavrikStore').userViews().load(), []).then(views => {
      if (views) height$.setValue(headingHeightPx + views.length * viewHeightPx)
    })
  }
  return () => (
    <div
      class="tavrik-navigation__late"
      style={{ '--tavrik-late-height': hasPersonalViews ? `${height$.getValue() || likelyHeightPx}px` : undefined }}
    >
      <LateButton component="tavrik-navigation-personal-views" />
    </div>
  )
})

export const NavigationContent = component('tavrikNavigation', (_, scope) => {
  const offered = screens.filter(({ name }) => scope.service('TavrikUrlService').hasState(name))
  const { state$ } = scope.service('TavrikUrlService')
  return () => (
    <>
      <button type="button" class="tavrik-navigation__screen ui-nav-row" onClick={() => void openSearch(scope)}>
        <Icon name="search" />
        <span class="ui-truncate">{text('GLOBAL_SEARCH.SEARCH')}</span>
      </button>
      {offered.map(({ name, icon, title }) => (
        <a
          key={name}
          {...stateLink(scope, { name }, { class: 'tavrik-navigation__screen ui-nav-row' })}
          aria-current={state$.getValue().name.split('.')[0] === name ? 'page' : undefined}
        >
          <Icon name={icon} />
          <span class="ui-truncate">{text(title)}</span>
          {name === 'inbox' && <NewCount />}
        </a>
      ))}
      <div class="tavrik-navigation__content tavrik-move-entry-to-list-target-container ui-sidebar__scroll ui-scroll">
        <LatePersonalViews />
        <RecentLists />
        <ResourceTree />
        <OtherOrganizations />
      </div>
    </>
  )
})

const NewCount = component('tavrikNavigationNewCount', (_, scope) => () => {
  const count = countNews(scope)
  return (
    count > 0 && (
      <span class="ui-push">
        <Count isNew value={count} />
      </span>
    )
  )
})

/** Names the organization whose workspaces are shown, and leads to the others. */
export const OrganizationButton = component('tavrikNavigationOrganization', (_, scope) => {
  const { selectedOrganization$, selectedOrganizationDisplayName$ } = scope.service('SelectedOrganizationService')
  const opens = () =>
    scope
      .service('TavrikUiDialogService')
      .createDialog('OrganizationSelectionDialog', {}, { mode: 'dropdown', showDropdownArrow: false })
  return () => {
    const organization = selectedOrganization$.getValue()
    const name = selectedOrganizationDisplayName$.getValue()
    if (!organization) return <span class="ui-push" />
    return (
      <DialogToggle opens={opens}>
        <button type="button" class="tavrik-navigation__organization ui-nav-row">
          <OrganizationTile organization={organization} size="s" />
          <span class="ui-truncate ui-strong" dir="auto" aria-hidden="true">
            {name}
          </span>
          <span class="ui-hidden-text">{text('NAVIGATION.CHANGE_ORGANIZATION', { name })}</span>
          <Icon name="selector" />
        </button>
      </DialogToggle>
    )
  }
})

/** The tree shows one organization. What is shared with somebody in another must not look as if it weren't there. */
const OtherOrganizations = component('tavrikNavigationOtherOrganizations', (_, scope) => {
  const selection = scope.service('SelectedOrganizationService')
  const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  return () => {
    const workedIn = new Set(
      workspaces$.getValue().flatMap(workspace => (isInTree(workspace) ? workspace.organizationId : [])),
    )
    const others = selection.selectableOrganizations$
      .getValue()
      .filter(({ id }) => workedIn.has(id) && id !== selection.selectedOrganizationId$.getValue())
    if (!others.length || selection.isAllOrganizationsEnabled()) return null
    return (
      <>
        <p class="ui-nav-label">{text('NAVIGATION.OTHER_ORGANIZATIONS')}</p>
        {others.map(organization => (
          <button
            key={organization.id}
            type="button"
            class="tavrik-navigation__organization ui-nav-row"
            onClick={() => showOrganization(scope, organization.id)}
          >
            <OrganizationTile organization={organization} size="s" />
            <span class="ui-truncate" dir="auto">
              {organization.name}
            </span>
          </button>
        ))}
      </>
    )
  }
})
