/*
 * Turns activities and notifications into finished English sentences and compares them as a reader
 * would see them, so a case fails for a wrong key as well as for a wrong text. `tell` builds an
 * activity around one fixed person and entry, and `say` formats the key and values that come back
 * with the texts of `activities.json`. Another test walks through types, places and kinds of
 * change and looks for keys that lack a text in English or German. The Temporal polyfill is
 * imported first, so that modules loaded after it find Temporal in place.
 */
import 'temporal-polyfill/global'
import { IntlMessageFormat } from 'intl-messageformat'
import { describe, expect, test, vi } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import german from '#localization/de/activities.json'
import english from '#localization/en/activities.json'
import { activityTypes } from '../constants/data-model/activities'
import {
  type ActivityTextHead,
  getTranslationParamsForActivity,
  getTranslationParamsForNotification,
  type SentenceOptions,
  type SentenceParameters,
} from './activity-texts'

const { TYPE, CREATED_IN, BULK_ACTIONS } = activityTypes
/**
 * The expected sentences depend on these: 2480 is written as 2,480.00 and the day 2031-03-16 as
 * 16.03.2031.
 */
const userSettings = { decimalFormat: 1, dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm', language: 'en' } as const
/**
 * A key without a text is formatted as if it were the text, so a failing case shows the key
 * itself. `ignoreTag` keeps angle brackets in a text literal; otherwise they would be parsed as
 * tags that need a handler.
 */
const say = ({ translateId, translateValues }: SentenceParameters, texts: Record<string, string> = english) =>
  new IntlMessageFormat(texts[translateId] ?? translateId, 'en', undefined, { ignoreTag: true }).format(translateValues)

/**
 * The id matters as much as the names: a case in which user 7 is removed is one in which Tom
 * removes himself.
 */
const tom = {
  userId: 7,
  userDisplayname: 'Tom',
  listEntryDisplayString: 'Totem',
  listName: 'Signs',
  elementName: 'Price',
}
/**
 * The activity is spread last, so a case can replace a name or `created_in`. The options come
 * after the head, so they can replace the head as well, which the test of all keys relies on.
 */
const tell = (activity: Partial<Activity>, options: Partial<SentenceOptions> = {}, head = 'LIST' as 'LIST' | 'ENTRY') =>
  getTranslationParamsForActivity({
    activity: { ...tom, created_in: CREATED_IN.LIST_ENTRY, ...activity },
    translateIdHead: `ACTIVITIES.${head}_ACTIVITIES.`,
    userSettings: userSettings as unknown as SentenceOptions['userSettings'],
    ...options,
  })
/**
 * `more` can override anything but is mostly used for `elementName` or `created_in`, which decide
 * the form of a number and the kind of sentence.
 */
const update = (changedData: object, more: Partial<Activity> = {}) => ({ type: TYPE.UPDATED_AT, changedData, ...more })
/**
 * The names serve as ids, too, so both sides can be compared by id. `more` lands inside the
 * change, next to the values, where `bulkAction` is expected.
 */
const persons = (from: string[], to: string[], more = {}) =>
  update({ persons: { valueFrom: from, valueTo: to, valueFromAsStrings: from, valueToAsStrings: to, ...more } })

describe('an activity as a sentence', () => {
  // A row holds a title, an activity, its sentence and perhaps options. Two pairs show what
  // decides. From Ann to Bob without a `bulkAction`, one name came and one went, so the plain “set
  // to Bob” is told; with REPLACE both names are. And where the ids go from 7 and 8 to 8 alone,
  // the one who went is 7, the same as `userId`, hence “removed themselves”.
  test.each<[string, Partial<Activity>, string, Partial<SentenceOptions>?]>([
    [
      'a number in its form',
      update({ number: { valueFrom: 2200, valueTo: 2480 } }),
      'Tom set “Price” of Totem to 2,480.00',
    ],
    [
      'a year without marks',
      update({ number: { valueFrom: null, valueTo: 2031 } }, { elementName: 'Year' }),
      'Tom set “Year” of Totem to 2031',
    ],
    [
      'a number with what it was',
      update({ number: { valueFrom: 2200, valueTo: 2480 } }),
      'Tom changed “Price” of Totem from 2,200.00 to 2,480.00',
      { detailed: true },
    ],
    [
      'markup stays text',
      update({ text: { valueFrom: '', valueTo: '<b>&</b>' } }),
      'Tom set “Price” of Totem to <b>&</b>',
    ],
    [
      'formatted text without its tags',
      update({ text: { valueFrom: '', valueTo: '<p>One <b>label</b></p>', textTypeTo: 'html' } }),
      'Tom set “Price” of Totem to One label',
    ],
    ['an emptied text', update({ text: { valueFrom: 'a', valueTo: '' } }), 'Tom cleared “Price” of Totem'],
    [
      'only what was changed',
      update({ text: { valueTo: 'b' } }),
      'Tom changed “Price” of Totem',
      { withoutValues: true },
    ],
    ['nothing that is named', update({}), 'Tom changed “Price” of Totem'],
    ['a day', update({ date: { valueTo: { date: '2031-03-16' } } }), 'Tom set “Price” of Totem to 16.03.2031'],
    ['somebody came', persons(['Ann'], ['Ann', 'Bob']), 'Tom added Bob to “Price” of Totem'],
    ['somebody went', persons(['Ann', 'Bob'], ['Ann']), 'Tom removed Bob from “Price” of Totem'],
    [
      'somebody took themselves off',
      update({
        persons: { valueFrom: [7, 8], valueTo: [8], valueFromAsStrings: ['Tom', 'Ann'], valueToAsStrings: ['Ann'] },
      }),
      'Tom removed themselves from “Price” of Totem',
    ],
    [
      'somebody left',
      {
        type: TYPE.REMOVED_USER_FROM_LIST,
        created_in: CREATED_IN.LIST,
        changedData: { user: { id: 7, fullname: 'Tom' } },
      },
      'Tom left this list',
    ],
    [
      'an entry without a title beside another one',
      update({
        references: { valueFrom: ['a'], valueTo: ['a', 'b'], valueFromAsStrings: [''], valueToAsStrings: ['', ''] },
      }),
      'Tom added Untitled to “Price” of Totem',
      { defaultValues: { entry: 'Untitled' } },
    ],
    ['one for the other', persons(['Ann'], ['Bob']), 'Tom set “Price” of Totem to Bob'],
    [
      'one for the other, among many entries',
      persons(['Ann'], ['Bob'], { bulkAction: BULK_ACTIONS.REPLACE }),
      'Tom replaced Ann with Bob in “Price” of Totem',
    ],
    [
      'a done stage comes first',
      update({ categories: { valueToIsDone: true, bulkAction: BULK_ACTIONS.SET } }),
      'Tom completed Totem',
    ],
    [
      'a new name of a list',
      update({ name: { valueFrom: 'A', valueTo: 'B' } }, { created_in: CREATED_IN.LIST }),
      'Tom renamed the list “A” to “B”',
    ],
    [
      'a guest with a name',
      { type: TYPE.CREATED_AT, userId: null, originProvider: 'passwordAccess', originData: { accessName: 'Press' } },
      'Press created Totem',
    ],
    ['nobody that is known', { type: TYPE.CREATED_AT, userId: null, originProvider: 'xyz' }, 'XYZ created Totem'],
    [
      'an entry without a title',
      { type: TYPE.CREATED_AT, listEntryDisplayString: '' },
      'Tom created <Untitled>',
      { defaultValues: { entry: 'Untitled' }, wrapValues: { entry: ['<', '>'], list: ['-', '-'] } },
    ],
    [
      'everybody as a group',
      { type: TYPE.ADDED_GROUP_TO_LIST, created_in: CREATED_IN.LIST, changedData: { group: { isAllUsers: true } } },
      'Tom shared this list with the group All Users',
    ],
    ['many at once', { type: TYPE.IMPORTED_AT, created_in: CREATED_IN.LIST, bulk_rowcount: 0 }, 'Tom added 0 entries'],
    [
      'many restored',
      { type: TYPE.BULK_COUNT, created_in: CREATED_IN.LIST, bulk_rowcount: 4, changedData: { areRestored: true } },
      'Tom restored 4 entries',
    ],
    [
      'many archived',
      { type: TYPE.DELETED_ENTRIES, created_in: CREATED_IN.LIST, bulk_rowcount: 2, changedData: { areArchived: true } },
      'Tom archived 2 entries',
    ],
    ['a meeting', { type: TYPE.MEETING, changedData: { ended: true } }, 'The meeting has ended'],
    ['what no feed tells', { type: TYPE.REACTION }, 'Something has changed'],
  ])('%s', (_, activity, sentence, options) => {
    expect(say(tell(activity, options))).toBe(sentence)
  })

  test('has its words wherever it can be told, in both languages', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { WORKSPACE, LIST, LIST_ELEMENT, LIST_ENTRY, ORGANIZATION } = CREATED_IN
    // By the head of the key, the places whose activities are tried under it: an entry's feed
    // tells of entries alone, a workspace's also of lists, their elements and itself.
    const levels: Record<string, readonly number[]> = {
      ENTRY: [LIST_ENTRY],
      LIST: [LIST_ENTRY, LIST_ELEMENT, LIST],
      WORKSPACE: [LIST_ENTRY, LIST_ELEMENT, LIST, WORKSPACE],
      USER: [LIST_ENTRY, LIST_ELEMENT, LIST, WORKSPACE],
      ORGANIZATION: [ORGANIZATION],
    }
    // Judges by the name of a type whether it can happen at a place, so that no text is demanded
    // for a pair that makes no sense. ADDED_USER_TO_LIST counts for lists only. ADDED_CHECKLIST
    // ends in LIST as well, so checklists are kept out of that rule and left to the last line,
    // which ties them to entries.
    const ofPlace = (type: number, level: number) => {
      const [name = ''] = Object.entries(TYPE).find(([, each]) => each === type) ?? []
      if (/WORKSPACE$/.test(name)) return level === WORKSPACE
      if (/LIST$|_LIST$|ENTRIES$|BULK|IMPORTED|COPIED/.test(name) && !/CHECKLIST/.test(name)) return level === LIST
      return !/CHECKLIST|DEPENDENCIES/.test(name) || level === LIST_ENTRY
    }
    // Each takes another way through `tellUpdate`. No change leads to ELEMENT_ONLY or DEFAULT, the
    // text to DEFAULT or, when detailed, DEFAULT_FROM, and `checked` to CHECK. `elementcategory`
    // gives CHANGE_ELEMENTCATEGORY for an element and, being empty, CLEAR for an entry.
    const changes = [undefined, { text: { valueFrom: 'a', valueTo: 'b' } }, { checked: {} }, { elementcategory: {} }]
    // Every type is tried for organizations, since types without a sentence there end in “Unknown
    // activity” and are sorted out below.
    const keys = Object.entries(levels).flatMap(([head, created]) =>
      created.flatMap(created_in =>
        Object.values(TYPE)
          .filter(type => created_in === ORGANIZATION || ofPlace(type, created_in))
          .flatMap(type =>
            [false, true].flatMap(detailed =>
              changes.map(changedData => {
                const translateIdHead = `ACTIVITIES.${head}_ACTIVITIES.` as ActivityTextHead
                const activity = { type, created_in, changedData } as Partial<Activity>
                return tell(activity, { translateIdHead, detailed } as object).translateId
              }),
            ),
          ),
      ),
    )
    // The titles of automation runs are not looked for in these texts, and “Unknown activity by
    // Tom” is a sentence in place of a key.
    const isElsewhere = (key: string) => /^AUTOMATION_ACTIVITY|^Unknown activity/.test(key)
    // Many combinations end in the same key, so the set reports a missing one once.
    const lacking = (texts: object) => [...new Set(keys)].filter(key => !(key in texts) && !isElsewhere(key))
    // Compared with an empty list instead of a count, so that a failure names the keys.
    expect(lacking(english)).toEqual([])
    expect(lacking(german)).toEqual([])
    // Compares the order of the keys, too: a text added to one language belongs at the same place
    // in the other.
    expect(Object.keys(german)).toEqual(Object.keys(english))
  })
})

// The mention in “Handbook” names the chat, while the one in a `privateChat` leaves its name out.
// The word in the chat of a list is told with the list's name, Signs, and not with the
// workspace's, Museum.
test.each<[string, Partial<Notification>, string]>([
  [
    'a mention',
    { notificationType: 'mention', listEntryId: 1, activityMessage: 'Hi @you' },
    'Ann mentioned you on Totem in Signs',
  ],
  [
    'a mention in the chat of a document',
    { notificationType: 'mention', activityCreated_in: CREATED_IN.WORKSPACE, workspaceName: 'Handbook' },
    'Ann mentioned you in Handbook',
  ],
  [
    'a mention between two',
    {
      notificationType: 'mention',
      activityCreated_in: CREATED_IN.WORKSPACE,
      workspaceName: 'Ann',
      workspaceType: 'privateChat',
    },
    'Ann mentioned you',
  ],
  ['a share', { notificationType: 'listShare' }, 'Ann shared Signs with you'],
  [
    'a word in the chat of a list',
    { notificationType: 'groupChat', activityCreated_in: CREATED_IN.LIST, workspaceName: 'Museum' },
    'Ann wrote in Signs',
  ],
  [
    'a reaction',
    { notificationType: 'reaction', activityMessage: '👍', activityParentMessage: 'Done' },
    'Ann reacted with 👍 to “Done”',
  ],
  [
    'a reaction to a photo',
    { notificationType: 'reaction', activityMessage: '👍' },
    'Ann reacted with 👍 to what you sent',
  ],
  [
    'what one follows',
    {
      notificationType: 'subscription',
      activityId: 3,
      activityType: 2,
      activityChangedData: { text: { valueTo: 'x' } },
    },
    'Ann set “Price” of Totem to x in Signs',
  ],
  [
    'a reminder that is over',
    { notificationType: 'reminder', reminderTitle: 'Call', reminderDate: '2001-01-01T10:00:00Z' },
    'Ann',
  ],
  ['a kind that is not known here', { notificationType: 'new' as never }, 'Something has changed'],
])('a notification of %s as a sentence', (_, given, sentence) => {
  const notification = {
    senderId: 4,
    senderDisplayname: 'Ann',
    listEntryDisplayString: 'Totem',
    listName: 'Signs',
    elementName: 'Price',
    activityCreated_in: CREATED_IN.LIST_ENTRY,
    ...given,
  }
  const settings = userSettings as unknown as SentenceOptions['userSettings']
  const told = say(getTranslationParamsForNotification({ notification, userSettings: settings }))
  // The distance grows with the clock, so the number of years is left open. The sentence in the
  // row of the reminder is not compared.
  if (given.notificationType === 'reminder') expect(told).toMatch(/^Reminder of “Call” in Signs \(\d+ years ago\)$/)
  else expect(told).toBe(sentence)
})
