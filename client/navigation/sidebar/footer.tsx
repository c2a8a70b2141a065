import './footer.css'
import { component, findService, stateLink, text } from '#client/core'
import { countNews } from '#client/shell'
import { Count, Icon, type IconName } from '#client/ui'
import { CreateButton, NavigationDialogToggle, openSearch } from './buttons'

/** Below the home screen of a phone, within reach of the thumb: what home shows, and the ways elsewhere. */
export const Footer = component('tavrikFooter', (_, scope) => {
  const { tabs, selectedTab$, setSelectedTabKey } = scope.service('MobileHomeScreenService')
  const tab = ({ key, icon, title }: (typeof tabs)[keyof typeof tabs]) => (
    <button
      type="button"
      class="tavrik-footer__button"
      aria-current={selectedTab$.getValue().key === key ? 'page' : undefined}
      onClick={() => setSelectedTabKey(key)}
    >
      {sign(icon, text(title))}
    </button>
  )
  const isOfNotebooks = scope.service('globals').appType === 'quillbrook'
  // Chats come with the areas, and their button stands here before that.
  const areas = scope.service('Areas')
  async function openChats(): Promise<void> {
    await areas.addAfterHome()
    await findService(scope, 'OpenChatService')?.showChats()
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
        {tab(tabs.home)}
        <NavigationDialogToggle>
          <button type="button" class="tavrik-footer__button">
            {sign('list-tree', text(isOfNotebooks ? 'NOTEBOOKS.TITLE' : 'NAVIGATION.WORKSPACES'))}
          </button>
        </NavigationDialogToggle>
        <button type="button" class="tavrik-footer__button" onClick={() => void openSearch(scope)}>
          {sign('search', text('NAVIGATION.SEARCH'))}
        </button>
        <CreateButton>
          <button type="button" class="tavrik-footer__button" aria-label={text('BUTTONS.CREATE')}>
            <span class="tavrik-footer__create">
              <Icon name="plus" size="l" />
            </span>
          </button>
        </CreateButton>
        {tab(tabs.activities)}
        {!isOfNotebooks && (
          <button type="button" class="tavrik-footer__button" onClick={() => void openChats()}>
            {sign('message-circle', text('NAVIGATION.CHATS'))}
            {chats > 0 && <Count isNew value={chats} />}
          </button>
        )}
        <a {...stateLink(scope, { name: 'inbox' }, { class: 'tavrik-footer__button' })}>
          {sign('inbox', text('NAVIGATION.INBOX'))}
          {news > 0 && <Count isNew value={news} />}
        </a>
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
