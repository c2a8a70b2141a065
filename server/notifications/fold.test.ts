/*
 * Runs fold against a table of cases: what Jonas has been told so far, one event, and the kinds of
 * steps expected, in order. Small builders fill in a matching notice and activity, so that a row
 * spells out only what decides its case. They share one entry, one field and one fixed clock; a
 * row that departs from these breaks the match on purpose. A last test looks into the values of a
 * step, which the table leaves out.
 */
import { describe, expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { fold, type Happened, maxPerChange, type NoticeEvent } from './fold'
import type { NewNotification } from './records'

const { ALL_DEPENDENCIES_ARE_DONE, BULK_COUNT, COMMENT, DEPRECATED_AT, RESTORED_AT, UPDATED_AT } = activityTypes.TYPE
const jonas = { id: 2 }
const [mara, tomasz] = [1, 3]
/**
 * The name counts as well: changeNewTask stays silent while notice and activity both say 'Milk',
 * and extends the notice once the activity says 'Tea'. Without a listId, findRoom would not count
 * what an automation has told already.
 */
const entry = { listId: 5, listEntryId: 50, listEntryDisplayString: 'Milk' }
/**
 * Notice and activity must carry the same elementId, or changeAgain finds nothing to continue.
 */
const field = 7
/**
 * Counts back from a fixed 08:10:00, so ago(121) is 08:07:59. The strings share one format in UTC,
 * which fold relies on where it compares times as text.
 */
const ago = (seconds: number) => new Date(Date.parse('2031-03-03T08:10:00.000Z') - seconds * 1000).toISOString()

/**
 * One key at a time, as changeAgain and setBack look only at the first key of changedData.
 */
const changed = (key: string, valueFrom: unknown, valueTo: unknown) => ({ [key]: { valueFrom, valueTo } })

/** What Jonas was told of Mara's doing a moment ago, and has not read. */
const told = (values: Partial<Notification> = {}, secondsAgo = 5): Notification => ({
  id: 100,
  uuid: '100',
  notificationType: 'subscription',
  receiverId: jonas.id,
  senderId: mara,
  ...entry,
  activityId: 900,
  activityType: UPDATED_AT,
  elementId: field,
  isRead: false,
  created_at: ago(secondsAgo),
  updated_at: ago(secondsAgo),
  ...values,
})
const toldOf = (
  key: string,
  valueFrom: unknown,
  valueTo: unknown,
  values?: Partial<Notification>,
  secondsAgo?: number,
) => told({ activityChangedData: changed(key, valueFrom, valueTo), ...values }, secondsAgo)

/** What Mara does now. */
const happened = (activity: Partial<Activity>, more: Partial<Happened> = {}): Happened => {
  // The id differs from the 900 of the notices, so an extended notice shows which activity it took
  // over. A former change with id 900 counts as told by itself.
  const whole = { id: 901, type: UPDATED_AT, userId: mara, elementId: field, ...entry, ...activity } as Activity
  // The sender follows the activity: with a userId of null the notice has no sender either, as for
  // an automation.
  const notice: NewNotification = { notificationType: 'subscription', ...entry, senderId: whole.userId }
  return { type: 'happened', now: ago(0), receiver: jonas, activity: whole, news: [notice], ...more }
}
const changes = (key: string, valueFrom: unknown, valueTo: unknown, more?: Partial<Happened>) =>
  happened({ changedData: changed(key, valueFrom, valueTo) }, more)
/**
 * Left as it is, this is a comment with new text that no longer speaks to Jonas: an unread mention
 * is dropped, a read one stays.
 */
const edited = (values: Partial<NoticeEvent & { type: 'comment edited' }>): NoticeEvent => ({
  type: 'comment edited',
  now: ago(0),
  receiver: jonas,
  hasNewText: true,
  reactionsTakenBack: [],
  heardAs: undefined,
  news: [],
  ...values,
})
const news = (notificationType: Notification['notificationType'], values?: Partial<Notification>) => ({
  notificationType,
  senderId: mara,
  ...entry,
  ...values,
})

/**
 * It stands for no single entry, so changeAgain passes over it and setBack decides. A former
 * change from ago(5) is as old as this notice and counts as one of the many; one from ago(90) came
 * before it, and then only an undo of the same field is silent.
 */
const ofMany = told({ activityType: BULK_COUNT, listEntryId: null, activityId: 800 })
const given = told({ notificationType: 'personAdded' })
/**
 * It shares activity 900 with the notices that go when the entry is gone. It stays nevertheless,
 * because findOutdated takes further notices of a cause only if none of those left names an entry.
 */
const mention = told({ notificationType: 'mention', activityType: COMMENT, elementId: null })
/**
 * The time must equal created_at of the notice exactly, here the five seconds that told assumes;
 * otherwise isOfSlip does not match.
 */
const slip = { listEntryId: entry.listEntryId, elementId: field, at: ago(5), isFollowedSince: true }
/**
 * Already read, to show that taking back a reaction does not depend on that. Sender and emoji must
 * both match, so the 🎉 in the same row stays.
 */
const thanks = told({ notificationType: 'reaction', activityMessage: '👍', isRead: true })

/** The new notices by their types; those that Jonas has by what becomes of them. */
const outcome = (known: Notification[], event: NoticeEvent) =>
  fold(known, event).map(step => (step.type === 'new' ? `new ${step.notice.notificationType}` : step.type))

describe('what becomes of the notices of Jonas', () => {
  // The ages lie on either side of a span. A card that goes on after 11 seconds is news, as
  // categories continue for 10; one that returns to its first column after 60 is still dropped,
  // since a return is measured by timeToRead. Of 36 assignments 20 are told, and ofAll makes 21,
  // which is the room findRoom leaves to people. An automation with 20 recent notices has 20 - 20
  // = 0 left.
  test.each<[string, Notification[], NoticeEvent, string[]]>([
    ['a change is news', [], changes('text', 'Milk', 'Tea'), ['new subscription']],
    ['his own is none', [], changes('text', 'Milk', 'Tea', { receiver: { id: mara } }), []],
    ['a mention tells all', [], happened({}, { news: [news('mention'), news('subscription')] }), ['new mention']],

    ['a title put right', [toldOf('text', 'Milk', 'Tee')], changes('text', 'Tee', 'Tea'), ['extend']],
    ['a title set back', [toldOf('text', 'Milk', 'Tea')], changes('text', 'Tea', 'Milk'), ['drop']],
    [
      'a title put right that he has read',
      [toldOf('text', 'Milk', 'Tee', { isRead: true })],
      changes('text', 'Tee', 'Tea'),
      ['new subscription'],
    ],
    [
      'a title put right after its mail',
      [toldOf('text', 'Milk', 'Tee', {}, 121)],
      changes('text', 'Tee', 'Tea'),
      ['new subscription'],
    ],
    [
      'a title put right that he has put away',
      [toldOf('text', 'Milk', 'Tee', { deprecated_at: ago(1) })],
      changes('text', 'Tee', 'Tea'),
      ['new subscription'],
    ],
    [
      'a title that somebody else puts right',
      [toldOf('text', 'Milk', 'Tee', { senderId: tomasz })],
      changes('text', 'Tee', 'Tea'),
      ['new subscription'],
    ],
    ['a card on its way', [toldOf('categories', [1], [2])], changes('categories', [2], [3]), ['extend']],
    [
      'a card that goes on later',
      [toldOf('categories', [1], [2], {}, 11)],
      changes('categories', [2], [3]),
      ['new subscription'],
    ],
    [
      'a card that passed a column, and comes back to the first',
      [toldOf('categories', [1], [3], {}, 60)],
      changes('categories', [3], [1]),
      ['drop'],
    ],
    ['one more file', [toldOf('files', [], [1])], changes('files', [1], [1, 2]), ['extend']],
    [
      'a file behind one that he has read',
      [toldOf('files', [], [1], { isRead: true })],
      changes('files', [1], [1, 2]),
      ['extend'],
    ],
    [
      'a file long behind one that he has read',
      [toldOf('files', [], [1], { isRead: true }, 31)],
      changes('files', [1], [1, 2]),
      ['new subscription'],
    ],
    [
      'an entry back from the archive',
      [told({ activityType: DEPRECATED_AT, elementId: null })],
      happened({ type: RESTORED_AT, elementId: null }),
      ['drop'],
    ],

    [
      'one of many set back',
      [ofMany],
      changes('categories', [2], [1], {
        formerChange: { userId: mara, changedData: changed('categories', [1], [2]), created_at: ago(5) } as Activity,
      }),
      [],
    ],
    [
      'one that goes back after he has read of it alone',
      [ofMany, toldOf('categories', [1], [2], { isRead: true })],
      changes('categories', [2], [1], {
        formerChange: {
          id: 900,
          userId: mara,
          changedData: changed('categories', [1], [2]),
          created_at: ago(5),
        } as Activity,
      }),
      ['new subscription'],
    ],
    [
      'one set back that was not among them',
      [ofMany],
      changes('persons', [2], [], {
        formerChange: { userId: mara, changedData: changed('persons', [], [2]), created_at: ago(90) } as Activity,
      }),
      ['new subscription'],
    ],
    ['one of very many set back by an undo', [ofMany], changes('categories', [2], [1], { isUndo: true }), []],
    ['one of many that goes on', [ofMany], changes('categories', [2], [3]), ['new subscription']],

    ['the day of a task given to him just now', [given], changes('date', null, '2031-03-05'), []],
    [
      'its new name',
      [given],
      happened({ changedData: changed('text', 'Milk', 'Tea'), listEntryDisplayString: 'Tea' }),
      ['extend'],
    ],
    ['its next stage', [given], changes('categories', [1], [2]), ['new subscription']],

    ['a task given to him by mistake', [given], changes('persons', [2], [], { slips: [slip] }), ['drop']],
    [
      'a task given to him by mistake, as he has read',
      [{ ...given, isRead: true }],
      changes('persons', [2], [], { slips: [slip] }),
      ['new subscription'],
    ],
    [
      'a task of his that is archived as soon as it was added: only what people said to him stays',
      [given, told(), mention, told({ activityType: COMMENT, elementId: null })],
      happened({ type: DEPRECATED_AT }, { goneIds: new Set([entry.listEntryId]) }),
      ['drop', 'drop'],
    ],
    [
      'many tasks at once: the first ones, and how many there are',
      [],
      happened({ isBulk: true }, { news: Array(36).fill(news('personAdded')), ofAll: news('subscription') }),
      [...Array(maxPerChange).fill('new personAdded'), 'new subscription'],
    ],
    [
      'one more thing that an automation does',
      Array(maxPerChange).fill(told({ senderId: null })),
      happened({ userId: null }, { news: [news('personAdded', { provider: originProviders.automation.id })] }),
      [],
    ],
    [
      'a list that is shared with him again',
      [told({ notificationType: 'listShare' })],
      happened({}, { news: [news('listShare')] }),
      ['drop', 'new listShare'],
    ],

    [
      'a comment deleted, read or not',
      [mention, { ...mention, isRead: true }],
      { type: 'comment deleted' },
      ['drop', 'drop'],
    ],
    ['a comment edited', [mention], edited({ heardAs: 'mention' }), ['extend']],
    ['his name taken out of a comment', [mention], edited({}), ['drop']],
    ['his name taken out of what he has read', [{ ...mention, isRead: true }], edited({}), []],
    [
      'a reaction taken back, also when he has read of it',
      [thanks, { ...thanks, activityMessage: '🎉' }],
      edited({ hasNewText: false, reactionsTakenBack: [{ userId: mara, emoji: '👍' }] }),
      ['drop'],
    ],
    [
      'what his task waited for is open again',
      [
        told({ activityType: ALL_DEPENDENCIES_ARE_DONE }),
        told({ activityType: ALL_DEPENDENCIES_ARE_DONE, isRead: true }),
      ],
      { type: 'reopened' },
      ['drop'],
    ],
  ])('%s', (_, known, event, expected) => expect(outcome(known, event)).toEqual(expected))

  test('a notice that goes on tells of the whole change', () => {
    // 'Tee' links the two: the notice must end with the value from which the new change starts.
    const [step] = fold([toldOf('text', 'Milk', 'Tee')], changes('text', 'Tee', 'Tea'))
    // The start comes from the old notice and the end from the new activity: Milk to Tee and Tee
    // to Tea become Milk to Tea. toMatchObject lets the step carry further values, such as
    // updated_at.
    expect(step).toMatchObject({ values: { activityId: 901, activityChangedData: changed('text', 'Milk', 'Tea') } })
  })
})
