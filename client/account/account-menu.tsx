import { component, ignoreCancel, tavrikIsOnMobilePhone, text } from '#client/core'
import { classes, type MenuItems, MenuToggle } from '#client/ui'
import { findOtherApps } from '#shared/apps/served-apps'
import { CurrentUserAvatar, CurrentUserStatusHeader, followStatusLine } from './current-user'

/**
 * The person's face, with `showsName` also their name and how the connection stands. Behind it lie their settings, and
 * the way out.
 */
export const AccountMenu = component<{ showsName?: boolean }>('tavrikAccountMenu', ({ showsName$ }, scope) => {
  const authentication = scope.service('AuthenticationService')
  const urls = scope.service('TavrikUrlService')
  const store = scope.service('TavrikStore')
  const showChanges = () => void scope.service('TavrikUiDialogService').show('UnsynchronizedChangesDialog')
  const showApps = () => void scope.service('TavrikUiDialogService').show('AppSelectionDialog').catch(ignoreCancel)
  const showHelp = async () => {
    const dialog = await scope.service('appConfig').getInContext('HelpDialog')?.()
    await dialog?.open().catch(ignoreCancel)
  }
  const signIn = () =>
    void urls.goToState({ name: 'login', params: { nextState: urls.getHref(urls.state$.getValue()) } })

  function hasOtherApps(): boolean {
    const { appHosts, appType } = scope.service('globals')
    const { organizationOfCurrentUser$, isAppInstallableForOrganization } = scope.service('TavrikOrganizationService')
    const organization = organizationOfCurrentUser$.getValue()
    const installed = authentication.currentUser?.appInstances
    const canInstall = (type: string) => isAppInstallableForOrganization({ organization, appType: type })
    return (
      organization?.settings.hideAppSelector !== true &&
      findOtherApps({ hosts: appHosts, appType, installed, canInstall }).length > 0
    )
  }
  function items(): MenuItems {
    const count = store.getQueue().length
    return [
      { title: text('ACCOUNT.MENU.SETTINGS'), icon: 'settings', onPress: () => authentication.openProfileDialog() },
      authentication.isRegistered() && hasOtherApps() && { title: text('APPS'), icon: 'apps', onPress: showApps },
      // Elsewhere home has a button for it.
      tavrikIsOnMobilePhone &&
        authentication.isRegistered() && {
          title: text('PLACE_ARCHIVE.TITLE'),
          icon: 'archive',
          onPress: () => void scope.service('TavrikUiDialogService').show('WorkspaceArchiveDialog').catch(ignoreCancel),
        },
      { title: text('HELP.TITLE'), icon: 'help', onPress: () => void showHelp() },
      count > 0 && {
        title: text('UNSYNCHRONIZED_CHANGES'),
        icon: 'cloud-upload',
        value: String(count),
        onPress: showChanges,
      },
      'line',
      authentication.isGuest() && { title: text('BUTTONS.LOGIN'), icon: 'login', onPress: signIn },
      authentication.isAuthenticated() && {
        title: text('BUTTONS.LOGOUT'),
        icon: 'logout',
        onPress: () => void authentication.signOut(),
      },
    ]
  }

  const status$ = followStatusLine(scope)
  /** All that the button shows: else nobody could ask for it by what they read there. */
  const labelOf = (name: string) =>
    text('ACCOUNT.MENU.TITLE', { name: [name, status$.getValue()].filter(Boolean).join(' ') })

  return () => {
    const name = authentication.getFullname(authentication.currentUser)
    const showsName = showsName$.getValue()
    return (
      <MenuToggle items={items} heading={name}>
        <button
          type="button"
          class={classes('ui-button ui-button--quiet', showsName ? 'tavrik-account-menu--named' : 'ui-button--icon')}
        >
          {showsName ? <CurrentUserStatusHeader statusLine$={status$} isDecoration /> : <CurrentUserAvatar />}
          <span class="ui-hidden-text">{showsName ? labelOf(name) : text('ACCOUNT.MENU.TITLE', { name })}</span>
        </button>
      </MenuToggle>
    )
  }
})
