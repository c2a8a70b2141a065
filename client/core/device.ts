/** On what kind of device the page runs, worked out once: it never changes while the page lives. */

type Browser = Pick<Navigator, 'userAgent' | 'platform' | 'maxTouchPoints'>

export function detectDevice({ userAgent, platform, maxTouchPoints }: Browser) {
  // An iPad that asks for the desktop site calls itself a Mac, but no Mac has a touch screen.
  const isIPad = userAgent.includes('iPad') || (platform === 'MacIntel' && maxTouchPoints > 1)
  const isIOS = isIPad || /iPhone|iPod/.test(userAgent)
  const isAndroid = userAgent.includes('Android')
  const isTablet = isIPad || /Tablet/.test(userAgent) || (isAndroid && !userAgent.includes('Mobile'))
  return {
    isTablet,
    isPhone: !isTablet && (isIOS || /Mobi/.test(userAgent)),
    isIOS,
    isAndroid,
    isMacOS: !isIOS && userAgent.includes('Macintosh'),
    isWindows: userAgent.includes('Windows'),
  }
}

/** Node.js 20, in which logic is tested, has no navigator. */
export const device = detectDevice(globalThis.navigator ?? { userAgent: '', platform: '', maxTouchPoints: 0 })

export const tavrikIsOnMobile: boolean = device.isPhone || device.isTablet
export const tavrikIsOnMobilePhone: boolean = device.isPhone
export const tavrikIsOnTablet: boolean = device.isTablet
/** Some pointer of the device is a finger, maybe beside a mouse. */
export const tavrikIsOnTouchScreen: boolean =
  globalThis.matchMedia?.('(pointer: coarse), (any-pointer: coarse)').matches ?? false
