/** Which theme and which styles follow from a background and from what the person has chosen. Reads nothing else. */
import type { Background } from '#contract/backgrounds'
import { filePath } from '#contract/file-path'
import {
  type BackgroundTheme,
  backgroundStyles,
  backgroundThemes,
  backgroundTypes,
} from '#shared/constants/data-model/backgrounds'

/**
 * Of one kind of device. Without `backgroundId` it is the platform's; without `dark` the background or the device
 * decides.
 */
export interface BackgroundSettings {
  backgroundId?: number | null
  dark?: boolean | null
  transparent?: boolean | null
}
type Themed = Pick<Background, 'theme'>

const { DARK, LIGHT, TRON, DARK_TRANSPARENT, LIGHT_TRANSPARENT, MATRIX, IRON_MAN } = backgroundThemes

export const themeClasses: Readonly<Record<BackgroundTheme, string>> = {
  [DARK]: 'tavrik-dark-theme',
  [LIGHT]: 'tavrik-light-theme',
  [TRON]: 'tavrik-tron-theme',
  [DARK_TRANSPARENT]: 'tavrik-dark-transparent-theme',
  [LIGHT_TRANSPARENT]: 'tavrik-light-transparent-theme',
  [MATRIX]: 'tavrik-matrix-theme',
  [IRON_MAN]: 'tavrik-iron-man-theme',
}

export const isDarkBackground = ({ theme }: Themed): boolean => theme === DARK || theme === DARK_TRANSPARENT
export const isTransparentBackground = ({ theme }: Themed): boolean =>
  theme === LIGHT_TRANSPARENT || theme === DARK_TRANSPARENT

export function getThemeFromSettings({ dark, transparent }: BackgroundSettings): BackgroundTheme {
  if (transparent) return dark ? DARK_TRANSPARENT : LIGHT_TRANSPARENT
  return dark ? DARK : LIGHT
}

/** The defaults that every server begins with. Their colours are those of the desk itself, which the theme draws. */
const deskColors: readonly string[] = ['#f7f7f7', '#0c0c0c']
export const isDeskColor = ({ resourceRole, colorHex }: Pick<Background, 'resourceRole' | 'colorHex'>): boolean =>
  resourceRole !== null && colorHex !== null && deskColors.includes(colorHex.toLowerCase())

/** A theme of the platform is shown as it is made. */
export function mergeBackgroundWithSettings(
  background: Background,
  { dark, transparent }: BackgroundSettings,
  isTransparentByDefault: boolean,
): Background {
  if (background.type === backgroundTypes.ADMIN_THEMES) return background
  return {
    ...background,
    theme: getThemeFromSettings({
      dark: dark ?? isDarkBackground(background),
      transparent: transparent ?? isTransparentByDefault,
    }),
  }
}

export const withoutTransparency = (background: Background): Background =>
  isTransparentBackground(background)
    ? { ...background, theme: isDarkBackground(background) ? DARK : LIGHT }
    : background

type ToAddress = (path: string) => string
type Styles = Record<string, string | undefined>

export function getBackgroundStyles(
  { colorHex, fileId, style }: Background,
  toAddress: ToAddress,
  scaled = '',
): Styles {
  const laid =
    style === backgroundStyles.TILE
      ? { backgroundSize: 'auto', backgroundRepeat: 'repeat' }
      : { backgroundSize: 'cover', backgroundPosition: 'center' }
  return {
    backgroundColor: colorHex ?? undefined,
    ...(fileId && { ...laid, backgroundImage: `url("${toAddress(filePath(fileId) + scaled)}")` }),
  }
}

/** For the tile by which it is chosen. */
export function getBackgroundPreviewStyles(background: Background, toAddress: ToAddress): Styles {
  const small = '/convert?w=120&h=80'
  const fileId = background.previewFileShortId
  if (!fileId) return getBackgroundStyles(background, toAddress, small)
  return {
    ...getBackgroundStyles({ ...background, fileId, style: backgroundStyles.COVER }, toAddress, small),
    backgroundSize: 'contain',
  }
}
