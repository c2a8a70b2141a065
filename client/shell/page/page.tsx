import './page.css'
import { component, tavrikIsOnMobile, tavrikIsOnMobilePhone } from '#client/core'
import { DockColumn } from '#client/ui'
import { DynamicComponent } from '../configuration/dynamic-component'
import { MainView } from '../routes/main-view'
import { OfflineNotice } from './offline-notice'

/** The frame of every screen: navigation around it, what concerns all screens above it. */
export const Page = component('tavrikPage', () => () => (
  <>
    <DynamicComponent component="tavrik-background" />
    <div class="tavrik-app-container ui-app">
      {!tavrikIsOnMobilePhone && <DynamicComponent component="tavrik-navigation-sidebar" />}
      <DockColumn mode="outerLeft" />
      <div class="tavrik-inner-app-container tavrik-mobile-transition-container">
        <DynamicComponent component="tavrik-navigation-bar" />
        <OfflineNotice />
        <div class="tavrik-main-content">
          <div class="tavrik-main-view-container">
            <DockColumn mode="innerLeft" />
            <div class="tavrik-main-view">
              <MainView />
            </div>
            <DockColumn mode="innerRight" />
          </div>
        </div>
        <DynamicComponent component="tavrik-footer" />
        <DynamicComponent component="tavrik-docked-chats" />
      </div>
      <DockColumn mode="outerRight" />
    </div>
    {tavrikIsOnMobile && <DynamicComponent component="tavrik-mobile-accessory-bar" />}
  </>
))
