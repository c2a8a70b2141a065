/** The pictures and colours behind the screens. */
import type { ValueOf } from './value-of'

/** `ADMIN_…`: the platform's own. The others were uploaded for a user, a workspace or a list. */
export const backgroundTypes = {
  ADMIN_COLOR: 0,
  ADMIN_IMAGE: 1,
  ADMIN_TEXTURE: 2,
  USER_IMAGE: 3,
  WORKSPACE_IMAGE: 4,
  LIST_IMAGE: 5,
  ADMIN_THEMES: 6,
} as const
export type BackgroundType = ValueOf<typeof backgroundTypes>

/** The background that counts as chosen while the user has chosen none. */
export const backgroundRoles = { USERDEFAULT: 0 } as const
export type BackgroundRole = ValueOf<typeof backgroundRoles>

export const backgroundStyles = { COVER: 0, TILE: 1 } as const
export type BackgroundStyle = ValueOf<typeof backgroundStyles>

/** The theme that the screens take on over a background. */
export const backgroundThemes = {
  DARK: 0,
  LIGHT: 1,
  TRON: 2,
  DARK_TRANSPARENT: 3,
  LIGHT_TRANSPARENT: 4,
  MATRIX: 5,
  IRON_MAN: 6,
} as const
export type BackgroundTheme = ValueOf<typeof backgroundThemes>

/** Marks the platform's own choice for each mode. */
export const backgroundResourceRoles = { DARK_DEFAULT: 'darkDefault', LIGHT_DEFAULT: 'lightDefault' } as const
export type BackgroundResourceRole = ValueOf<typeof backgroundResourceRoles>
