import { module, Scope, tavrikIsOnMobile } from '#client/core'
import { showTips } from './tooltip'

export default module('tavrik.ui').run([], () => {
  if (!tavrikIsOnMobile) showTips(new Scope('tips'))
})
