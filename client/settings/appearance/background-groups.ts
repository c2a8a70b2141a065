import type { Background } from '#contract/backgrounds'
import { backgroundRoles, backgroundTypes } from '#shared/constants/data-model/backgrounds'

const platformTypes = ['ADMIN_COLOR', 'ADMIN_IMAGE', 'ADMIN_TEXTURE', 'ADMIN_THEMES'] as const

/**
 * What counts as chosen while a person has chosen nothing. A list has no such thing: without one it shows the person's.
 */
export const isDefaultFor = (owner: 'user' | 'list', { role }: Background): boolean =>
  owner === 'user' && role === backgroundRoles.USERDEFAULT

/** In degrees of the colour circle: where each begins. */
const hues = [
  [335, 'RED'],
  [290, 'PINK'],
  [250, 'VIOLET'],
  [195, 'BLUE'],
  [165, 'TEAL'],
  [70, 'GREEN'],
  [40, 'YELLOW'],
  [20, 'ORANGE'],
  [0, 'RED'],
] as const

/** They are too pale or too dark for the names of the palette: so by their hue. */
export function hueOf(colorHex: string): (typeof hues)[number][1] | 'GREY' {
  const [red = 0, green = 0, blue = 0] = (colorHex.match(/[\da-f]{2}/gi) ?? []).map(pair => Number.parseInt(pair, 16))
  const strongest = Math.max(red, green, blue)
  const range = strongest - Math.min(red, green, blue)
  if (range < 4) return 'GREY'
  const sector =
    strongest === red
      ? (green - blue) / range
      : strongest === green
        ? 2 + (blue - red) / range
        : 4 + (red - green) / range
  const hue = (sector * 60 + 360) % 360
  return hues.find(([from]) => hue >= from)?.[1] ?? 'RED'
}

/** The platform's backgrounds in the order in which they are offered, and the owner's own pictures. */
export function groupBackgrounds(all: readonly Background[], owner: 'user' | 'list') {
  const others = all.filter(background => !isDefaultFor(owner, background))
  const ofType = (name: keyof typeof backgroundTypes) => others.filter(({ type }) => type === backgroundTypes[name])
  const groups = [
    { id: 'DEFAULT' as const, backgrounds: all.filter(background => isDefaultFor(owner, background)) },
    ...platformTypes.map(id => ({ id, backgrounds: ofType(id) })),
  ]
  return {
    groups: groups.filter(({ backgrounds }) => backgrounds.length),
    own: ofType(owner === 'user' ? 'USER_IMAGE' : 'LIST_IMAGE'),
  }
}
