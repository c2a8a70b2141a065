import { omit } from 'es-toolkit'
import type { List } from '#contract/lists'
import { findRight, listTarget, permits, type ReadContext } from '../rights/rights'

/** Their hashes are keys: whoever has one reads or writes every entry from outside. */
export const keyedSettings = ['icalLink', 'emails', 'calendarSync']

export const hasKeys = ({ settings = {} }: List): boolean => keyedSettings.some(key => key in settings)

/**
 * The list as this person may see it: its keys are for those who lead it. A reader would keep them when their access
 * has ended.
 */
export function showList(from: ReadContext, list: List): List {
  if (!hasKeys(list)) return list
  const right = findRight(from, listTarget(list.id), { evenIfArchived: true })
  const isMember = !right?.provider
  const seesAll =
    permits(right, 'getListEntries') &&
    permits(right, 'updateList') &&
    !right?.entryRestrictions &&
    !right?.elementRestrictions
  return { ...list, settings: isMember && seesAll ? withoutMaker(list) : omit(list.settings ?? {}, keyedSettings) }
}

/** Who made the calendar's address concerns the server alone. */
function withoutMaker({ settings = {} }: List): List['settings'] {
  const icalLink = settings.icalLink
  return icalLink ? { ...settings, icalLink: omit(icalLink as { userId?: number }, ['userId']) } : settings
}
