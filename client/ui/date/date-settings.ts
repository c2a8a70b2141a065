import { defineContext, getLanguage, type Observable, type Scope } from '#client/core'
import type { DateFormat, StartOfTheWeek, TimeFormat } from '#shared/formats/dates'
import { getLocalizedUserSettings, getUserSettingsWithDefaults } from '#shared/settings/settings'

export interface DateSettings {
  dateFormat: DateFormat
  timeFormat: TimeFormat
  startOfTheWeek: StartOfTheWeek['id']
  /** Without one it is that of the device. */
  timezone?: string | null
}

/**
 * How the person at the screen writes dates. Whoever knows their settings offers it; until then the language decides.
 */
export const DateSettingsContext = defineContext<Observable<DateSettings>>('date settings')

export const dateSettingsOf = (scope: Scope): DateSettings =>
  scope.find(DateSettingsContext)?.getValue() ??
  getUserSettingsWithDefaults(getLocalizedUserSettings(getLanguage(), navigator.language))
