/** What a background of the platform can be, and the record that its editor sends. */
import type { TextKey } from '#client/core'
import {
  type BackgroundResourceRole,
  type BackgroundStyle,
  type BackgroundTheme,
  type BackgroundType,
  backgroundResourceRoles,
  backgroundStyles,
  backgroundThemes,
  backgroundTypes,
} from '#shared/constants/data-model/backgrounds'

const { ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE, ADMIN_THEMES } = backgroundTypes
const { LIGHT, DARK, LIGHT_TRANSPARENT, DARK_TRANSPARENT, TRON, MATRIX, IRON_MAN } = backgroundThemes

interface Kind {
  id: BackgroundType
  translateId: TextKey
}
export const backgroundKinds: readonly Kind[] = [
  { id: ADMIN_COLOR, translateId: 'BACKGROUNDS.TYPES.ADMIN_COLOR' },
  { id: ADMIN_IMAGE, translateId: 'BACKGROUNDS.TYPES.ADMIN_IMAGE' },
  { id: ADMIN_TEXTURE, translateId: 'BACKGROUNDS.TYPES.ADMIN_TEXTURE' },
  { id: ADMIN_THEMES, translateId: 'BACKGROUNDS.TYPES.ADMIN_THEMES' },
]
export const layouts: readonly { id: BackgroundStyle; translateId: TextKey }[] = [
  { id: backgroundStyles.COVER, translateId: 'BACKGROUNDS.DISPLAY_TYPES.COVER' },
  { id: backgroundStyles.TILE, translateId: 'BACKGROUNDS.DISPLAY_TYPES.TILE' },
]
/** Themes with colours of their own. Every other background is light or dark. */
export const ownThemes: readonly { id: BackgroundTheme; name: string }[] = [
  { id: TRON, name: 'Tron' },
  { id: MATRIX, name: 'Neo' },
  { id: IRON_MAN, name: 'Tony' },
]
export const roles: readonly { id: BackgroundResourceRole; name: string }[] = [
  { id: backgroundResourceRoles.LIGHT_DEFAULT, name: 'Light Default' },
  { id: backgroundResourceRoles.DARK_DEFAULT, name: 'Dark Default' },
]

export const themeOfNew = (type: BackgroundType): { theme: BackgroundTheme; colorHex: string } =>
  type === ADMIN_THEMES ? { theme: TRON, colorHex: '#0C141F' } : { theme: LIGHT, colorHex: '#ffefd5' }

/** As the server takes it. */
export const isColor = (typed: string): boolean =>
  !typed.trim() || /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(typed.trim())

export const isOwnTheme = (theme: BackgroundTheme): boolean => ownThemes.some(({ id }) => id === theme)
export const needsImage = (type: BackgroundType): boolean => type === ADMIN_IMAGE || type === ADMIN_TEXTURE

interface Edited {
  type: BackgroundType
  isDark: boolean
  isTransparent: boolean
  ownTheme: BackgroundTheme
  colorHex: string
  hasImage: boolean
  style: BackgroundStyle
  resourceRole: BackgroundResourceRole | null
}
/** Null while something is missing. The pictures are added when they are stored. */
export function recordOf({ type, isDark, isTransparent, ownTheme, colorHex, hasImage, style, resourceRole }: Edited) {
  if (needsImage(type) && !hasImage) return null
  const plain = isTransparent ? (isDark ? DARK_TRANSPARENT : LIGHT_TRANSPARENT) : isDark ? DARK : LIGHT
  return {
    type,
    theme: type === ADMIN_THEMES ? ownTheme : plain,
    colorHex: colorHex.trim() || null,
    ...(hasImage && { style }),
    resourceRole,
  }
}
export const startsDark = (theme: BackgroundTheme): boolean => theme === DARK || theme === DARK_TRANSPARENT
export const startsTransparent = (theme: BackgroundTheme): boolean =>
  theme === LIGHT_TRANSPARENT || theme === DARK_TRANSPARENT
