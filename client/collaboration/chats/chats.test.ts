import 'temporal-polyfill/global'
import { expect, test, vi } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Workspace } from '#contract/lists'
import { joinSettingsChanges, mergeSettings } from '#shared/settings/chat-settings'
import type { ChatSettings, StoredSettings } from '#shared/settings/settings'
import { getEffectiveChatSettings } from './chat'
import { makeChatTexts } from './chat-texts'
import { boundOffset, layOutWindows } from './dock-layout'
import { arrangeRows, getDeliveryState, type MessageRow } from './message-rules'

/** From the oldest on: "o" is open, "c" is closed. */
const windowsOf = (states: string) => [...states].map((state, index) => ({ uuid: `${index}`, isOpen: state === 'o' }))

test.each([
  ['ccc', '012'],
  ['cccc', '123'],
  ['cco', '12'],
  ['coo', '02'],
])('of the windows %s beside the open panel these are shown: %s', (states, shown) => {
  const { visible, hidden } = layOutWindows(windowsOf(states), { width: 1200, offset: 0, panel: { isOpen: true } })
  expect(visible.map(({ uuid }) => uuid).join('')).toBe(shown)
  expect(hidden).toHaveLength(states.length - shown.length)
})
test.each([
  [-20, 0],
  [300, 300],
  [5000, 735],
])('a row that is dragged by %i stands at %i', (offset, expected) =>
  expect(boundOffset(offset, 1200, true)).toBe(expected),
)

test('two devices that change different chats keep both changes, also when one of them was offline', () => {
  const stored = { language: 'de', chats: [{ uuid: 'a' }, { uuid: 'b' }] } as unknown as StoredSettings
  const offline = joinSettingsChanges(
    { chats: [{ uuid: 'a', pinned_at: 'now' }] },
    {
      chats: [
        { uuid: 'a', muted_at: 'now' },
        { uuid: 'b', isRemoved: true },
      ],
    },
  )
  const elsewhere = mergeSettings(stored, { chats: [{ uuid: 'c', hidden_at: 'now' }] })
  expect(mergeSettings({ ...stored, ...elsewhere }, offline)).toEqual({
    chats: [
      { uuid: 'a', pinned_at: 'now', muted_at: 'now' },
      { uuid: 'c', hidden_at: 'now' },
    ],
  })
})

test('every place that one may read has one chat, which keeps its uuid, and a chat in which tasks are promised has no second one for them', () => {
  const workspaces = [
    { id: 3, resourceType: 'folder', lists: [{ id: 30, resourceType: 'database' }] },
    { id: 1, resourceType: 'folder', lists: [{ id: 10, resourceType: 'database' }] },
    { id: 2, resourceType: 'groupChat', lists: [{ id: 20, resourceType: 'taskList' }] },
  ] as Workspace[]
  const stored = [
    { uuid: 'old', listId: 10 },
    { uuid: 'mine', listId: 10, muted_at: 'now' },
    { uuid: 'gone', workspaceId: 7 },
    { uuid: 'entry', listId: 10, listEntryUuid: 'e' },
  ] as ChatSettings[]
  expect(getEffectiveChatSettings(stored, workspaces, ({ id }) => id !== 3).map(({ uuid }) => uuid)).toEqual([
    'workspace-1',
    'workspace-2',
    'list-30',
    'mine',
    'entry',
  ])
})

test('names stand above the first message of a person, also after a pause, and places above those from further down', () => {
  const say = (userId: number, more: Partial<Activity> = {}): Activity => ({
    uuid: `${userId}${JSON.stringify(more)}`,
    type: 0,
    created_in: 0,
    workspaceId: 1,
    userId,
    created_at: '2031-03-02T10:00:00.000Z',
    ...more,
  })
  const inEntry = { listId: 10, listEntryUUID: 'e', created_in: 2 } as const
  const oldestFirst = [
    say(2),
    say(2, { id: 2 }),
    say(2, inEntry),
    say(2, { ...inEntry, id: 3 }),
    say(2, { id: 4 }),
    say(2, { created_at: '2031-03-02T17:00:00.000Z' }),
    say(1),
    say(2, { created_at: '2031-03-04T10:00:00.000Z' }),
  ]
  const view = { place: { workspaceId: 1 }, isPrivate: false, currentUserId: 1, timezone: 'Pacific/Kiritimati' }
  const rows = arrangeRows(oldestFirst.toReversed(), view)
  expect(rows.map(row => (row.kind === 'day' ? row.day : describe(row)))).toEqual([
    '2031-03-03',
    'name',
    '',
    'name place',
    '',
    'name',
    'name',
    'time',
    '2031-03-05',
    'name',
  ])
  function describe({ showsName, showsPrefix, showsState }: MessageRow): string {
    return [showsName && 'name', showsPrefix && 'place', showsState && 'time'].filter(Boolean).join(' ')
  }
})

test.each([
  [{}, 'waiting'],
  [{ id: 1 }, 'created'],
  [{ id: 1, receivers: [{ userId: 2, read_at: null }] }, 'delivered'],
  [
    {
      id: 1,
      receivers: [
        { userId: 2, read_at: null },
        { userId: 2, read_at: 'now' },
      ],
    },
    'read',
  ],
  [
    {
      id: 1,
      receivers: [
        { userId: 2, read_at: 'now' },
        { userId: 3, read_at: null },
      ],
    },
    'delivered',
  ],
])('a message %j is %s', (message, state) => expect(getDeliveryState(message)).toBe(state))

test.each([
  ['Mon', '2031-03-03', 'yesterday'],
  ['Mon', '2031-03-01', 'the date'],
  ['Sun', '2031-03-02', 'Sunday'],
  ['Sun', '2031-03-01', 'the date'],
  ['Sat', '2031-03-01', 'Saturday'],
  ['Sat', '2031-02-28', 'the date'],
])('where weeks begin on %s, a chat of %s tells on a Tuesday: %s', (startOfTheWeek, day, told) => {
  vi.setSystemTime('2031-03-04T12:00:00Z')
  const { formatTimestamp } = makeChatTexts({
    AuthenticationService: { getTimezone: () => 'UTC', getUserSettings: () => ({ startOfTheWeek }) },
    FormatService: { dateLocaleHumanized: () => 'yesterday', formatDate: () => 'the date' },
    SharedAppLogic: {},
  } as never)
  expect(formatTimestamp(`${day}T09:00:00Z`)).toBe(told)
})
