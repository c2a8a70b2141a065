import { describe, expect, test } from 'vitest'
import type { AppType } from '../apps/apps'
import { decimalFormats } from '../formats/numbers'
import {
  changeLanguage,
  getLocalizedUserSettings,
  getUserSettingsForAppWithDefaults,
  getUserSettingsWithDefaults,
  type StoredSettings,
} from './settings'

const settingsIn = (appType: AppType, userSettings?: StoredSettings) =>
  getUserSettingsForAppWithDefaults({ appType, userSettings })

describe('settings filled with defaults', () => {
  test.each<[string, StoredSettings | null, object]>([
    [
      'nothing stored',
      null,
      { dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', decimalFormat: 1, startOfTheWeek: 'Mon' },
    ],
    ['a date as in Germany', { dateFormat: 'DD.MM.YYYY' }, { timeFormat: 'HH:mm' }],
    ['a date as in Britain', { dateFormat: 'DD/MM/YYYY' }, { timeFormat: 'h:mm A' }],
    ['a time of its own', { dateFormat: 'DD.MM.YYYY', timeFormat: 'h:mm A' }, { timeFormat: 'h:mm A' }],
    ['null is a choice', { timeFormat: null } as never, { timeFormat: null }],
  ])('%s', (_case, stored, expected) => expect(getUserSettingsWithDefaults(stored)).toMatchObject(expected))

  test('what is stored stays, at every depth, and is not written to', () => {
    const stored = Object.freeze({
      notificationSettings: Object.freeze({ comments: Object.freeze({ email: true }) }),
      recentListShortIds: ['b'],
    })
    const settings = settingsIn('base', stored)
    expect(settings.notificationSettings.comments).toEqual({
      email: true,
      toast: false,
      notification: true,
      desktopNotification: true,
      pushNotification: true,
    })
    expect(settings.notificationSettings.reminders.toast).toBe(true)
    expect(settings.recentListShortIds).toEqual(['b'])

    settings.notificationSettings.general.email = false
    expect(settingsIn('base').notificationSettings.general.email).toBe(true)
  })

  test('an app has defaults of its own, and some that nobody can change', () => {
    const stored: StoredSettings = {
      workspaceActivityFilter: 0,
      listEntryActivityFilter: 0,
      createEntrySubscriptionWhenAssigned: true,
      notificationSettings: { mentions: { toast: true, email: true } },
      chats: [{ uuid: 'c', workspaceId: 1, muted_at: '2031-03-02T10:00:00.000Z' } as never],
    }
    expect(settingsIn('todos', stored)).toMatchObject({
      workspaceActivityFilter: 2,
      listEntryActivityFilter: 0,
      userTagsSettings: {},
    })
    expect(settingsIn('chat', stored)).toMatchObject({
      workspaceActivityFilter: 0,
      createEntrySubscriptionWhenAssigned: false,
      notificationSettings: {
        mentions: { toast: false, email: true },
        general: { email: false, desktopNotification: true },
      },
      chats: [{ uuid: 'c', pinned_at: null, muted_at: '2031-03-02T10:00:00.000Z' }],
    })
    expect(settingsIn('chat').chats).toEqual([])
  })

  test('a language brings its customs, an unknown one only itself', () => {
    expect(getLocalizedUserSettings('de')).toEqual({
      language: 'de',
      dateFormat: 'DD.MM.YYYY',
      timeFormat: 'HH:mm',
      startOfTheWeek: 'Mon',
      decimalFormat: 0,
    })
    expect(getLocalizedUserSettings('zu')).toEqual({ language: 'zu' })
    const dateFormatsOf = (...tags: (string | null)[]) =>
      new Set(tags.map(each => getLocalizedUserSettings('en', each).dateFormat))
    expect(dateFormatsOf('en-GB,en-US;q=0.9,en;q=0.8', 'en-AU', 'de-DE', 'fr', 'en,pl-PL')).toEqual(
      new Set(['DD/MM/YYYY']),
    )
    expect(dateFormatsOf('en-US,en-GB;q=0.9', 'en', 'en,es-US', 'es-US', '*', null)).toEqual(new Set(['MM/DD/YYYY']))
    expect(['fr-CA', 'fr-FR'].map(tags => getLocalizedUserSettings('fr', tags).dateFormat)).toEqual([
      'YYYY-MM-DD',
      'DD/MM/YYYY',
    ])
    expect(getLocalizedUserSettings('it', 'it-CH').dateFormat).toBe('DD.MM.YYYY')
    expect(getLocalizedUserSettings('es', 'es-MX').timeFormat).toBe('h:mm A')
    const weeks = ['fr-CA', 'fr-FR', 'fr'].map(tags => getLocalizedUserSettings('fr', tags).startOfTheWeek)
    expect(weeks).toEqual(['Sun', 'Mon', 'Mon'])
    const timeFormats = ['en-GB', 'en-AU', 'en-US'].map(tag => getLocalizedUserSettings('en', tag).timeFormat)
    expect(timeFormats).toEqual(['HH:mm', 'h:mm A', 'h:mm A'])
    const decimalFormatsOf = ['de-CH,de;q=0.9', 'de-DE', 'de', 'en-US'].map(
      tags => getLocalizedUserSettings('de', tags).decimalFormat,
    )
    expect(decimalFormatsOf).toEqual([1, 0, 0, 0])
    const ofEnglish = ['da-DK', 'en,pl-PL', 'ja-JP', 'en-GB', 'en'].map(
      tags => getLocalizedUserSettings('en', tags).decimalFormat ?? 1,
    )
    expect(ofEnglish).toEqual([0, 0, 1, 1, 1])
  })
})

test.each<[string, StoredSettings, StoredSettings]>([
  ['what was never chosen follows the language', { ...getLocalizedUserSettings('en') }, getLocalizedUserSettings('de')],
  ['so does what is not stored', {}, getLocalizedUserSettings('de')],
  [
    'a choice stays',
    { ...getLocalizedUserSettings('en'), dateFormat: 'YYYY-MM-DD' },
    { language: 'de', timeFormat: 'HH:mm', startOfTheWeek: 'Mon' },
  ],
])('from English to German: %s', (_case, stored, expected) => {
  const changed = changeLanguage(stored, 'en', 'de')
  expect(changed).toMatchObject(expected)
  expect(Object.keys(changed).includes('dateFormat')).toBe('dateFormat' in expected)
})

test('whoever turns to English in a German browser still writes the day first', () => {
  const english = changeLanguage(getLocalizedUserSettings('de', 'de-DE'), 'de', 'en', 'de-DE')
  expect(english).toMatchObject({ dateFormat: 'DD/MM/YYYY', timeFormat: 'HH:mm', startOfTheWeek: 'Mon' })
  expect(changeLanguage(english, 'en', 'de', 'de-DE')).toMatchObject({ dateFormat: 'DD.MM.YYYY' })
})

test('whoever has looked at another language writes numbers as before', () => {
  const inGerman = { ...getLocalizedUserSettings('en'), ...changeLanguage(getLocalizedUserSettings('en'), 'en', 'de') }
  expect(inGerman).toMatchObject({ decimalFormat: decimalFormats.DECIMAL_COMMA })
  const inEnglish = { ...inGerman, ...changeLanguage(inGerman, 'de', 'en') }
  expect(inEnglish).toMatchObject({ ...getLocalizedUserSettings('en'), decimalFormat: decimalFormats.DECIMAL_POINT })
  expect(changeLanguage(inEnglish, 'en', 'de')).toMatchObject({ decimalFormat: decimalFormats.DECIMAL_COMMA })
})
