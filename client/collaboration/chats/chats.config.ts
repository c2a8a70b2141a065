import { tavrikIsOnMobile } from '#client/core'
import { configure } from '#client/shell'

export default configure(config => {
  config.setInContext(
    'canChatsBeDocked',
    ['appConfig'],
    ({ appConfig }) => appConfig.get('supportsDockedChats') && !tavrikIsOnMobile,
  )
})
