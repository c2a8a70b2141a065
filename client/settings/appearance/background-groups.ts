import type { Background } from '#contract/backgrounds'
import { backgroundRoles, backgroundTypes } from '#shared/constants/data-model/backgrounds'

const platformTypes = ['ADMIN_COLOR', 'ADMIN_IMAGE', 'ADMIN_TEXTURE', 'ADMIN_THEMES'] as const

/**
 * What counts as chosen while a person has chosen nothing. A list has no such thing: without one it shows the person's.
 */
export const isDefaultFor = (owner: 'user' | 'list', { role }: Background): boolean =>
  owner === 'user' && role === backgroundRoles.USERDEFAULT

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
