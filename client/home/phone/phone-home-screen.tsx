import './phone-home-screen.css'
import { AccountMenu } from '#client/account'
import { component, findService, TavPortal, text } from '#client/core'
import { NavigationBar, navigationBarRegions, OrganizationButton } from '#client/navigation'
import { DynamicComponent } from '#client/shell'
import { ScrollPane } from '#client/ui'
import { HomeScreen } from '../classic/home-screen'

/** Home on a phone: the organization stands above it, whoever is signed in beside that, and its tabs in the footer. */
export const PhoneHomeScreen = component('tavrikMobileHomeScreen', (_, scope) => {
  const { selectedTab$ } = scope.service('MobileHomeScreenService')
  const { selectedOrganization$ } = scope.service('SelectedOrganizationService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  /** Activities are shown by an area that comes after home, and quick people are here before it. */
  const isFeedThere = () => findService(scope, 'Areas')?.isAllThere$.getValue() !== false
  return () => {
    const tab = selectedTab$.getValue()
    const isRegistered = isRegistered$.getValue()
    return (
      <>
        {isRegistered && tab.key === 'home' && selectedOrganization$.getValue() && (
          <TavPortal to={navigationBarRegions.title}>{() => <OrganizationButton />}</TavPortal>
        )}
        {isRegistered && <TavPortal to={navigationBarRegions.menu}>{() => <AccountMenu />}</TavPortal>}
        {isRegistered && tab.key === 'activities' ? (
          <main class="ui-sheet">
            <NavigationBar title={text(tab.title)} hasLine />
            <ScrollPane class="tavrik-phone-home__feed ui-scroll" axis="y" isPrimary="activities">
              {isFeedThere() && <DynamicComponent component="tavrik-user-feed" />}
            </ScrollPane>
          </main>
        ) : (
          <HomeScreen />
        )}
      </>
    )
  }
})
