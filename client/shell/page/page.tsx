import './page.css'
import { component, directive, observeSize, peek, tavrikIsOnMobile, tavrikIsOnMobilePhone } from '#client/core'
import { DockColumn, keepFocus } from '#client/ui'
import { DynamicComponent } from '../configuration/dynamic-component'
import type { ElementName } from '../configuration/elements'
import { followTurnBesideContent } from '../loading/beside-content'
import { tavrikIsInsideAnIframe } from '../platform/constants'
import { MainView } from '../routes/main-view'
import { OfflineNotice } from './offline-notice'
import { OpeningBar } from './opening-bar'
import { keepRoomForChats } from './room-for-chats'

/** The account screens stand in an empty frame. What nobody needs at first comes with everything else. */
const OfAnArea = component<{ component: ElementName; isLate?: boolean }>(
  'tavrikOfAnArea',
  ({ component$, isLate$ }, scope) => {
    const isItsTurn$ = peek(isLate$) ? followTurnBesideContent(scope) : scope.service('Areas').isHomeThere$
    return () =>
      isItsTurn$.getValue() && <DynamicComponent component={component$.getValue()} isDecoration={isLate$.getValue()} />
  },
)

/** For the notice of a lost connection with all its words, beside a folded window of a chat. In pixels. */
const roomForNotice = 840
const marksWhenNarrow = directive(
  observeSize({}, ({ width }, element) => element.toggleAttribute('data-is-narrow', width < roomForNotice)),
)

/** How much room the notice takes: its words have up to three lines on a phone. */
const tellsOfNotice = directive(
  observeSize({}, (_, element) => {
    const notice = element.nextElementSibling
    const below = notice?.matches('.ui-notice')
      ? notice.getBoundingClientRect().bottom - element.getBoundingClientRect().bottom
      : 0
    document.documentElement.style.setProperty('--tav-below-screen', `${Math.round(below)}px`)
  }),
)

/** The frame of every screen: navigation around it, what concerns all screens above it. */
export const Page = component('tavrikPage', (_, scope) => {
  keepFocus(scope)
  if (!tavrikIsOnMobile && scope.service('appConfig').get('supportsDockedChats')) keepRoomForChats(scope)
  return () => (
    <>
      <DynamicComponent component="tavrik-background" isDecoration />
      <OpeningBar />
      <div class="tavrik-app-container ui-app">
        {!tavrikIsOnMobilePhone && <OfAnArea component="tavrik-navigation-sidebar" />}
        <DockColumn mode="outerLeft" />
        <div ref={marksWhenNarrow} class="tavrik-inner-app-container tavrik-mobile-transition-container">
          <div ref={tellsOfNotice} class="tavrik-main-content">
            <div class="tavrik-main-view-container">
              <DockColumn mode="innerLeft" />
              <div class="tavrik-main-view">
                <MainView />
              </div>
              <DockColumn mode="innerRight" />
            </div>
          </div>
          <OfflineNotice />
          <OfAnArea component="tavrik-footer" />
          {tavrikIsInsideAnIframe && <OfAnArea component="tavrik-iframe-footer" isLate />}
          {!tavrikIsOnMobile && <OfAnArea component="tavrik-docked-chats" isLate />}
        </div>
        <DockColumn mode="outerRight" />
      </div>
      {tavrikIsOnMobile && <OfAnArea component="tavrik-mobile-accessory-bar" />}
    </>
  )
})
