/**
 * The head of a screen's sheet: where one is, and below that what the screen puts there. It follows what the states
 * have told `NavigationBarParameterService`, so a screen says nothing about itself:
 *
 *     <main class="ui-sheet">
 *       <NavigationBar hasLine>{tools}</NavigationBar>
 *       <TavPortal to={navigationBarRegions.viewSpecific}>{() => toolsOfTheView}</TavPortal>
 */
import './navigation-bar.css'
import type { ComponentChildren } from 'preact'
import {
  component,
  device,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  portalsOf,
  type Scope,
  TavPortalHost,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, classes, DialogToggle, findDialog, marksWhenFull, ResourceIcon } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { followPath, Path, WayBack } from './crumbs'

/** The places that portals can fill. The second line is there while one of the last two is filled. */
export const navigationBarRegions = {
  title: 'tavrik-navigation-bar:title',
  path: 'tavrik-navigation-bar:path',
  resourceSpecific: 'tavrik-navigation-bar:resource-specific',
  menu: 'tavrik-navigation-bar:menu',
  tabSelection: 'tavrik-navigation-bar:tab-selection',
  viewSpecific: 'tavrik-navigation-bar:view-specific',
} as const
const regions = navigationBarRegions

interface NavigationBarProps {
  /** Instead of the one that the state gave. */
  title?: string
  /** Parts it from what lies below. */
  hasLine?: boolean
  /** The tools of the open list or workspace, at the end of the first line. */
  children?: ComponentChildren
}

export const NavigationBar = component<NavigationBarProps>(
  'tavrikNavigationBar',
  ({ title$, hasLine$, children$ }, scope) => {
    const { getParams, list$, workspace$, view$ } = scope.service('NavigationBarParameterService')
    const { getUiVisibilityMap } = scope.service('UiVisibilityService')
    const portals = portalsOf(scope)
    const path$ = followPath(scope)
    const width$ = ObservableValue(Number.POSITIVE_INFINITY)
    const measures = directive(observeSize({ width$ }))
    const firstLine = directive(marksWhenFull)
    const secondLine = directive(marksWhenFull)
    const narrowerThan$ = scope.DistinctObservableValue(() =>
      [800, 600, 400].filter(limit => width$.getValue() < limit),
    )

    const { primaryScrollTop$, pretendPrimaryScrollerIsActive$ } = scope.service('PrimaryScrollerService')
    // On iOS a pane at rest keeps one pixel from its edge.
    const isScrolled$ = scope.ComputedObservableValue(
      () =>
        pretendPrimaryScrollerIsActive$.getValue() ||
        primaryScrollTop$.getValue() > Number(tavrikIsOnMobile && device.isIOS),
    )

    function drawIcon() {
      const list = list$.getValue()
      const workspace = workspace$.getValue()
      return <ResourceIcon resource={list ?? workspace} resourceType={list ? 'list' : 'workspace'} />
    }
    const drawTitle = () => (
      <h1 class="ui-bar__title ui-truncate" dir="auto">
        {title$.getValue() ?? list$.getValue()?.name ?? getParams().title}
      </h1>
    )
    const drawPath = () =>
      tavrikIsOnMobilePhone ? (
        <WayBack path$={path$} />
      ) : (
        <Path path$={path$} most={Math.max(0, 2 - narrowerThan$.getValue().length)} />
      )

    return () => {
      const hasSecondLine = portals.isFilled(regions.tabSelection) || portals.isFilled(regions.viewSpecific)
      return (
        <header
          ref={measures}
          class={classes(
            'tavrik-navigation-bar-container',
            ...narrowerThan$.getValue().map(limit => `tavrik-navigation-bar-container--width-is-less-than-${limit}`),
            view$.getValue() !== null && 'tavrik-navigation-bar-container--view-state',
            isScrolled$.getValue() && 'tavrik-navigation-bar-container--primary-scroller-is-active',
            (hasLine$.getValue() || isScrolled$.getValue()) && 'ui-bar--line',
          )}
        >
          {getUiVisibilityMap().listName && (
            <div ref={firstLine} class="tavrik-navigation-bar__first-line ui-bar">
              {!tavrikIsOnMobilePhone && drawIcon()}
              <div class="tavrik-navigation-bar__place">
                <TavPortalHost name={regions.path}>{drawPath}</TavPortalHost>
                <TavPortalHost name={regions.title}>{drawTitle}</TavPortalHost>
              </div>
              <div class="tavrik-navigation-bar__tools">
                {children$.getValue()}
                <TavPortalHost name={regions.resourceSpecific} />
                <TavPortalHost name={regions.menu}>{() => <LastButton />}</TavPortalHost>
              </div>
            </div>
          )}
          <div ref={secondLine} class="tavrik-navigation-bar__second-line ui-bar" hidden={!hasSecondLine}>
            <TavPortalHost name={regions.tabSelection} />
            <TavPortalHost name={regions.viewSpecific} />
          </div>
        </header>
      )
    }
  },
)

/** The menu of what is open; for a guest, the way in. */
const LastButton = component('tavrikNavigationBarLastButton', (_, scope) => {
  const { list$, workspace$ } = scope.service('NavigationBarParameterService')
  const { isGuest, openProfileDialog } = scope.service('AuthenticationService')
  const urls = scope.service('TavrikUrlService')
  const { getUiVisibilityMap } = scope.service('UiVisibilityService')
  const ofList = findDialog(scope, 'ListContextMenuDialog')
  const ofWorkspace = findDialog(scope, 'WorkspaceContextMenuDialog')
  function signIn(): void {
    const params = { nextState: scope.service('TavrikRouter').urlService.url() }
    // New tabs of the phone app open in the browser, and would leave the app signed out.
    if (scope.service('DeviceShell')) void urls.goToState({ name: 'login', params })
    else urls.openInNewTab(urls.convertToNonPublicHref(urls.getAbsolutePathOfState('login', params)))
  }

  return () => {
    if (isGuest() && !getUiVisibilityMap().signIn) return null
    if (isGuest())
      return (
        <>
          <Button
            kind="quiet"
            icon="settings"
            label={text('ACCOUNT.MENU.SETTINGS')}
            onPress={() => openProfileDialog()}
          />
          <Button onPress={signIn}>{text('ROUTES.SIGN_IN')}</Button>
        </>
      )
    const list = list$.getValue()
    const workspace = workspace$.getValue()
    const opens = list
      ? ofList && (() => ofList({ list$: keepingLast<List>(scope, list$, list) }))
      : workspace &&
        ofWorkspace &&
        (() => ofWorkspace({ workspace$: keepingLast<Workspace>(scope, workspace$, workspace) }))
    return (
      opens && (
        <DialogToggle opens={opens}>
          <Button kind="quiet" icon="dots" label={text('NAVIGATION.MORE')} />
        </DialogToggle>
      )
    )
  }
})

/** What a menu opens may outlast the screen, and still means this record. */
const keepingLast = <T extends { uuid: string }>(
  scope: Scope,
  present$: Observable<T | null>,
  first: T,
): Observable<T> =>
  scope.ComputedObservableValue(() => {
    const present = present$.getValue()
    return present?.uuid === first.uuid ? present : first
  })
