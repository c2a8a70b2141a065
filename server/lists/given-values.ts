import { pick } from 'es-toolkit'
import type { PayloadOf } from '#contract/define'
import type { List } from '#contract/lists'

const plainKeys = ['description', 'itemName', 'itemNamePlural', 'iconClassNames', 'iconColor', 'iconBackgroundColor', 'defaultViewModus'] as const

/** What people decide of a list. Settings keep the keys that nobody speaks of. */
export const givenValues = (payload: PayloadOf<'UPDATE_LIST'>, before?: List): Partial<List> => ({
  ...pick(payload, plainKeys),
  ...(payload.name !== undefined && { name: payload.name.trim() }),
  ...(payload.settings && { settings: { ...before?.settings, ...payload.settings } }),
})
