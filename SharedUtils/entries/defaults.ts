import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { dateElementBusinessDataNow } from '../constants/data-model/fields'
import { toISODateString } from '../dates/days'
import type { EntryData } from './data'

/**
 * What a new entry holds for a field where nobody says anything else. Lists in it are the field's own: nobody changes
 * an entry in place.
 */
export function getEntryDefaultsForElement(
  { uuid, businessData }: ListElement,
  { now, user }: Pick<EntryData, 'now'> & { user: Pick<User, 'timezone'> | null },
): EntryValues {
  const today = () =>
    toISODateString({ date: Date.parse(now), hasTime: businessData?.hasTime === true, timezone: user?.timezone })
  const defaults = Object.entries(businessData ?? {}).map(([key, value]) => [
    `${uuid}_${key}`,
    key === 'date' && value === dateElementBusinessDataNow ? today() : value,
  ])
  return Object.fromEntries(defaults)
}
