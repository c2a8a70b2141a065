import './phone-home-screen.css'
import { AccountMenu } from '#client/account'
import { component, findService, TavPortal, text } from '#client/core'
import { NavigationBar, navigationBarRegions, OrganizationButton, openSearch } from '#client/navigation'
import { DynamicComponent } from '#client/shell'
import { Button, holdBackButton, ScrollPane } from '#client/ui'
import { HomeScreen } from '../classic/home-screen'

/** Home on a phone: the organization stands above it, whoever is signed in beside that, and its tabs in the footer. */
export const PhoneHomeScreen = component('tavrikMobileHomeScreen', (_, scope) => {
  const { selectedTab$, setSelectedTabKey } = scope.service('MobileHomeScreenService')
  const { selectedOrganization$ } = scope.service('SelectedOrganizationService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  /** Some products have a home of their own, with all that stands above it. */
  const hasOwnHome = scope.service('appConfig').getComponent('tavrik-home-screen') !== 'tavrik-home-screen'
  const drawTools = () => (
    <>
      <Button kind="quiet" icon="search" label={text('NAVIGATION.SEARCH')} onPress={() => openSearch(scope)} />
      <Button
        kind="quiet"
        icon="activity"
        label={text('NAVIGATION.ACTIVITY')}
        aria-pressed={selectedTab$.getValue().key === 'activities'}
        onPress={() => setSelectedTabKey('activities')}
      />
    </>
  )
  return () => {
    const tab = selectedTab$.getValue()
    const isRegistered = isRegistered$.getValue()
    if (hasOwnHome && !(isRegistered && tab.key === 'activities'))
      return <DynamicComponent component="tavrik-home-screen" />
    return (
      <>
        {isRegistered && tab.key === 'home' && selectedOrganization$.getValue() && (
          <TavPortal to={navigationBarRegions.title}>{() => <OrganizationButton />}</TavPortal>
        )}
        {isRegistered && <TavPortal to={navigationBarRegions.resourceSpecific}>{drawTools}</TavPortal>}
        {isRegistered && <TavPortal to={navigationBarRegions.menu}>{() => <AccountMenu />}</TavPortal>}
        {isRegistered && tab.key === 'activities' ? <Activities /> : <HomeScreen />}
      </>
    )
  }
})

/** Back leads from here to the first tab, and not out of home. */
const Activities = component('tavrikMobileActivities', (_, scope) => {
  const { tabs, setSelectedTabKey } = scope.service('MobileHomeScreenService')
  /** They are shown by an area that comes after home, and quick people are here before it. */
  const isFeedThere = () => findService(scope, 'Areas')?.isAllThere$.getValue() !== false
  const goBack = () => {
    setSelectedTabKey('home')
    return true
  }
  scope.own(scope.service('TavrikGlobalEventService').registerAndroidBackbuttonHandler(goBack))
  if (!scope.service('DeviceShell'))
    holdBackButton(scope, async () => {
      goBack()
      return false
    })
  return () => (
    <main class="ui-sheet">
      <NavigationBar title={text(tabs.activities.title)} hasLine />
      <ScrollPane class="tavrik-phone-home__feed ui-scroll" axis="y" isPrimary="activities">
        {isFeedThere() && <DynamicComponent component="tavrik-user-feed" />}
      </ScrollPane>
    </main>
  )
})
