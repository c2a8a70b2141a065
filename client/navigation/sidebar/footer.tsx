import './footer.css'
import { carryOut, component, findService, text } from '#client/core'
import { countNews } from '#client/shell'
import { Count, type DialogName, Icon, type IconName } from '#client/ui'
import { CreateButton, NavigationDialogToggle } from './buttons'

/** Below the home screen of a phone, within reach of the thumb. What opens from here rises over home, and closes alike. */
export const Footer = component('tavrikFooter', (_, scope) => {
  const { tabs, selectedTab$, setSelectedTabKey } = scope.service('MobileHomeScreenService')
  const dialogs = scope.service('TavrikUiDialogService')
  const isOfNotebooks = scope.service('globals').appType === 'quillbrook'
  // Chats come with the areas, and their button stands here before that.
  const areas = scope.service('Areas')
  async function openChats(): Promise<void> {
    await areas.addAfterHome()
    await findService(scope, 'OpenChatService')?.showChats()
  }
  async function openInbox(): Promise<void> {
    await areas.addAfterHome()
    carryOut(dialogs.show('NotificationsPopupDialog' as DialogName, {} as never, { mode: 'modal' }))
  }
  const countChats = () =>
    areas.isAllThere$.getValue()
      ? (findService(scope, 'ChatService')?.numberOfChatsForSelectedOrganizationWithNotifications$.getValue() ?? 0)
      : 0
  return () => {
    const news = countNews(scope)
    const chats = countChats()
    return (
      <>
        <button
          type="button"
          class="tavrik-footer__button"
          aria-current={selectedTab$.getValue() === tabs.home ? 'page' : undefined}
          onClick={() => setSelectedTabKey('home')}
        >
          {sign('home', text('NAVIGATION.HOME'))}
        </button>
        <NavigationDialogToggle>
          <button type="button" class="tavrik-footer__button">
            {sign('list-tree', text(isOfNotebooks ? 'NOTEBOOKS.TITLE' : 'NAVIGATION.MENU'))}
          </button>
        </NavigationDialogToggle>
        <CreateButton>
          <button type="button" class="tavrik-footer__button" aria-label={text('BUTTONS.CREATE')}>
            <span class="tavrik-footer__create">
              <Icon name="plus" size="l" />
            </span>
          </button>
        </CreateButton>
        {!isOfNotebooks && (
          <button type="button" class="tavrik-footer__button" onClick={() => void openChats()}>
            {sign('message-circle', text('NAVIGATION.CHATS'))}
            {chats > 0 && <Count isNew value={chats} />}
          </button>
        )}
        <button type="button" class="tavrik-footer__button" onClick={() => void openInbox()}>
          {sign('inbox', text('NAVIGATION.INBOX'))}
          {news > 0 && <Count isNew value={news} />}
        </button>
      </>
    )
  }
})

const sign = (icon: IconName, title: string) => (
  <>
    <Icon name={icon} size="l" />
    <span class="ui-truncate">{title}</span>
  </>
)
