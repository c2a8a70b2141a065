import './themes.css'
import { component, tavrikIsOnMobilePhone } from '#client/core'
import { getBackgroundStyles, isDeskColor } from './looks'

/** Lies behind all screens. On phones a sheet covers everything, so there only the theme shows. */
export const PageBackground = component('tavrikBackground', (_, scope) => {
  const [{ activeBackground$ }, { getAbsolutePath }] = [
    scope.service('BackgroundsService'),
    scope.service('TavrikUrlService'),
  ]
  return () => {
    const background = activeBackground$.getValue()
    const isOwn = background && (background.fileId || (background.colorHex && !isDeskColor(background)))
    return isOwn && !tavrikIsOnMobilePhone ? (
      <div class="tavrik-background" style={getBackgroundStyles(background, getAbsolutePath)} />
    ) : null
  }
})
