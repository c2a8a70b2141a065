/** The application shell: what areas need to take their place in the page. */
import type texts from '#localization/en/shell.json'

export { type AppConfig, configure, type Hooks } from './configuration/app-config'
export { DynamicComponent } from './configuration/dynamic-component'
export { defineElements, type Elements, type PropsOf } from './configuration/elements'
export { findElement } from './configuration/find-element'
export type { Flags } from './configuration/flags'
export type { DesktopMenuItem, DesktopShell } from './desktop/desktop-shell'
export type * from './device/device-shell'
export * from './errors'
export type { HttpService } from './http/http-service'
export * from './identity'
export * from './language'
export { followTurnBesideContent } from './loading/beside-content'
export { countNews } from './loading/count-news'
export { findLazyService } from './loading/find-lazy-service'
export type { TavrikLazyLoad } from './loading/lazy-load'
export { makeRoomForChats } from './page/room-for-chats'
export {
  tavrikInWindowsStore,
  tavrikIsInLegacyBrowser,
  tavrikIsInsideAnIframe,
  tavrikIsInsideDesktopShell,
} from './platform/constants'
export type { Globals } from './platform/globals'
export { closeOnEscape, leaveClosedEntry } from './routes/closed-entry'
export { showGoneToast } from './routes/gone-toast'
export {
  findParamsOf,
  followLeaving,
  followOwn,
  isArchivingPlace,
  leaveWhenGone,
  selectOrganizationOf,
} from './routes/opening'
export { resolvePartials } from './routes/resolve-partials'
export type { StartScreen } from './routes/start-screen'
export { after, defineResolves, defineStates, type StandardResolves, type StateContext } from './routes/states'
export * from './themes'
export { dismissUndoOffers, offerUndo } from './undo-offers'
export { keyOfUnsentMessage } from './updates/unsent-messages'

declare module '#client/core' {
  interface Texts extends ShellTexts {}
}
type ShellTexts = typeof texts
