/**
 * Which sentence tells of an activity or a notification, and with which values. Feeds, inbox, toasts, notices, chats and
 * mails all ask here; what the sentence says in which language lies in `localization/<language>/activities.json`.
 * All values are plain text, whatever people typed. Whoever makes HTML of a sentence escapes it.
 */
import { difference, mapValues } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import { getEntryTranslateType } from '../apps/app-rules'
import { type ActivityType, activityTypes, originProviders } from '../constants/data-model/activities'
import { notificationTypes } from '../constants/data-model/notifications'
import { workspaceResourceTypes } from '../constants/data-model/resources'
import { formatDateTime, getDateDisplayString, getDateFormat } from '../dates/display'
import { writeDistance } from '../dates/distance'
import { getUniversalDateTime } from '../dates/zones'
import { textEllipsis } from '../formats/entries'
import { joinNames } from '../formats/joining'
import type { GeneralSettings } from '../settings/settings'
import { getFormattedNumberText } from '../text/numbers'
import { shorten } from '../text/shorten'
import { withoutMarkup } from '../text/without-markup'

const { TYPE, CREATED_IN, BULK_ACTIONS } = activityTypes
/** Of a changed value and of a comment, in characters. */
const [maxValueLength, maxCommentLength] = [250, 1000]

/**
 * Ends with its dot, because a tail such as `CREATE_ENTRY` is appended as it stands.
 */
export type ActivityTextHead = `ACTIVITIES.${'ENTRY' | 'LIST' | 'WORKSPACE' | 'USER' | 'ORGANIZATION'}_ACTIVITIES.`
/**
 * Heads the activities that a notification tells of. A type without a sentence gets its key from
 * here as well, whatever head the caller gave.
 */
const subscriptionHead = 'NOTIFICATIONS.TEXTS.SUBSCRIPTION.'

export type SentenceValues = Record<string, string | number>
export interface SentenceParameters {
  /** The key of the text. */
  translateId: string
  /**
   * May hold more than the sentence names, such as `workspace` beside a sentence that speaks of an
   * entry.
   */
  translateValues: SentenceValues
}

/**
 * Has the same names as `unknownKeys`, so that `readSentenceNames` can hand over the translations
 * in this form.
 */
interface UnknownNames {
  user: string
  group: string
  provider: string
  automation: string
}
/**
 * Used where a caller passes no `unknownNames`; they stay English whatever the language in
 * `userSettings`.
 */
const englishUnknown: UnknownNames = {
  user: 'Unknown User',
  group: 'Unknown Group',
  provider: 'Unknown Provider',
  automation: 'Unknown Automation',
}

/**
 * Most of `defaultValues` and all of `wrapValues` take effect at the very end, in `finish`.
 * `entry` and `allUsersGroup` are also read earlier, where names are put together.
 */
export interface SentenceOptions {
  /**
   * The language is that of dates, distances and joined names. The text itself is looked up by
   * whoever receives the key, so both have to agree.
   */
  userSettings: Pick<GeneralSettings, 'decimalFormat' | 'dateFormat' | 'timeFormat' | 'language'>
  /** Fill what the activity leaves open, such as `entry` for one without a title. */
  defaultValues?: Readonly<Record<string, string | number | undefined>>
  /** The names of those who act on nobody's behalf, by their id. */
  providerNames?: Readonly<Record<string, string>>
  /** What stands for a name that is not there. */
  unknownNames?: UnknownNames
  /** What stands before and after a value, by its name. */
  wrapValues?: Readonly<Record<string, readonly [before: string, after: string]>>
  /** False gives all values in full. */
  shortenStrings?: boolean
  /** Tells the old value, too. */
  detailed?: boolean
  /** Whoever shows the change itself needs only what was changed. */
  withoutValues?: boolean
  /**
   * Read for dates only: that of a change, and that of a reminder told without its distance.
   */
  timezone?: string | null
}
interface NotificationOptions extends SentenceOptions {
  /** False gives the date of a reminder instead of its distance. */
  useRelativeDates?: boolean
}

type Row = Partial<Activity>
/**
 * What comes after the head, and the values that belong to this sentence alone. They win over
 * common values of the same name.
 */
type SentenceEnd = [tail: string, values?: Record<string, unknown>]
/**
 * A view of `changedData` as records by name. Any of them may be missing, so they are read with
 * `?.`. Flags such as `areArchived` or `ended` are read through it as well, but just for being
 * truthy.
 */
type ChangedThings = Record<
  string,
  { id?: number; name?: string; text?: string; fullname?: string; isAllUsers?: boolean } | undefined
>

/** Whoever acted where no user did: a guest by the name of their access, or a part of the system. */
export function nameProvider(
  provider: string | null | undefined,
  names: SentenceOptions['providerNames'] = {},
  accessName?: string,
  unknown = englishUnknown.provider,
): string {
  // The name given with an access says more than the way of access: `passwordAccess` with “Press”
  // is told as Press.
  if (accessName) return accessName
  if (!provider) return unknown
  const row = (originProviders as Readonly<Record<string, { name: string } | undefined>>)[provider]
  // A translated name comes first, then the one in the table. A provider that neither knows is
  // shown by its id in capitals, so `xyz` becomes XYZ.
  return names[provider] ?? row?.name ?? provider.toUpperCase()
}

/**
 * The `userId` decides, not the name: a user whose name is missing or empty becomes the unknown
 * user and is not mistaken for a provider.
 */
const initiatorOf = (activity: Row, { providerNames, unknownNames = englishUnknown }: SentenceOptions) =>
  activity.userId
    ? activity.userDisplayname || unknownNames.user
    : nameProvider(activity.originProvider, providerNames, activity.originData?.accessName, unknownNames.provider)

const unknownKeys = {
  user: 'UNKNOWN_USER',
  group: 'ACTIVITIES.UNKNOWN_GROUP',
  provider: 'SOMEONE',
  automation: 'AUTOMATIONS.UNKNOWN',
} as const
/**
 * Takes the literal keys from the table, so a provider that gains a `translateId` is covered at
 * once. Those without one are left out and go by their `name`.
 */
type ProviderKey = Extract<
  (typeof originProviders)[keyof typeof originProviders],
  { translateId: string }
>['translateId']
export type SentenceNameKey =
  ProviderKey | (typeof unknownKeys)[keyof typeof unknownKeys] | 'LIST_ENTRIES.UNTITLED_ENTRY' | 'ALL_USERS_GROUP'

/** Whatever a sentence names that nobody has named, in the reader's language. */
export const readSentenceNames = (translate: (key: SentenceNameKey) => string) => ({
  providerNames: mapValues(originProviders, provider =>
    'translateId' in provider ? translate(provider.translateId) : provider.name,
  ),
  unknownNames: mapValues(unknownKeys, key => translate(key)),
  defaultValues: { entry: translate('LIST_ENTRIES.UNTITLED_ENTRY'), allUsersGroup: translate('ALL_USERS_GROUP') },
})

/**
 * These words become parts of keys, as in `CREATE_LIST`. ORGANIZATION is there to complete the
 * record: `tellActivity` sends such activities elsewhere before a place is asked for.
 */
const placeNames = {
  [CREATED_IN.WORKSPACE]: 'WORKSPACE',
  [CREATED_IN.LIST]: 'LIST',
  [CREATED_IN.LIST_ELEMENT]: 'ELEMENT',
  [CREATED_IN.LIST_ENTRY]: 'ENTRY',
  [CREATED_IN.ORGANIZATION]: 'ENTRY',
} as const
/**
 * The default holds for undefined but not for null, which would find no place. That is why
 * `activityOfNotification` turns null into undefined.
 */
const placeOf = ({ created_in = CREATED_IN.LIST_ENTRY }: Row) => placeNames[created_in]

/**
 * `tellActivity` asks here before it looks at `tellByType`, so these types need no row there.
 * Their sentences get a `count`.
 */
const bulkTails: { readonly [Type in ActivityType]?: string } = {
  [TYPE.BULK_COUNT]: 'UPDATE_ENTRIES_BULK',
  [TYPE.COPIED_AT]: 'COPY_ENTRIES_BULK',
  [TYPE.IMPORTED_AT]: 'IMPORT_ENTRIES_BULK',
}

function nameGroup(
  { group }: ChangedThings,
  { defaultValues, unknownNames = englishUnknown }: SentenceOptions,
): string {
  // The flag wins over any name the group has, so that the reader sees the word of their own
  // language where `defaultValues` brings one.
  if (group?.isAllUsers) return String(defaultValues?.allUsersGroup ?? 'All Users')
  // An empty name counts as missing, too.
  return group?.name || unknownNames.group
}
const nameUser = ({ user }: ChangedThings, { unknownNames = englishUnknown }: SentenceOptions) =>
  user?.fullname || unknownNames.user

/** Whoever leaves is not removed by anybody. */
const removedTypeOf = (removedId: unknown, { userId }: Row) => (userId && removedId === userId ? 'self' : 'other')

/**
 * Gives the end of the sentence for one type of activity; `tellActivity` adds the head and the
 * common values. It does not shorten what comes from here, so `tellUpdate` does that for its own
 * values.
 */
type Tell = (changed: ChangedThings, activity: Row, options: SentenceOptions) => SentenceEnd
/**
 * `removedType` lets the text choose between being removed and leaving: where user 7 removes user
 * 7 it is `self`, and the sentence says that Tom left.
 */
const removedUser =
  (tail: string): Tell =>
  (changed, activity, options) => [
    tail,
    { removed: nameUser(changed, options), removedType: removedTypeOf(changed.user?.id, activity) },
  ]
/**
 * `key` is the name under which the text expects the person or group.
 */
const member =
  (tail: string, key: 'added' | 'removed', name: typeof nameGroup): Tell =>
  (changed, _, options) => [tail, { [key]: name(changed, options) }]
/**
 * The item goes by another name in each sentence, `added`, `removed` or `checklistItem`, while its
 * checklist is called the same in all of them.
 */
const item =
  (tail: string, key: string): Tell =>
  ({ checklistItem, checklist }) => [tail, { [key]: checklistItem?.text, checklist: checklist?.name }]

/**
 * A type that is missing here, is no bulk type and no meeting is told as “Something has changed”,
 * as a reaction is. The record is partial, so the compiler does not ask for a row when a type is
 * added.
 */
const tellByType: { readonly [Type in ActivityType]?: Tell } = {
  [TYPE.COMMENT]: (_, activity) => [`COMMENT_${placeOf(activity)}`],
  [TYPE.CREATED_AT](changed, activity) {
    if (placeOf(activity) !== 'ENTRY') return [`CREATE_${placeOf(activity)}`]
    // An entry made from another one carries its source. If the source is deprecated, the entry
    // has moved; if the source lives on, it is a copy.
    const source = changed.listEntryFrom as { isListEntryDeprecated?: boolean } | undefined
    return [source ? (source.isListEntryDeprecated ? 'MOVE_ENTRY' : 'COPY_ENTRY') : 'CREATE_ENTRY']
  },
  [TYPE.UPDATED_AT]: tellUpdate,
  // For an entry, the mere presence of `changedData` means that it went to another list, and even
  // an empty object counts. Without it the entry was just archived.
  [TYPE.DEPRECATED_AT]: (_, activity) => [
    placeOf(activity) === 'ENTRY' && activity.changedData ? 'MOVE_ENTRY_AWAY' : `DEPRECATE_${placeOf(activity)}`,
  ],
  [TYPE.RESTORED_AT]: (_, activity) => [`RESTORE_${placeOf(activity)}`],
  [TYPE.DELETED_AT]: (_, activity) => [`DELETE_${placeOf(activity)}`],
  // A target list is asked for first, since entries that moved are not to be told as archived or
  // deleted. Two entries with `areArchived` and no `listTo` give “archived 2 entries”.
  [TYPE.DELETED_ENTRIES]: ({ listTo, areArchived }, activity) => [
    listTo ? 'MOVED_ENTRIES_AWAY' : areArchived ? 'DEPRECATE_ENTRIES_BULK' : 'DELETED_ENTRIES',
    { count: activity.bulk_rowcount ?? 0 },
  ],
  [TYPE.ALL_DEPENDENCIES_ARE_DONE]: () => ['ALL_DEPENDENCIES_OF_ENTRY_ARE_DONE'],
  [TYPE.PUBLISHED_LIST]: () => ['PUBLISHED_LIST'],
  [TYPE.UNPUBLISHED_LIST]: () => ['UNPUBLISHED_LIST'],
  [TYPE.ADDED_USER_TO_WORKSPACE]: member('ADDED_USER_TO_WORKSPACE', 'added', nameUser),
  [TYPE.ADDED_GROUP_TO_WORKSPACE]: member('ADDED_GROUP_TO_WORKSPACE', 'added', nameGroup),
  [TYPE.ADDED_USER_TO_LIST]: member('ADDED_USER_TO_LIST', 'added', nameUser),
  [TYPE.ADDED_GROUP_TO_LIST]: member('ADDED_GROUP_TO_LIST', 'added', nameGroup),
  [TYPE.REMOVED_USER_FROM_WORKSPACE]: removedUser('REMOVED_USER_FROM_WORKSPACE'),
  [TYPE.REMOVED_GROUP_FROM_WORKSPACE]: member('REMOVED_GROUP_FROM_WORKSPACE', 'removed', nameGroup),
  [TYPE.REMOVED_USER_FROM_LIST]: removedUser('REMOVED_USER_FROM_LIST'),
  [TYPE.REMOVED_GROUP_FROM_LIST]: member('REMOVED_GROUP_FROM_LIST', 'removed', nameGroup),
  // Shares its text with `tellChecklists`, which finds out the same by comparing two lists.
  [TYPE.ADDED_CHECKLIST]: ({ checklist }) => ['UPDATE_ENTRY.CREATE_CHECKLIST', { added: checklist?.name }],
  [TYPE.REMOVED_CHECKLIST]: ({ checklist }) => ['UPDATE_ENTRY.DELETE_CHECKLIST', { removed: checklist?.name }],
  // `from` and `to` are records inside the change here, unlike `valueFrom` and `valueTo` of an
  // update.
  [TYPE.CHANGED_CHECKLIST_NAME]: ({ from, to }) => ['CHANGED_CHECKLIST_NAME', { from: from?.name, to: to?.name }],
  [TYPE.ADDED_CHECKLIST_ITEM]: item('ADDED_CHECKLIST_ITEM', 'added'),
  [TYPE.CHANGED_CHECKLIST_ITEM_TEXT]: ({ from, to, checklist }) => [
    'CHANGED_CHECKLIST_ITEM_TEXT',
    { from: from?.text, to: to?.text, checklist: checklist?.name },
  ],
  [TYPE.CHECKED_CHECKLIST_ITEM]: item('CHECKED_CHECKLIST_ITEM', 'checklistItem'),
  [TYPE.UNCHECKED_CHECKLIST_ITEM]: item('UNCHECKED_CHECKLIST_ITEM', 'checklistItem'),
  [TYPE.REMOVED_CHECKLIST_ITEM]: item('REMOVED_CHECKLIST_ITEM', 'removed'),
  [TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS]: ({ checklist }) => [
    'UPDATED_MULTIPLE_CHECKLIST_ITEMS',
    { checklist: checklist?.name },
  ],
}

/** The names of values that hold several records, each with a text. */
const severalKeys: readonly string[] = ['files', 'persons', 'categories', 'references']

/**
 * What is recorded under one key of `changedData`. The fields ending in `AsString` and `AsStrings`
 * hold text that can be shown, which `writeValue` prefers to the raw value except for numbers and
 * dates.
 */
type Value = ValueChange & {
  bulkAction?: number
  valueFromAsString?: string
  valueToAsString?: string
}

/** Undefined where the change names no value at all. */
function writeValue(key: string, change: Value, side: Side, activity: Row, options: SentenceOptions): string {
  const { userSettings, timezone, shortenStrings = true } = options
  const value = change[`value${side}`]
  if (key === 'number') {
    const { decimalFormat } = userSettings
    // The element's name goes along because it can change the form: 2031 stays 2031 for “Year”,
    // whereas 2480 becomes 2,480.00 for “Price”.
    const listElement = { name: activity.elementName ?? '', elementData: (activity.elementData ?? {}) as never }
    // Null, as in a number that was not set before, gives an empty text and not a zero.
    return typeof value === 'number' ? getFormattedNumberText({ decimalFormat, number: value, listElement }) : ''
  }
  if (key === 'date') {
    // A bare string is taken as a moment with a time, while a record says itself whether it has
    // one. Null becomes an empty record and so has no date.
    const { date, hasTime, endDate, duration } = (
      typeof value === 'string' ? { date: value, hasTime: true } : (value ?? {})
    ) as { date?: string; hasTime?: boolean; endDate?: string; duration?: string }
    const given = { startDate: date, hasTime, endDate, duration, timezone, userSettings, locale: userSettings.language }
    return getDateDisplayString(given) ?? ''
  }
  const names = change[`value${side}AsStrings`]
  // One finished text goes before a list of them. An empty text is kept as it is, for `??` passes
  // over missing ones only.
  const texts = change[`value${side}AsString`] ?? (names && joinNames(names, userSettings.language))
  // Objects have no readable form, and null is one of them by `typeof`. Zero and false do become
  // text.
  const plain = typeof value === 'object' ? '' : String(value ?? '')
  // For files, persons, categories and references the raw value would be an id, so nothing is
  // shown instead. Markup is removed only where the text is recorded as HTML: `<p>One
  // <b>label</b></p>` becomes “One label”, but `<b>&</b>` typed as plain text stays.
  const text =
    texts ?? (severalKeys.includes(key) ? '' : change[`textType${side}`] === 'html' ? withoutMarkup(plain) : plain)
  // Comes after the markup is gone, so that tags neither use up the 250 characters nor are cut in
  // half.
  return shortenStrings ? shorten(text, maxValueLength) : text
}

function tellChecklists({ valueFrom, valueTo }: Value): SentenceEnd {
  type Named = { uuid: string; name: string }
  // A side that is missing counts as an empty list, so the first checklist of an entry is seen as
  // added.
  const [before, after] = [valueFrom, valueTo].map(value => (value ?? []) as Named[]) as [Named[], Named[]]
  // Compares by `uuid`, so a checklist that was only renamed is on both sides and counts as
  // neither added nor removed.
  const lacking = (some: Named[], others: Named[]) =>
    some.filter(({ uuid }) => !others.some(each => each.uuid === uuid))
  const added = lacking(after, before)
  const removed = lacking(before, after)
  if (added.length === 1 && !removed.length) return ['UPDATE_ENTRY.CREATE_CHECKLIST', { added: added[0]?.name }]
  if (removed.length === 1 && !added.length) return ['UPDATE_ENTRY.DELETE_CHECKLIST', { removed: removed[0]?.name }]
  // Several added or removed, one exchanged for another, or a mere change of name: there is no
  // single checklist to name.
  return ['UPDATE_ENTRY.UPDATE_CHECKLISTS']
}

function bulkTailOf({ bulkAction }: Value, added: string[], removed: string[]): string | undefined {
  // Null counts as not recorded, just like undefined.
  const isPlain = bulkAction === undefined || bulkAction === null
  // A recorded action wins over what the comparison shows. Without one, the sentence speaks of
  // adding only if nothing went, and of removing only if nothing came.
  if (bulkAction === BULK_ACTIONS.ADD || (isPlain && added.length && !removed.length)) return 'UPDATE_ENTRY.BULK.ADD'
  if (bulkAction === BULK_ACTIONS.REMOVE || (isPlain && !added.length && removed.length))
    return 'UPDATE_ENTRY.BULK.REMOVE'
  if (bulkAction === BULK_ACTIONS.SET) return 'UPDATE_ENTRY.BULK.SET'
  // Undefined leaves the choice to `tellUpdate`. That happens for Ann exchanged for Bob without a
  // `bulkAction`, which then reads “set to Bob”.
  return bulkAction === BULK_ACTIONS.REPLACE ? 'UPDATE_ENTRY.BULK.REPLACE' : undefined
}

/**
 * Completes the names of fields, such as `valueFrom` or `valueToAsStrings`, so that one function
 * can read either side.
 */
type Side = 'From' | 'To'
/** By their ids: two entries may bear one title, or both none that the reader knows. */
function textsOnlyOn(side: Side, other: Side, change: Value): string[] {
  const texts = change[`value${side}AsStrings`] ?? []
  const ids = change[`value${side}`]
  const otherIds = change[`value${other}`]
  // Ids and texts belong together by their place, which holds only if there are as many of one as
  // of the other; otherwise the texts are compared. With ids going from `a` to `a, b` and both
  // entries called “Untitled”, `b` is the one not found before, so one “Untitled” is left.
  // Comparing texts would find nothing new.
  return Array.isArray(ids) && Array.isArray(otherIds) && ids.length === texts.length
    ? texts.filter((_, place) => !otherIds.includes(ids[place]))
    : difference(texts, change[`value${other}AsStrings`] ?? [])
}

/** Entries are often linked before they have a title. */
function nameUntitled(change: Value, { defaultValues }: SentenceOptions): Value {
  // A list that is missing stays missing, so that `writeValue` still sees that there are no texts.
  const name = (texts?: string[]) => texts?.map(text => text || String(defaultValues?.entry ?? ''))
  // A copy, so the activity of the caller keeps its empty titles.
  return {
    ...change,
    valueFromAsStrings: name(change.valueFromAsStrings),
    valueToAsStrings: name(change.valueToAsStrings),
  }
}

function whoWent(key: string, { valueFrom, valueTo }: Value, activity: Row): string {
  // Only persons can be whoever acted. From 7 and 8 to 8 leaves 7, which is `self` if user 7
  // acted. If several went, nobody is singled out and it stays `other`.
  const gone = key === 'persons' && Array.isArray(valueFrom) ? difference(valueFrom, (valueTo as unknown[]) ?? []) : []
  return removedTypeOf(gone.length === 1 ? gone[0] : undefined, activity)
}

/**
 * Goes from the special to the general, and the first case that fits is told, so the order of the
 * checks matters.
 */
function tellUpdate(_: ChangedThings, activity: Row, options: SentenceOptions): SentenceEnd {
  // Stands before everything else, so checklists and done stages are not told by their own
  // sentences either.
  if (options.withoutValues) return ['UPDATE_ENTRY.ELEMENT_ONLY']
  const changes = Object.entries((activity.changedData ?? {}) as Record<string, Value>)
  // Only the first key is told; further ones lead to a warning below.
  const [key, recorded] = changes[0] ?? []
  // Has to happen before values are written and sides compared, for both use these names.
  const change = key === 'references' && recorded ? nameUntitled(recorded, options) : recorded
  if (!key || !change) return [options.detailed ? 'UPDATE_ENTRY.DEFAULT' : 'UPDATE_ENTRY.ELEMENT_ONLY']
  if (key === 'checklists') return tellChecklists(change)
  // Comes before any `bulkAction`, so a stage set to a done one reads “completed Totem”. Going
  // from one done stage to another counts as completing, too, as the new stage is asked first.
  if (key === 'categories' && change.valueToIsDone) return ['UPDATE_ENTRY.MARKED_AS_DONE']
  if (key === 'categories' && change.valueFromIsDone) return ['UPDATE_ENTRY.MARKED_AS_NOT_DONE']
  const place = placeOf(activity)
  // Lists, workspaces and elements have no values of their own to tell of. Whatever changed on
  // them is told as a new name, except for the category of an element.
  if (place !== 'ENTRY') {
    const tail = place === 'ELEMENT' && key === 'elementcategory' ? 'CHANGE_ELEMENTCATEGORY' : `RENAME_${place}`
    return [tail, { from: change.valueFrom, to: change.valueTo }]
  }
  if (changes.length > 1)
    console.warn(
      'Update activities that affect only one entry should not have more than one changedData key. Activity id: ',
      activity.id,
    )
  const to = writeValue(key, change, 'To', activity, options)
  // The old value is read only for a detailed sentence.
  const from = options.detailed ? writeValue(key, change, 'From', activity, options) : undefined
  // An empty old value is left out like a missing one, matching the choice of `DEFAULT_FROM`
  // below: the sentence with “from” is taken only when there is something to put there.
  const values = { to, ...(from && { from }) }
  // Told by what it was before: true means that it has been unchecked, and anything else, even no
  // value, that it has been checked.
  if (key === 'checked') return [`UPDATE_ENTRY.${change.valueFrom === true ? 'UNCHECK' : 'CHECK'}`, values]
  const fallback = from ? 'UPDATE_ENTRY.DEFAULT_FROM' : 'UPDATE_ENTRY.DEFAULT'
  // The detailed sentence does not speak of clearing. A text going from “a” to nothing is CLEAR in
  // short and DEFAULT_FROM in detail, where the old value remains visible.
  const plainTail = !options.detailed && to === '' ? 'UPDATE_ENTRY.CLEAR' : fallback
  // A single value is done here. From here on, what matters is who or what came and went.
  if (!severalKeys.includes(key)) return [plainTail, values]
  const added = textsOnlyOn('To', 'From', change)
  const removed = textsOnlyOn('From', 'To', change)
  // Shortens after joining, so the limit holds for all names together and not for each.
  const join = (texts: string[]) => {
    const joined = joinNames(texts, options.userSettings.language)
    return options.shortenStrings === false ? joined : shorten(joined, maxValueLength)
  }
  const names = { added: join(added), removed: join(removed) }
  // `to` stays among the values beside `added` and `removed`, because the plain tail needs it when
  // neither adding nor removing fits.
  return [
    bulkTailOf(change, added, removed) ?? plainTail,
    { ...values, ...names, removedType: whoWent(key, change, activity) },
  ]
}

/** What an organization's administrators read, with the values of the change that it names. */
const organizationTails: { readonly [Type in ActivityType]?: readonly [tail: string, ...values: string[]] } = {
  [TYPE.ADDED_USER_TO_ORGANIZATION]: ['ADDED_USER_TO_ORGANIZATION', 'user'],
  [TYPE.CREATED_ORGANIZATION_USER]: ['CREATED_ORGANIZATION_USER', 'user'],
  [TYPE.CREATED_ORGANIZATION_GROUP]: ['CREATED_ORGANIZATION_GROUP', 'group'],
  [TYPE.ADDED_USER_TO_GROUP]: ['ADDED_USER_TO_GROUP', 'user', 'group'],
  [TYPE.ADDED_SUBGROUP_TO_GROUP]: ['ADDED_SUBGROUP_TO_GROUP', 'subgroup', 'group'],
  [TYPE.REMOVED_USER_FROM_ORGANIZATION]: ['REMOVED_USER_FROM_ORGANIZATION', 'user'],
  [TYPE.DEPRECATED_ORGANIZATION_USER]: ['DEPRECATED_ORGANIZATION_USER', 'user'],
  [TYPE.DEPRECATED_ORGANIZATION_GROUP]: ['DEPRECATED_ORGANIZATION_GROUP', 'group'],
  [TYPE.REMOVED_USER_FROM_GROUP]: ['REMOVED_USER_FROM_GROUP', 'user', 'group'],
  [TYPE.REMOVED_SUBGROUP_FROM_GROUP]: ['REMOVED_SUBGROUP_FROM_GROUP', 'subgroup', 'group'],
  [TYPE.CREATED_AUTOMATION]: ['CREATED_AUTOMATION', 'automation'],
  [TYPE.ACTIVATED_AUTOMATION]: ['ACTIVATED_AUTOMATION', 'automation'],
  [TYPE.DEACTIVATED_AUTOMATION]: ['DEACTIVATED_AUTOMATION', 'automation'],
  [TYPE.UPDATED_AUTOMATION]: ['UPDATED_AUTOMATION', 'automation'],
  [TYPE.DEPRECATED_AUTOMATION]: ['DEPRECATED_AUTOMATION', 'automation'],
}

/**
 * Names whoever acted `from`, since `user` is the person that something was done to.
 */
function tellInOrganization(activity: Row, head: string, options: SentenceOptions): SentenceParameters {
  const changed = (activity.changedData ?? {}) as Record<string, unknown> & ChangedThings
  const from = initiatorOf(activity, options)
  if (activity.type === TYPE.AUTOMATION_RUN) {
    const outcome = changed.failedAction ? 'FAILED' : 'SUCCESS'
    // The key stands without the head and without values, so it does not say who started the run.
    return { translateId: `AUTOMATION_ACTIVITY_${outcome}_TITLE`, translateValues: {} }
  }
  const row = organizationTails[activity.type as ActivityType]
  // This is an English sentence instead of a key. A lookup that falls back to the key shows it as
  // it stands.
  if (!row) return { translateId: `Unknown activity by ${from}`, translateValues: {} }
  const [tail, ...names] = row
  // After an update the new name is told, if it was changed; otherwise the recorded one serves.
  const renamed = activity.type === TYPE.UPDATED_AUTOMATION ? changed.updatedAutomation?.name : undefined
  const values: Record<string, unknown> = {
    user: changed.userDisplayname,
    group: changed.groupName,
    subgroup: changed.subgroupName,
    automation: renamed || changed.automation?.name || (options.unknownNames ?? englishUnknown).automation,
  }
  // Keeps only what the row asks for, so a sentence about a group carries no unknown automation. A
  // missing name becomes an empty text.
  const told = Object.fromEntries(names.map(name => [name, String(values[name] ?? '')]))
  return { translateId: head + tail, translateValues: { from, ...told } }
}

/** Of these a change says from where to where. */
const movingTypes: readonly (ActivityType | undefined)[] = [
  TYPE.CREATED_AT,
  TYPE.DEPRECATED_AT,
  TYPE.DELETED_ENTRIES,
  TYPE.COPIED_AT,
]
/** Of a list that the reader does not see, or that is gone, the sentence says only that it is another one. */
const tellsName = (name: string | undefined) => (name && name !== textEllipsis ? 'named' : 'hidden')
/**
 * Whether a list is hidden is judged by its full name, before shortening. Both ends are given even
 * if the change has only one; the other is then `hidden`, with an empty name.
 */
const nameLists = ({ listFrom, listTo }: ChangedThings, short: (value: unknown) => string): SentenceValues => ({
  listFrom: short(listFrom?.name),
  sourceType: tellsName(listFrom?.name),
  listTo: short(listTo?.name),
  targetType: tellsName(listTo?.name),
})

/**
 * Serves feeds and subscriptions alike. It leaves `finish` to its callers, as a notification still
 * adds `message` and `sender` before defaults and wrapping apply.
 */
function tellActivity(activity: Row, head: string, options: SentenceOptions): SentenceParameters {
  if (activity.created_in === CREATED_IN.ORGANIZATION) return tellInOrganization(activity, head, options)
  const short = (value: unknown) =>
    options.shortenStrings === false ? String(value ?? '') : shorten(String(value ?? ''))
  const { listType, workspaceType, workspaceName, listName, elementName, listEntryDisplayString } = activity
  const places = { workspace: workspaceName, list: listName, element: elementName, entry: listEntryDisplayString }
  // Names that are missing or empty are left out, so that `finish` puts no marks around nothing.
  // An entry without a title gets its default there and then its marks: `<Untitled>`.
  const common: SentenceValues = {
    user: short(initiatorOf(activity, options)),
    ...(workspaceType && { workspaceType }),
    ...(listType && { listType, entryType: getEntryTranslateType(listType) }),
    ...Object.fromEntries(Object.entries(places).flatMap(([name, text]) => (text ? [[name, short(text)]] : []))),
  }
  const changed = (activity.changedData ?? {}) as ChangedThings
  // The types say that a move is possible, `changedData` that there is something to tell of it.
  const isMove = activity.changedData && movingTypes.includes(activity.type)
  const lists = isMove ? nameLists(changed, short) : {}
  // `areRestored` wins over the type, so four entries updated in bulk read “restored 4 entries”.
  const bulkTail = changed.areRestored ? 'RESTORE_ENTRIES_BULK' : bulkTails[activity.type as ActivityType]
  // Of the types in `bulkTails` only COPIED_AT can be a move as well. With a `listFrom` it tells
  // that entries moved here, without one that they were copied.
  if (bulkTail)
    return {
      translateId: head + (isMove && changed.listFrom ? 'MOVED_ENTRIES_HERE' : bulkTail),
      translateValues: { ...common, ...lists, count: activity.bulk_rowcount ?? 0 },
    }
  // A meeting has the same sentence in every feed, so the key does without the given head.
  if (activity.type === TYPE.MEETING)
    return { translateId: `ACTIVITIES.MEETING_${changed.ended ? 'ENDED' : 'STARTED'}`, translateValues: common }
  const tell = tellByType[activity.type as ActivityType]
  if (!tell) return { translateId: `${subscriptionHead}INVALID_NOTIFICATION`, translateValues: common }
  const [tail, values = {}] = tell(changed, activity, options)
  // Numbers stay numbers, so that a text can choose its plural by `count`. Anything missing
  // becomes an empty text.
  const own = Object.entries(values).map(([name, value]) => [
    name,
    typeof value === 'number' ? value : String(value ?? ''),
  ])
  return { translateId: head + tail, translateValues: { ...common, ...lists, ...Object.fromEntries(own) } }
}

function finish(
  { translateId, translateValues }: SentenceParameters,
  { defaultValues = {}, wrapValues = {} }: SentenceOptions,
): SentenceParameters {
  // Works on a copy, as the values are changed in place below.
  const values = { ...translateValues }
  // Fills what is empty as well as what is missing. Zero counts as empty here, so a default for
  // `count` would replace a 0.
  for (const [name, value] of Object.entries(defaultValues)) if (value !== undefined) values[name] ||= value
  // Follows the defaults, so that these are wrapped, too. A value that the sentence does not have
  // is not created, and a number becomes text.
  for (const [name, [before, after]] of Object.entries(wrapValues))
    if (values[name] !== undefined) values[name] = `${before}${values[name]}${after}`
  return { translateId, translateValues: values }
}

export const getTranslationParamsForActivity = ({
  activity,
  translateIdHead,
  ...options
}: SentenceOptions & { activity: Partial<Activity>; translateIdHead: ActivityTextHead }): SentenceParameters =>
  finish(tellActivity(activity, translateIdHead, options), options)

/** The activity that a notification tells of, as far as it says. */
export const activityOfNotification = (notification: Partial<Notification>): Partial<Activity> => {
  // `status` is not part of the type of a notification and is read with a cast. It gives the type
  // of activity where there is no `activityId`; with one, `activityType` counts.
  const { activityId, activityType, status, activityChangedData, activityOriginData } = notification as Partial<
    Notification & { status: unknown }
  >
  // Names that both have, such as `listName` or `elementName`, are taken over by the spread, and
  // the fields after it replace them, so it has to stay first. The sender becomes whoever acted.
  // Null turns into undefined for `created_in`, so that `placeOf` can fall back to the entry.
  // Without any type the number is NaN, which matches no sentence.
  return {
    ...(notification as Partial<Activity>),
    id: activityId ?? undefined,
    uuid: notification.activityUUID ?? undefined,
    type: Number(activityId ? activityType : (status ?? activityType)) as ActivityType,
    message: notification.activityMessage,
    changedData: activityChangedData,
    created_in: notification.activityCreated_in ?? undefined,
    bulk_rowcount: notification.activityBulk_rowcount ?? undefined,
    originProvider: notification.provider,
    originData: activityOriginData as Activity['originData'],
    userId: notification.senderId ?? null,
    userDisplayname: notification.senderDisplayname,
    userFullname: notification.senderFullname,
    userUsername: notification.senderUsername,
    userInitials: notification.senderInitials,
    userImagelink: notification.senderImageLink,
    userIsImagePreferred: notification.senderIsImagePreferred,
  }
}

function tellReminder(notification: Partial<Notification>, options: NotificationOptions): SentenceEnd {
  const { reminderTitle: title, reminderDate, reminderChecked_at: checked, listEntryDisplayString } = notification
  // A missing date is parsed as an empty text and gives NaN, as does one that cannot be read. Both
  // lead to the sentence without a date.
  const moment = Date.parse(reminderDate ?? '')
  // The reminder's own title goes first, then that of its entry.
  const name = title || listEntryDisplayString || options.defaultValues?.entry
  if (Number.isNaN(moment)) return ['REMINDER_UNDATED', { title: name }]
  if (options.useRelativeDates === false) {
    const { timezone, userSettings } = options
    // Hour and minute are those in the given timezone, so it is midnight there that marks a day
    // without a time. Without an `elementId`, a reminder at midnight keeps its time.
    const date = getUniversalDateTime({ timezone })(moment)
    // A date of a task that has no time is the beginning of its day.
    const isDay = notification.elementId != null && date?.hour === 0 && date.minute === 0
    const format = getDateFormat(isDay ? 'date' : 'full', userSettings)
    return ['REMINDER_DUE_ON', { title: name, date: date && formatDateTime(date, format) }]
  }
  // Together with the ending for checked reminders this makes four keys.
  const tail = Date.now() > moment ? 'REMINDER_OVERDUE' : 'REMINDER'
  // The distance is negative once the moment has passed, which is how a date in 2001 comes to read
  // as years ago.
  return [
    checked ? `${tail}_CHECKED` : tail,
    { title: name, offset: writeDistance(moment - Date.now(), options.userSettings.language) },
  ]
}

/**
 * A subscription is told like an activity, a reminder by its date, and all others by a fixed key
 * for their kind. Each way ends in `finish`.
 */
export function getTranslationParamsForNotification({
  notification,
  ...options
}: NotificationOptions & { notification: Partial<Notification> }): SentenceParameters {
  const activity = activityOfNotification(notification)
  // Without a length, `shorten` goes by its own limit; messages bring theirs.
  const short = (value: unknown, length?: number) =>
    options.shortenStrings === false ? String(value ?? '') : shorten(String(value ?? ''), length)
  const message = short(notification.activityMessage, maxCommentLength)
  // Leaves out `originData`, so a guest appears here by the provider and not by the name of their
  // access.
  const sender = short(initiatorOf({ ...activity, originData: null }, options))
  if (notification.notificationType === notificationTypes.SUBSCRIPTION) {
    const { translateId, translateValues } = tellActivity(activity, subscriptionHead, options)
    // Uses the name that `tellActivity` found, which may be that of a guest. Activities of an
    // organization have no `user`, and there the sender from above steps in.
    const values = { ...translateValues, message, sender: translateValues.user ?? sender }
    return finish({ translateId, translateValues: values }, options)
  }
  // Unlike in `tellActivity`, missing names are kept as empty texts. `finish` fills those that
  // have a default.
  const names = {
    sender,
    list: short(notification.listName),
    workspace: short(notification.workspaceName),
    // The chat of a list goes by the name of the list: the folder around it has one of its own.
    group: short(
      notification.activityCreated_in === CREATED_IN.LIST ? notification.listName : notification.workspaceName,
    ),
    element: short(notification.elementName),
    entry: short(notification.listEntryDisplayString),
    message,
    parentMessage: short(notification.activityParentMessage),
  }
  // The type demands a row for each kind except the two handled elsewhere, so a new kind does not
  // compile without one. A mention names the entry if there is one, otherwise the chat, such as
  // “Handbook”, and neither for a private chat or one without a name.
  const simple: Record<Exclude<Notification['notificationType'], 'subscription' | 'reminder'>, SentenceEnd> = {
    listShare: ['LIST_SHARE'],
    workspaceShare: ['WORKSPACE_SHARE'],
    personAdded: ['PERSON_ADDED'],
    mention: notification.listEntryId
      ? ['MENTION_ENTRY']
      : names.group && notification.workspaceType !== workspaceResourceTypes.PRIVATE_CHAT
        ? ['MENTION_CHAT', { entry: names.group }]
        : ['MENTION'],
    privateChat: ['PRIVATE_CHAT'],
    groupChat: ['GROUP_CHAT'],
    reaction: [notification.activityParentMessage ? 'REACTION' : 'ENRICHMENT_REACTION'],
    meetingStarted: ['MEETING_STARTED'],
  }
  // A kind that the table lacks at run time, such as `new`, is told as “Something has changed”
  // instead of failing.
  const [tail, values = {}] =
    notification.notificationType === notificationTypes.REMINDER
      ? tellReminder(notification, options)
      : (simple[notification.notificationType as keyof typeof simple] ?? ['SUBSCRIPTION.INVALID_NOTIFICATION'])
  // The sentence's own values win: for a mention in a chat, `entry` becomes the name of the chat.
  const translateValues = { ...names, ...(values as SentenceValues) }
  return finish({ translateId: `NOTIFICATIONS.TEXTS.${tail}`, translateValues }, options)
}
