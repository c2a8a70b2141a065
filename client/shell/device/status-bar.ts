/** `TavrikMobileStatusBarService`: the phone's own bar, and its keyboard, in the colours of the page. */
import { device, type Needs, Scope, tavrikIsOnMobilePhone, tavrikIsOnTablet } from '#client/core'
import type { BackgroundTheme } from '#shared/constants/data-model/backgrounds'
import { backgroundThemes } from '#shared/constants/data-model/backgrounds'

export interface TavrikMobileStatusBarService {
  onDeviceReady(): void
}
declare module '#client/core' {
  interface Services {
    TavrikMobileStatusBarService: TavrikMobileStatusBarService
  }
}

interface BarTheme {
  text: 'dark' | 'light'
  color: string
}
const { LIGHT, DARK, LIGHT_TRANSPARENT, DARK_TRANSPARENT, TRON, MATRIX, IRON_MAN } = backgroundThemes
const light: BarTheme = { text: 'dark', color: '#f7f7f7' }
const dark: BarTheme = { text: 'light', color: '#0c0c0c' }
const barThemes = new Map<BackgroundTheme | undefined, BarTheme>([
  [LIGHT, light],
  [DARK, dark],
  [LIGHT_TRANSPARENT, light],
  [DARK_TRANSPARENT, dark],
  [TRON, { text: 'light', color: '#1B4D66' }],
  [MATRIX, { text: 'light', color: '#11201A' }],
  [IRON_MAN, { text: 'light', color: '#130402' }],
])
const rowOf = (theme: BackgroundTheme | undefined) => barThemes.get(theme) ?? light
/** Older Android draws white signs on any colour. */
const firstAndroidWithDarkText = 6

export interface StatusBarContext {
  platform: 'android' | 'ios'
  systemVersion: string
  /** The bar can say how high it is, and so lies over the page. */
  hasHeight: boolean
  isDarkMode: boolean
  isPhone: boolean
  isTablet: boolean
}

export function chooseBarTheme(theme: BackgroundTheme | undefined, given: StatusBarContext): BarTheme {
  const { platform, systemVersion, hasHeight, isDarkMode, isPhone, isTablet } = given
  const isOld = platform === 'android' && !(Number.parseFloat(systemVersion) >= firstAndroidWithDarkText)
  if (isOld || isTablet || (isPhone && theme === LIGHT_TRANSPARENT)) return dark
  const row = rowOf(theme)
  return platform === 'ios' && !hasHeight && row.text === 'dark' && isDarkMode ? dark : row
}

export const statusBarNeeds = ['DeviceShell', 'BackgroundsService'] as const

export function makeStatusBarService(needed: Needs<(typeof statusBarNeeds)[number]>): TavrikMobileStatusBarService {
  const { DeviceShell: shell, BackgroundsService } = needed
  const scope = new Scope('TavrikMobileStatusBarService')
  return {
    onDeviceReady() {
      const bar = shell?.statusBar
      if (!shell || !bar) return
      const { getHeight } = bar
      const measure = async () => {
        const height = await getHeight?.()
        document.documentElement.style.setProperty('--mobile-status-bar-height', `${height ?? 0}px`)
      }
      if (getHeight) {
        void measure()
        scope.listen(window, 'resize', () => void measure())
        bar.setOverlay(true)
      } else bar.show()

      BackgroundsService.activeBackground$.stream(background => {
        const theme = background?.theme
        const { text, color } = chooseBarTheme(theme, {
          platform: shell.platform,
          systemVersion: shell.systemVersion,
          hasHeight: getHeight !== undefined,
          isDarkMode: BackgroundsService.isDarkMode(),
          isPhone: tavrikIsOnMobilePhone,
          isTablet: tavrikIsOnTablet,
        })
        bar.setTextStyle(text)
        if (!getHeight) bar.setColor(color)
        if (!background) return
        const own = rowOf(theme)
        shell.setWebViewColor?.(own.color)
        if (device.isIOS) shell.keyboard?.setStyle?.(own.text === 'light' ? 'dark' : 'light')
      })
    },
  }
}
