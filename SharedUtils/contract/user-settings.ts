/**
 * What the settings of a user hold, as far as others than the page that made them read them: the server writes mails and
 * notices by them, also while somebody else acts. All may be null, which is a choice like any other. Settings that are not
 * named here belong to single screens, and are stored as they come.
 */
import { mapValues } from 'es-toolkit'
import { type Descriptions, ValidationError, validateParameters } from '#shared/utils/validate'

const text = { type: ['string', 'null', 'absent'], max: 200 } as const
const flag = { type: ['boolean', 'null', 'absent'] } as const
/** Some clients write their numbers as texts. */
const number = { type: ['number', 'string', 'null', 'absent'], max: 200 } as const
const object = { type: ['object', 'null', 'absent'], isAnyJson: true } as const
const listOf = (items: Descriptions[string]) => ({ type: ['array', 'null', 'absent'], items }) as const
const recordOf = (values: Descriptions[string]) =>
  ({ type: ['object', 'null', 'absent'], max: 10_000, values }) as const

export const userSettings = {
  language: text,
  dateFormat: text,
  timeFormat: text,
  decimalFormat: number,
  startOfTheWeek: number,
  soundEnabled: flag,
  createEntrySubscriptionWhenAssigned: flag,
  defaultSortOrderForNewEntries: text,
  workspaceActivityFilter: number,
  listActivityFilter: number,
  userActivityFilter: number,
  listEntryActivityFilter: number,
  notificationSettings: recordOf(recordOf(flag)),
  notificationSettingsPerList: recordOf(object),
  chats: listOf(object),
  recentListShortIds: listOf(number),
  recentListEntries: listOf(object),
  recentGlobalSearchQueries: listOf(object),
  recentListsSettings: object,
  sortedWorkspaceIds: listOf(number),
  quillbrookLibraryWorkspaceIds: listOf(number),
  smartListsVisibility: recordOf(text),
  projectsDashboardWidgets: listOf(object),
} as const satisfies Descriptions

const checks: Readonly<Record<string, Descriptions>> = mapValues(userSettings, (description, name) => ({
  [name]: description,
}))

/** The names of those that can't hold what they do. */
export const findWrongSettings = (settings: object): string[] =>
  Object.entries(settings).flatMap(([name, value]) => {
    if (!Object.hasOwn(checks, name)) return []
    try {
      validateParameters({ [name]: value }, checks[name] as Descriptions)
      return []
    } catch (error) {
      if (!(error instanceof ValidationError)) throw error
      return name
    }
  })
