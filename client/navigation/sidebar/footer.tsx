import './footer.css'
import { AccountMenu } from '#client/account'
import { component, text } from '#client/core'
import { Icon } from '#client/ui'
import { CreateButton, LateButton, NavigationDialogToggle } from './buttons'

/** Below the home screen of a phone, within reach of the thumb. */
export const Footer = component('tavrikFooter', () => () => (
  <>
    <NavigationDialogToggle>
      <button type="button" class="tavrik-footer__button">
        <Icon name="list-tree" size="l" />
        {text('NAVIGATION.WORKSPACES')}
      </button>
    </NavigationDialogToggle>
    <CreateButton>
      <button type="button" class="tavrik-footer__button" aria-label={text('BUTTONS.CREATE')}>
        <span class="tavrik-footer__create">
          <Icon name="plus" size="l" />
        </span>
      </button>
    </CreateButton>
    <LateButton component="tavrik-chats-button" attributes={{ isInFooter: true }} />
    <div class="tavrik-footer__button tavrik-footer__account">
      <AccountMenu />
      <span aria-hidden="true">{text('NAVIGATION.ACCOUNT')}</span>
    </div>
  </>
))
