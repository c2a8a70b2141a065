/**
 * The menu bar of the desktop app, and the menu of its sign in the dock. Both are worked out from what the page shows
 * anyway, so they follow the language, the person and the lists. What can't be done is not in them.
 */
import { findService, type Injector, nameInSentence, type TextKey, text } from '#client/core'
import { isWorkspaceChat } from '#shared/lists/resource-types'
import type { DesktopMenuItem } from './desktop-shell'

type Maybe = DesktopMenuItem | false | undefined

const separator: DesktopMenuItem = { type: 'separator' }
const roles = (...names: string[]): DesktopMenuItem[] => names.map(role => ({ role }))
const only = (...items: Maybe[]): DesktopMenuItem[] => items.filter(item => Boolean(item)) as DesktopMenuItem[]
const item = (label: string, click: () => unknown, accelerator?: string): DesktopMenuItem => ({
  label,
  click: () => void click(),
  ...(accelerator && { accelerator }),
})

/** Everything that a menu may hold, as it stands now. Whoever computes with it follows it. */
function makeItems(injector: Injector) {
  const urls = injector.get('TavrikUrlService')
  const authentication = injector.get('AuthenticationService')
  const desktop = injector.get('TavrikDesktopService')
  // Until the areas are there nobody could open anything but the account screens.
  const isUser = authentication.isRegistered() && findService(injector, 'Areas')?.isAllThere$.getValue() !== false
  const shortcuts = isUser ? injector.get('GlobalShortcutsService') : undefined
  const goTo = (name: string) => urls.goToState({ name, options: { inherit: false } }).catch(() => {})

  const page = (key: TextKey, address: string | undefined | false, accelerator?: string): Maybe =>
    address ? item(text(key), () => desktop.openUrl(address), accelerator) : undefined

  return {
    isUser,
    home: () => item(text('NAVIGATION.HOME'), () => goTo('index')),
    settings: () =>
      isUser &&
      item(
        text('BUTTONS.SETTINGS'),
        () => authentication.openProfileDialog({ initialTab: 'profile' }),
        'CommandOrControl+,',
      ),
    search: () =>
      shortcuts?.isSearchSupported &&
      item(text('GLOBAL_SEARCH.SEARCH'), shortcuts.openSearchDialog, 'CommandOrControl+F'),
    addEntry: (accelerator?: string) =>
      shortcuts?.isAddEntrySupported &&
      item(text('CREATE_ENTRY', { entryName: nameInSentence(null) }), shortcuts.openAddEntryDialog, accelerator),
    signOut: () => item(text('BUTTONS.LOGOUT'), () => goTo('logout')),

    /** One menu a workspace. Chats show no lists. */
    lists(): DesktopMenuItem[] {
      if (!isUser || !injector.get('appConfig').get('supportsDesktopWorkspaceListsMenu')) return []
      const { getWorkspaceName } = injector.get('SharedAppLogic')
      return injector
        .get('WorkspacesAndListsLiveCache')
        .workspaces$.getValue()
        .filter(workspace => !isWorkspaceChat(workspace))
        .map(workspace => ({
          label: getWorkspaceName(workspace),
          submenu: (workspace.lists ?? []).map(({ name, shortId }) =>
            item(name, () => urls.goToListState({ listShortId: shortId }).catch(() => {})),
          ),
        }))
    },
    help(): DesktopMenuItem[] {
      const { tutorials, integrations, privacyPolicy } = urls.marketingPageIds
      const site = (id: number) => urls.getAbsoluteMarketingPath(id)
      const about = injector.get('globals').marketingUrl && urls.getAbsolutePath('about-us')
      return only(
        page(
          'USER_NAVIGATION_DROPDOWN.HELP.DOCUMENTATION',
          injector.get('appConfig').get('documentationURL') || undefined,
          'F1',
        ),
        page('USER_NAVIGATION_DROPDOWN.HELP.TUTORIALS', site(tutorials)),
        separator,
        page('USER_NAVIGATION_DROPDOWN.HELP.INTEGRATIONS', site(integrations)),
        separator,
        page('OAUTH.CLIENT_DETAILS.CLIENT_PRIVACY_TITLE', site(privacyPolicy)),
        page('ABOUT_US', about),
      )
    },
  }
}

export function makeApplicationMenu(injector: Injector): DesktopMenuItem[] {
  const { is, openWindow } = injector.get('DesktopShell')
  const { isUser, home, settings, search, addEntry, signOut, lists, help } = makeItems(injector)
  const isMacOS = is?.macos === true
  const listMenus = lists()
  const helpItems = help()
  return only(
    isMacOS && {
      label: 'Tavrik',
      submenu: only(
        ...roles('about'),
        separator,
        settings(),
        separator,
        ...roles('services'),
        separator,
        ...roles('hide', 'hideothers', 'unhide'),
        separator,
        ...roles('quit'),
      ),
    },
    isUser && {
      label: text('FILE'),
      submenu: only(
        openWindow && item(text('NEW_WINDOW'), () => openWindow('/login'), 'CommandOrControl+N'),
        search(),
        addEntry('CommandOrControl+Shift+Space'),
        separator,
        !isMacOS && settings(),
        signOut(),
        separator,
        ...roles(isMacOS ? 'close' : 'quit'),
      ),
    },
    ...roles('editMenu'),
    {
      label: text('VIEW'),
      submenu: only(
        ...roles('reload', ...(is?.development ? ['toggleDevTools'] : [])),
        separator,
        ...roles('resetZoom', 'zoomIn', 'zoomOut'),
        separator,
        ...roles('toggleFullScreen'),
      ),
    },
    {
      label: text('DESKTOP.GO'),
      submenu: only(
        ...(isUser ? [home(), separator] : []),
        item(text('BUTTONS.BACK'), () => history.back()),
        item(text('NAVIGATION.FORWARD'), () => history.forward()),
      ),
    },
    listMenus.length > 0 && { label: text('LISTS', { listType: 'other' }), submenu: listMenus },
    // Where no site is set there is nothing to read.
    helpItems.some(({ click }) => click) && {
      label: text('USER_NAVIGATION_DROPDOWN.HELP.LABEL'),
      role: 'help',
      submenu: helpItems,
    },
  )
}

/** Of macOS. A guest has none. */
export function makeDockMenu(injector: Injector): DesktopMenuItem[] {
  const { isUser, home, addEntry, lists } = makeItems(injector)
  return isUser ? only(home(), addEntry(), ...lists()) : []
}
