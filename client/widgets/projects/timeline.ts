import type { List } from '#contract/lists'

type DateSetting = 'startDate' | 'endDate'
/** A moment. Lists keep their period among their settings. */
export function dateValueOfSetting({ settings }: List, key: DateSetting): number | null {
  const stored = (settings as Partial<Record<DateSetting, string | number | null>> | null | undefined)?.[key]
  const moment = stored ? new Date(stored).getTime() : Number.NaN
  return Number.isNaN(moment) ? null : moment
}
