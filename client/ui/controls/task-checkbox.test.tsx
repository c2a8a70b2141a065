import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, setTexts } from '#client/core'
import type { ListEntry } from '#contract/entries'
import detailsTexts from '#localization/en/entry-details.json'
import texts from '#localization/en/ui.json'
import type { TaskData } from '#shared/tasks/tasks'
import { drawn, pageServices, show } from '../../core/testing'
import presses from '../button/tavrik.ui.module'
import { TaskCheckbox } from './task-checkbox'

const todo = 7
const done = 9
const taskData = {
  listElement: { id: 3, uuid: 'stage-1' },
  listElementKey: 'stage-1_categories',
  todo: { id: todo, name: 'To do' },
  done: { id: done, name: 'Done' },
  dependencyElement: { uuid: 'waits' },
} as unknown as TaskData
const entry = (stage: number[], more: object = {}) =>
  ({ listId: 1, uuid: 'e', 'stage-1_categories': stage, ...more }) as unknown as ListEntry
const after = (...stages: number[]) => ({ waits_references_sort: stages.map(stage => entry([stage])) })

/** A store that takes every action in at once. */
function open(present: ListEntry, props: { reorderOnCheck?: boolean; isReadOnly?: boolean } = {}) {
  setTexts({ ...texts, ...detailsTexts })
  const entry$ = ObservableValue(present)
  const dispatch = vi.fn(async ({ payload }: { payload: object }) =>
    entry$.setValue({ ...entry$.getValue(), ...payload }),
  )
  const alert = vi.fn(async () => true)
  const create = vi.fn((_toast: { title: string }) => {})
  const onChange = vi.fn()
  const application = pageServices()
    .provide('TavrikStore', { dispatch } as never)
    .provide('TavrikConfirmService', { alert } as never)
    .provide('ToastService', { create } as never)
  application.add([presses])
  const place = show(
    <TaskCheckbox entry$={entry$} taskData$={ObservableValue(taskData)} onChange={onChange} {...props} />,
    applicationScope(application),
  )
  const box = () => place.querySelector('input')
  const press = async () => {
    await userEvent.click(place.querySelector('input, button') as Element)
    await drawn()
  }
  return { entry$, dispatch, alert, create, onChange, box, press }
}

test.each([
  ['done', [done], true],
  ['done and something else', [done, todo], false],
  ['open', [todo], false],
])('an entry whose stage is %s says so by its tick, and is named by what a tick means', (_case, stage, isChecked) => {
  const box = open(entry(stage)).box()
  expect([box?.checked, box?.ariaLabel]).toEqual([isChecked, 'Done'])
})

test('whoever ticks a task that leaves its row finds the next one there as it is', async () => {
  const { entry$, dispatch, box, press } = open(entry([todo]))
  dispatch.mockImplementation(async () => entry$.setValue(entry([todo], { uuid: 'next' })))
  await press()
  expect(box()?.checked).toBe(false)
})

test('whoever may only read hears why a press ticks nothing off', async () => {
  const { dispatch, create, box } = open(entry([todo]), { isReadOnly: true })
  box()?.click()
  await drawn()
  expect([box()?.checked, dispatch.mock.calls, create.mock.calls[0]?.[0].title]).toEqual([
    false,
    [],
    detailsTexts['DETAILS_VIEW.ONLY_READER'],
  ])
})

test('ticking off changes the stage, and tells of it', async () => {
  const { dispatch, onChange, box, press } = open(entry([todo]))
  await press()
  expect(dispatch.mock.calls[0]?.[0]).toEqual({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId: 1, uuid: 'e' },
    payload: { 'stage-1_categories': [done] },
  })
  expect([box()?.checked, onChange.mock.calls]).toEqual([true, [[true]]])
})

test('pressed twice, a task is done all the same', async () => {
  const { dispatch, box } = open(entry([todo]))
  await userEvent.dblClick(box() as Element)
  await drawn()
  expect([box()?.checked, dispatch.mock.calls.length]).toEqual([true, 1])
})

test('where entries are grouped by stage, one that is opened again goes to the end of its group', async () => {
  const { dispatch, press } = open(entry([done]), { reorderOnCheck: true })
  await press()
  expect(dispatch.mock.calls[0]?.[0]).toMatchObject({
    action: 'REORDER_LIST_ENTRY',
    payload: { valuesX: [todo], elementIdX: 3, shouldBeLastInGroup: true },
  })
  // Undo says that the task was changed: nobody has moved it.
  expect(dispatch).toHaveBeenCalledWith(expect.anything(), { undoAs: { action: 'UPDATE_LIST_ENTRY' } })
})

test('a task that waits for another says so and stays open, until that one is done', async () => {
  const { entry$, dispatch, alert, box, press } = open(entry([todo], after(todo, done)))
  expect(box()).toBeNull()
  await press()
  expect([dispatch.mock.calls.length, alert.mock.calls]).toEqual([0, [[{ text: 'One task has to be done first' }]]])
  entry$.setValue(entry([todo], after(done, done)))
  await drawn()
  await press()
  expect(dispatch).toHaveBeenCalledOnce()
})

test('nobody waits for what lies in the archive', async () => {
  const archived = { ...entry([todo]), deprecated_at: '2027-01-04T09:00:00.000Z' }
  const { dispatch, press } = open(entry([todo], { waits_references_sort: [archived] }))
  await press()
  expect(dispatch).toHaveBeenCalledOnce()
})

test('a finished task can be opened again whatever it waited for', async () => {
  const { dispatch, press } = open(entry([done], after(todo)))
  await press()
  expect(dispatch).toHaveBeenCalledOnce()
})

test('a repetition that is no entry of its own yet is left alone', async () => {
  const { dispatch, box, press } = open(entry([todo], { occurrence: { date: '2031-03-03' } }))
  await press()
  expect([dispatch.mock.calls.length, box()?.checked]).toEqual([0, false])
})
