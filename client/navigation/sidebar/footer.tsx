import './footer.css'
import { component, stateLink, text } from '#client/core'
import { countNews } from '#client/shell'
import { Count, Icon, type IconName } from '#client/ui'
import { CreateButton, LateButton, NavigationDialogToggle, openSearch } from './buttons'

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
  return () => {
    const news = countNews(scope)
    return (
      <>
        {tab(tabs.home)}
        <NavigationDialogToggle>
          <button type="button" class="tavrik-footer__button">
            {sign('list-tree', text('NAVIGATION.WORKSPACES'))}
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
        <div class="tavrik-footer__place">
          <LateButton component="tavrik-chats-button" attributes={{ isInFooter: true }} />
        </div>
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
