import { expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Checklist, EntryValues } from '#contract/entries'
import { canBeUndone, planChecklistUndo, planValueUndo } from '#shared/activities/undo-change'
import { activityTypes } from '#shared/constants/data-model/activities'
import { mergeChecklists } from '#shared/entries/merge-checklists'
import { anEntry } from '#shared/entries/testing'
import { openTestStore } from '../../store/testing'

const { TYPE, CREATED_IN } = activityTypes
const change = (changedData: object, more: object = {}) =>
  ({ type: TYPE.UPDATED_AT, created_in: CREATED_IN.LIST_ENTRY, changedData, ...more }) as Activity

test.each<[string, object, object]>([
  ['a number', { number: { valueFrom: 7, valueTo: 8 } }, { f_number: 7 }],
  [
    'a formatted text',
    { text: { valueFrom: '<p>a</p>', textTypeFrom: 'html' } },
    { f_text: '<p>a</p>', f_textType: 'html' },
  ],
  [
    'a text that became a formatted one',
    { text: { valueFrom: 'a', textTypeTo: 'html' } },
    { f_text: 'a', f_textType: 'plain' },
  ],
  [
    'a date',
    { date: { valueFrom: { date: '2031-03-03', hasTime: false, endDate: null } } },
    { f_date: '2031-03-03', f_hasTime: false, f_endDate: null },
  ],
  ['no date', { date: { valueFrom: null } }, { f_date: null, f_hasTime: false, f_endDate: null, f_duration: null }],
])('%s is again what it was', (_, changedData, values) => {
  expect(canBeUndone(change(changedData))).toBe(true)
  expect(planValueUndo(change(changedData), { uuid: 'f' })).toMatchObject(values)
})

test('a checklist gets its items back, also where somebody has removed it; files and places stay', () => {
  const list = (uuid: string, ...texts: string[]): Checklist =>
    ({ uuid, name: uuid, items: texts.map(text => ({ text, checked: false })) }) as Checklist
  const { items } = list('a', 'one', 'two')
  const activity = change(
    { checklist: { uuid: 'a', name: 'a' }, checklistItemsFrom: items, checklistItemsTo: [] },
    { type: TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS },
  )
  expect(canBeUndone(activity)).toBe(true)
  const undo = (...present: Checklist[]) => mergeChecklists(present, planChecklistUndo(activity, present))
  expect(undo(list('a', 'three'), list('b'))).toEqual([list('a', 'one', 'two', 'three'), list('b')])
  expect(undo(list('b'))).toEqual([list('b'), list('a', 'one', 'two')])
  expect(canBeUndone(change({ files: {} }))).toBe(false)
  expect(canBeUndone(change({ name: {} }, { created_in: CREATED_IN.LIST }))).toBe(false)
})

test.each([
  ['what a colleague has written since stays', 'Call Ann. Bring samples. Park behind.', 'Call Ann. Park behind.'],
  ['of words that are gone the old ones come back', '', 'Call Ann.'],
])('%s when an earlier change of a text is taken back', async (_, present, after) => {
  const { store } = await openTestStore({ entries: [anEntry('Job', { title_text: present } as EntryValues)] })
  const job = store.entry({ listId: 1, uuid: 'Job' })
  const told = change({ text: { valueFrom: 'Call Ann.', valueTo: 'Call Ann. Bring samples.' } })
  await store.dispatch(job.update(planValueUndo(told, { uuid: 'title' }, await job.load())))
  expect(await job.load()).toMatchObject({ title_text: after })
})
