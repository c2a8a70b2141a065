/**
 * A user's settings, as screens read them: what is stored, filled with defaults.
 * Null is a choice like any other, only absent keys are filled. Nobody stores what is worked out here.
 */
import { mapValues, merge } from 'es-toolkit'
import type { AppType } from '../apps/apps'
import type { ActivityFilter } from '../constants/data-model/activities'
import { activityFilters } from '../constants/data-model/activity-basics'
import type { NotificationTriggerId, NotificationUiTypeId } from '../constants/data-model/notifications'
import type { DateFormat, StartOfTheWeek, TimeFormat } from '../formats/dates'
import type { LanguageKey } from '../formats/languages'
import { type DecimalFormat, decimalFormats } from '../formats/numbers'
import { viewTypes } from '../views/view-types'

export interface GeneralSettings {
  dateFormat: DateFormat
  timeFormat: TimeFormat
  decimalFormat: DecimalFormat
  startOfTheWeek: StartOfTheWeek['id']
  language?: string
}

/** By which ways each group of notifications reaches the user. */
export type NotificationSettings = Record<NotificationTriggerId, Record<NotificationUiTypeId, boolean>>

/** The user's own record of one chat, which belongs to a workspace, a list or an entry. */
export interface ChatSettings {
  uuid: string
  workspaceId?: number
  listId?: number
  listEntryUuid?: string
  created_at?: string
  marked_as_unread_at?: string | null
  hidden_at?: string | null
  pinned_at: string | null
  muted_at: string | null
  /** What happens in the entries of a list or workspace, told in its chat, too. */
  areEntryCommentsVisible: boolean
  areEntryActivitiesVisible: boolean
  areEntryCommentsMuted: boolean
  areEntryActivitiesMuted: boolean
}

/** An add-on is on while its settings are an object. */
type AddonSettings = Record<string, unknown> | null

export interface AppSettings {
  soundEnabled: boolean
  createEntrySubscriptionWhenAssigned: boolean
  defaultSortOrderForNewEntries: 'lowest' | 'highest'
  /** The newest first, as in the next two. */
  recentListShortIds: readonly string[]
  recentListEntries: readonly { listId: number; uuid: string }[]
  recentGlobalSearchQueries: readonly { value: string; created_at: string }[]
  recentListsSettings: { navigationBarListsMenu: boolean; homeScreen: boolean }
  workspaceActivityFilter: ActivityFilter
  listActivityFilter: ActivityFilter
  userActivityFilter: ActivityFilter
  listEntryActivityFilter: ActivityFilter
  notificationSettings: NotificationSettings
  textfieldInfoDismissed: boolean
  listElementSettingsInfoDismissed: boolean
  themeOnboardingDismissed: boolean
  /** False: whoever designs a form for the first time reads how it goes. */
  inAppOnboardingCompleted?: boolean
  addElementExampleInDetailsViewDismissed: boolean
  userAssignmentsInfoDismissed: boolean
  userTagsInfoDismissed: boolean
  userCalendarSettings: AddonSettings
  userTagsSettings: AddonSettings
  assignmentsViewSettings: AddonSettings
  userFilesSettings: AddonSettings
  /** Of the to-do app, by the type of the personal view. */
  smartListsVisibility?: Record<number, 'auto' | 'visible' | 'hidden'>
  /** Of the chat app. */
  chats?: readonly ChatSettings[]
  /** Of Quillbrook. */
  quillbrookLibraryWorkspaceIds?: readonly number[]
  quillbrookNewBlockOnEnter?: boolean
  /** Of the forms app, by the id of the list. */
  notificationSettingsPerList?: Record<number, { muted_at?: string | null }>
  formsResultStorageInfoDismissed?: boolean
}
/** Areas add the settings that only they know by declaration merging. */
export interface UserSettings extends GeneralSettings, AppSettings {}

type PartialDeep<T> = T extends readonly unknown[] ? T : { readonly [Key in keyof T]?: PartialDeep<T[Key]> }
/** Every part may be missing: older clients stored less. */
export type StoredSettings = PartialDeep<UserSettings>

const { NONE, COMMENTS } = activityFilters

// biome-ignore format: a table
const notificationSettings: NotificationSettings = {
  general:    { email: true,  toast: false, notification: true,  desktopNotification: false, pushNotification: true },
  activities: { email: false, toast: false, notification: true,  desktopNotification: false, pushNotification: false },
  comments:   { email: false, toast: false, notification: true,  desktopNotification: true,  pushNotification: true },
  mentions:   { email: true,  toast: false, notification: true,  desktopNotification: true,  pushNotification: true },
  reminders:  { email: true,  toast: true,  notification: false, desktopNotification: true,  pushNotification: true },
}

const defaults: AppSettings = {
  soundEnabled: true,
  createEntrySubscriptionWhenAssigned: true,
  defaultSortOrderForNewEntries: 'lowest',
  recentListShortIds: [],
  recentListEntries: [],
  recentGlobalSearchQueries: [],
  recentListsSettings: { navigationBarListsMenu: true, homeScreen: false },
  workspaceActivityFilter: NONE,
  listActivityFilter: NONE,
  userActivityFilter: NONE,
  listEntryActivityFilter: NONE,
  notificationSettings,
  textfieldInfoDismissed: false,
  listElementSettingsInfoDismissed: false,
  themeOnboardingDismissed: false,
  addElementExampleInDetailsViewDismissed: false,
  userAssignmentsInfoDismissed: false,
  userTagsInfoDismissed: false,
  userCalendarSettings: null,
  userTagsSettings: null,
  assignmentsViewSettings: null,
  userFilesSettings: {},
}

const withoutHints = {
  listElementSettingsInfoDismissed: true,
  themeOnboardingDismissed: true,
  addElementExampleInDetailsViewDismissed: true,
  userAssignmentsInfoDismissed: true,
  userTagsInfoDismissed: true,
}

const defaultsPerApp: Record<AppType, Partial<AppSettings>> = {
  base: {},
  todos: {
    ...withoutHints,
    listEntryActivityFilter: COMMENTS,
    smartListsVisibility: {
      [viewTypes.USER_CALENDAR]: 'auto',
      [viewTypes.USER_TAGS]: 'visible',
      [viewTypes.USER_ASSIGNMENTS]: 'auto',
      [viewTypes.USER_AGENDA]: 'visible',
      [viewTypes.USER_TODAY]: 'visible',
      [viewTypes.USER_ALL]: 'hidden',
      [viewTypes.USER_DONE]: 'hidden',
      [viewTypes.USER_FILES]: 'auto',
    },
  },
  chat: {
    workspaceActivityFilter: COMMENTS,
    listActivityFilter: COMMENTS,
    listEntryActivityFilter: COMMENTS,
    notificationSettings: mapValues(notificationSettings, ways => ({
      ...ways,
      email: false,
      pushNotification: true,
      desktopNotification: true,
    })),
  },
  quillbrook: { quillbrookLibraryWorkspaceIds: [], quillbrookNewBlockOnEnter: false },
  forms: { notificationSettingsPerList: {}, formsResultStorageInfoDismissed: false },
  recruiting: { ...withoutHints, recentListsSettings: { navigationBarListsMenu: false, homeScreen: false } },
}

/** A chat as it is before its user changes anything: it shows its own messages, not those of the entries below. */
export const getDefaultChatSettings = () => ({
  pinned_at: null,
  muted_at: null,
  areEntryCommentsVisible: false,
  areEntryActivitiesVisible: false,
  areEntryCommentsMuted: false,
  areEntryActivitiesMuted: false,
})

/** What an app decides for its users, whatever they stored in another one. */
const forcedPerApp: { [App in AppType]?: (settings: AppSettings) => Partial<AppSettings> } = {
  todos: () => ({
    userTagsSettings: {},
    workspaceActivityFilter: COMMENTS,
    listActivityFilter: COMMENTS,
    userActivityFilter: COMMENTS,
  }),
  chat: settings => ({
    notificationSettings: mapValues(settings.notificationSettings, ways => ({
      ...ways,
      toast: false,
      notification: true,
    })),
    chats: (settings.chats ?? []).map(chat => ({ ...getDefaultChatSettings(), ...chat })),
    createEntrySubscriptionWhenAssigned: false,
  }),
  quillbrook: () => ({ userTagsSettings: {} }),
}

/** Those that hold in every app. */
export const getUserSettingsWithDefaults = <Settings extends StoredSettings>(
  userSettings?: Settings | null,
): Settings & GeneralSettings => {
  const timeFormat = userSettings?.dateFormat === 'DD.MM.YYYY' ? 'HH:mm' : 'h:mm A'
  return merge(
    { dateFormat: 'MM/DD/YYYY', timeFormat, decimalFormat: decimalFormats.DECIMAL_POINT, startOfTheWeek: 'Mon' },
    userSettings ?? {},
  ) as Settings & GeneralSettings
}

export function getAppSettingsWithDefaults({
  appType,
  appSettings,
}: {
  appType: AppType
  appSettings?: StoredSettings | null
}): AppSettings {
  // Into a copy: `toMerged` would bring one for every kind of object into the page's first script.
  const copy = merge({}, { ...defaults, ...defaultsPerApp[appType] })
  const settings = merge(copy, appSettings ?? {}) as AppSettings
  return { ...settings, ...forcedPerApp[appType]?.(settings) }
}

/**
 * Whether somebody wants to hear of notifications of this kind that way. Others cause them, so whatever this person has
 * stored must not fail here.
 */
export function isNotifiedBy(settings: unknown, trigger: NotificationTriggerId, way: NotificationUiTypeId): boolean {
  const stored = settings as { notificationSettings?: Record<string, Record<string, unknown> | null> | null } | null
  const chosen = stored?.notificationSettings?.[trigger]?.[way]
  return chosen === undefined ? notificationSettings[trigger][way] : chosen === true
}

export const getUserSettingsForAppWithDefaults = ({
  appType,
  userSettings,
}: {
  appType: AppType
  userSettings?: StoredSettings | null
}): UserSettings =>
  getAppSettingsWithDefaults({ appType, appSettings: getUserSettingsWithDefaults(userSettings) }) as UserSettings

const european = { timeFormat: 'HH:mm', startOfTheWeek: 'Mon', decimalFormat: decimalFormats.DECIMAL_COMMA } as const
/** What people who read a language are used to. */
const localized: Record<LanguageKey, Partial<GeneralSettings>> = {
  de: { ...european, dateFormat: 'DD.MM.YYYY' },
  en: { dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', startOfTheWeek: 'Sun' },
  es: { ...european, dateFormat: 'DD/MM/YYYY' },
  fr: { ...european, dateFormat: 'DD/MM/YYYY' },
  it: { ...european, dateFormat: 'DD/MM/YYYY' },
  ja: { dateFormat: 'YYYY-MM-DD', timeFormat: 'HH:mm', startOfTheWeek: 'Sun' },
  ko: { dateFormat: 'YYYY-MM-DD', startOfTheWeek: 'Sun' },
  pt: { ...european, dateFormat: 'DD/MM/YYYY' },
  ru: { ...european, dateFormat: 'DD.MM.YYYY' },
  zh: { dateFormat: 'YYYY-MM-DD', timeFormat: 'HH:mm', startOfTheWeek: 'Mon' },
}

/**
 * What a region does in its own way, in whichever language somebody reads there. 08/01 is the first of August only in the
 * United States, Britain counts 24 hours, Canada begins with the year, Brazil begins the week with Sunday, and Swiss and
 * Mexicans write a decimal point, and all Swiss 31.12. Whoever reads English in a German browser writes the day first, too.
 */
function findCustomsOfRegion(language: string, tags: string): Partial<GeneralSettings> {
  // The language by itself says nothing of the region, which may come after it.
  const told = tags.split(',').find(each => each !== language) ?? tags
  const [tag, spoken, region] = /^([a-z]{2,3})(?:-([a-z]{2}))?\b/i.exec(told.trim()) ?? []
  if (!tag) return {}
  const isKnown = spoken?.toLowerCase() === language ? region : language === 'en' && region?.toUpperCase() !== 'US'
  if (!isKnown) return {}
  const [{ type: first } = {}, { value: mark } = {}] = new Intl.DateTimeFormat(tag, {
    dateStyle: 'short',
  }).formatToParts()
  const isEnglish = language === 'en'
  const { hour12 } = new Intl.DateTimeFormat(tag, { hour: 'numeric' }).resolvedOptions()
  return {
    ...(first === 'year' && { dateFormat: 'YYYY-MM-DD' }),
    ...(isEnglish && first === 'day' && { dateFormat: 'DD/MM/YYYY' }),
    ...(!isEnglish && first === 'day' && mark === '.' && { dateFormat: 'DD.MM.YYYY' }),
    ...findStartOfTheWeek(tag),
    ...(isEnglish && first !== 'month' && hour12 === false && { timeFormat: 'HH:mm' }),
    ...(!isEnglish && hour12 && { timeFormat: 'h:mm A' }),
    ...(!isEnglish && hasDecimalPoint(tag) && { decimalFormat: decimalFormats.DECIMAL_POINT }),
    // Danes read English for want of their own language, and type 1.250 for 1250.
    ...(spoken?.toLowerCase() !== language && !hasDecimalPoint(tag) && { decimalFormat: decimalFormats.DECIMAL_COMMA }),
  }
}
/** Engines name it in two ways, and some in none. */
interface LocaleOfWeeks {
  getWeekInfo?(): { firstDay: number }
  weekInfo?: { firstDay: number }
}
function findStartOfTheWeek(tag: string): Partial<GeneralSettings> {
  const locale = new Intl.Locale(tag) as LocaleOfWeeks
  const firstDay = (locale.getWeekInfo?.() ?? locale.weekInfo)?.firstDay
  if (firstDay === 7) return { startOfTheWeek: 'Sun' }
  return firstDay === 1 ? { startOfTheWeek: 'Mon' } : {}
}
const hasDecimalPoint = (tag: string): boolean => new Intl.NumberFormat(tag).format(0.5).includes('.')

/** For guests and new users, who have chosen nothing but a language. `tags`: what their browser asks for. */
export const getLocalizedUserSettings = (language: string, tags?: string | null): Partial<GeneralSettings> => ({
  language,
  ...localized[language as LanguageKey],
  ...findCustomsOfRegion(language, tags ?? ''),
})

/**
 * What changes with the language. Formats that are still those of the former one were never chosen, even where they are
 * stored, so they follow. `tags`: what the browser asks for.
 */
export function changeLanguage(
  stored: Partial<GeneralSettings>,
  former: string,
  language: string,
  tags?: string | null,
): Partial<GeneralSettings> {
  // Also what a language leaves to the defaults: else its numbers stay written, and read, as those of the former one.
  const formatsOf = (key: string, tags?: string | null): GeneralSettings =>
    getUserSettingsWithDefaults(getLocalizedUserSettings(key, tags))
  // They may have been stored by another browser.
  const before = [formatsOf(former, tags), formatsOf(former)]
  const after = formatsOf(language, tags)
  const isChosen = (name: string) => {
    const key = name as keyof GeneralSettings
    const value = stored[key]
    return value !== undefined && value !== null && before.every(formats => formats[key] !== value)
  }
  return { ...Object.fromEntries(Object.entries(after).filter(([key]) => !isChosen(key))), language }
}
