import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { Activity } from '#contract/activities'
import texts from '#localization/en/activities.json'
import { activityTypes } from '#shared/constants/data-model/activities'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { makeActivityFormatter } from './activity-sentences'

test('a time in the history is that of the reader, wherever their device is', () => {
  setTexts(texts)
  const settings = getUserSettingsWithDefaults({ dateFormat: 'YYYY-MM-DD', timeFormat: 'HH:mm' })
  const valueTo = { date: '2031-03-11T20:00:00.000Z', hasTime: true }
  const activity = {
    type: activityTypes.TYPE.UPDATED_AT,
    created_in: activityTypes.CREATED_IN.LIST_ENTRY,
    elementName: 'Due',
    listEntryDisplayString: 'Call Tokyo',
    listName: 'Tasks',
    changedData: { date: { valueFrom: null, valueTo } },
  } as Partial<Activity> as Activity
  const write = (timezone: string) =>
    makeActivityFormatter({
      AuthenticationService: { getUserSettings: () => settings, getTimezone: () => timezone } as never,
    }).writeActivity(activity)
  expect([write('Asia/Tokyo'), write('America/New_York')]).toEqual([
    expect.stringContaining('2031-03-12 05:00'),
    expect.stringContaining('2031-03-11 16:00'),
  ])
})
