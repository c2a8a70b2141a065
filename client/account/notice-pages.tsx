/** Screens that only say how things stand. */
import { component, text } from '#client/core'
import { AccountSheet, Way } from './account-sheet'

export const AccountDeletedPage = component('tavrikAccountDeletedPage', () => () => (
  <AccountSheet title={text('ACCOUNT.DELETED.TITLE')} lead={text('ACCOUNT.DELETED.TEXT')}>
    <p>
      <Way to={{ name: 'register' }}>{text('ACCOUNT.REGISTER.TITLE')}</Way>
    </p>
  </AccountSheet>
))

/** The host of published lists knows nobody: the same screen waits on that of the app. */
export const LoginNotSupportedPage = component('tavrikLoginNotSupportedPage', (_, scope) => () => (
  <AccountSheet title={text('ACCOUNT.NOT_HERE.TITLE')} lead={text('ACCOUNT.NOT_HERE.TEXT')}>
    <a
      class="ui-button ui-button--primary ui-button--l"
      href={scope.service('TavrikUrlService').convertToNonPublicHref(location.href)}
    >
      {text('BUTTONS.CONTINUE')}
    </a>
  </AccountSheet>
))
