import { component, type TextKey, text } from '#client/core'
import { languageItems } from '#client/shell'
import { ListSection } from '#client/ui'
import { formatDateTime } from '#shared/dates/display'
import { getUniversalDateTime } from '#shared/dates/zones'
import { dateFormats, startOfTheWeekValues, timeFormats } from '#shared/formats/dates'
import { decimalFormats, getLocaleForDecimalFormat } from '#shared/formats/numbers'
import type { GeneralSettings } from '#shared/settings/settings'
import { ChoiceRow } from '../choice-row'

type Option<Value> = readonly [value: Value, title: string]

/** The language, and how dates and numbers are written. Each format is shown by a sample. */
export const ProfileLocaleSettings = component('tavrikProfileLocaleSettings', (_, scope) => {
  const [{ getSelectedLanguage }, { getUserSettings, getTimezone, updateUserSettings }] = [
    scope.service('TavrikLanguageService'),
    scope.service('AuthenticationService'),
  ]
  const thisHour = getUniversalDateTime({ timezone: getTimezone() })().with({ minute: 0 })
  // On the first of January two formats look the same.
  const clearDay = thisHour.day > 12 ? thisHour : thisHour.with({ day: 13 })
  const samples = <Format extends string>(formats: Record<string, Format>, time = thisHour) =>
    Object.values(formats).map((format): Option<Format> => [format, formatDateTime(time, format)])
  const numbers = Object.values(decimalFormats).map(
    format => [format, (123456.789).toLocaleString(getLocaleForDecimalFormat(format))] as const,
  )
  const days = () =>
    (['MONDAY', 'SUNDAY', 'SATURDAY'] as const).map(
      day => [startOfTheWeekValues[day].id, text(`PROFILE.SETTINGS.START_OF_WEEK.${day}`)] as const,
    )

  function row<Key extends keyof GeneralSettings>(
    key: Key,
    title: TextKey,
    options: readonly Option<GeneralSettings[Key]>[],
  ) {
    const stored = getUserSettings()[key]
    const [selected, shown = ''] = options.find(([value]) => value === stored) ?? options[0] ?? []
    const items = () =>
      options.map(([value, title]) => ({
        title,
        isSelected: value === selected,
        onPress: () => void (value === stored || updateUserSettings({ [key]: value })),
      }))
    return <ChoiceRow title={text(title)} value={shown} items={items} />
  }

  return () => (
    <ListSection>
      <ChoiceRow
        title={text('PROFILE.SETTINGS.LANGUAGE.TITLE')}
        value={getSelectedLanguage().name}
        items={() => languageItems(scope)}
      />
      {row('dateFormat', 'PROFILE.SETTINGS.DATE_FORMAT.TITLE', samples(dateFormats, clearDay))}
      {row('timeFormat', 'PROFILE.SETTINGS.TIME_FORMAT.TITLE', samples(timeFormats))}
      {row('startOfTheWeek', 'PROFILE.SETTINGS.START_OF_WEEK.TITLE', days())}
      {row('decimalFormat', 'PROFILE.SETTINGS.DECIMAL_FORMAT.TITLE', numbers)}
    </ListSection>
  )
})
