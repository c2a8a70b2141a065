/*
 * Starts the tapped look for the whole page, on mobile only.
 */
import './tapped.css'
import { module, Scope, tavrikIsOnMobile } from '#client/core'
import { showTaps } from './tapped'

export default module('tavrik.ui').run([], () => {
  if (tavrikIsOnMobile) showTaps(new Scope('taps'))
})
