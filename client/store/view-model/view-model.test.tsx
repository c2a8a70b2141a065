/*
 * Runs the view model against a test page with a real store and a server whose received actions
 * can be read. Most tests open a page, make a view from a plain record, change it and save. They
 * then compare what the server received, what the store loads and what the model shows. Changes by
 * other people come in through `server.doElsewhere`. Since these arrive on their own time, the
 * tests poll for them before going on.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { peek } from '#client/core'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import type { StoreContents } from '../testing'

/**
 * Made by user 2, while the signed-in person has the id 1: saving the list's view therefore
 * depends on permissions unless a case sets `userId` to 1.
 */
const record = { uuid: 'view', name: 'Table', type: viewTypes.TABLE, userId: 2, settings: { frozen: 1 } }
const ofList = { ...record, listId: 1, isPublic: true }
const title = { uuid: 'title', isPrimary: true }

async function open(contents: StoreContents = {}) {
  // `contents` is spread last, so a case that brings its own `views` or `more` replaces these
  // instead of adding to them.
  const page = await openTestPage({
    views: [ofList],
    more(step) {
      step.set('WORKSPACE_VIEWS', { workspaceId: 1 }, { view: { ...record, workspaceId: 1 } } as never)
      step.set('USER_VIEWS', {}, { view: record } as never)
    },
    ...contents,
  })
  return { ...page, ViewModel: page.application.get('ViewModel') }
}

// The number says how many updates reach the server. List 9 is not among the known lists, so
// saving is refused before any permission is asked for. The last record has neither `listId` nor
// `workspaceId`, which is enough to allow it although its `userId` is 2.
test.each<[string, StoreContents, object, number]>([
  ['a member who may', {}, ofList, 1],
  ['one who only reads', { roleId: 'readOnlyListUser' }, ofList, 0],
  ['its maker, whatever their role', { roleId: 'readOnlyListUser' }, { ...ofList, userId: 1 }, 1],
  ['a guest', { user: null }, ofList, 0],
  ['somebody to whom the list is unknown', {}, { ...ofList, listId: 9 }, 0],
  ['a member of a workspace who may not', { roleId: 'readOnlyListUser' }, { ...record, workspaceId: 1 }, 0],
  ['one who may', {}, { ...record, workspaceId: 1 }, 1],
  ['the person whose own it is', { roleId: 'readOnlyListUser' }, record, 1],
])('%s', async (_who, contents, values, times) => {
  const { ViewModel, server, store } = await open(contents)
  const view = new ViewModel(values as never)
  // Nothing has changed yet, so this must send nothing; otherwise the count below would be 2.
  await view.save()
  view.setWidthOfElement(title, '300px')
  // The second call finds the same values already being sent and returns. The save after them
  // finds nothing new where the first was allowed, and is refused again where it was not.
  await Promise.all([view.save(), view.save()])
  await view.save()
  await expect.poll(() => store.isQueueEmpty()).toBe(true)
  // `isHidden` is there because setting a width first gives an unknown field its default entry,
  // and then merges the width into it.
  const settings = { frozen: 1, title: { isHidden: false, width: '300px' } }
  expect(server.actions.map(({ payload }) => payload)).toMatchObject(Array(times).fill({ settings }))
  expect(peek(view.settings$)).toEqual(settings)
  // Goes back to the last saved values: the new settings where the save was allowed, `frozen: 1`
  // alone where it was refused.
  view.reset()
  expect(view.getSettings()).toEqual(times ? settings : record.settings)
})

test('what could not be saved is sent by the next save', async () => {
  const { ViewModel, server, fillDisk } = await open()
  const view = new ViewModel(ofList)
  view.extendSettings({ frozen: 2 })
  fillDisk(true)
  // The failed dispatch puts the former saved values back. That is why the next save still finds 2
  // against 1 and sends it.
  await expect(view.save()).rejects.toThrow('Full')
  fillDisk(false)
  await view.save()
  await expect.poll(() => server.actions).toMatchObject([{ payload: { settings: { frozen: 2 } } }])
})

test('of two who save other settings of the same view each keeps theirs', async () => {
  const { ViewModel, server, store } = await open()
  const view = new ViewModel(ofList)
  const saved = store.listView({ listId: 1, uuid: 'view' })
  const load = async () => (await saved.load())?.settings
  // Nobody listens to `view`, so it does not learn of these widgets. Its own save compares only
  // with what it knew, finds `frozen` alone changed and leaves `widgets` out.
  await server.doElsewhere(saved.update({ settings: { frozen: 1, widgets: ['theirs'] } }))
  await expect.poll(load).toEqual({ frozen: 1, widgets: ['theirs'] })
  view.extendSettings({ frozen: 2 })
  await view.save()
  await expect.poll(load).toEqual({ frozen: 2, widgets: ['theirs'] })
  await expect.poll(() => store.isQueueEmpty()).toBe(true)
  expect(await load()).toEqual({ frozen: 2, widgets: ['theirs'] })
})

test('of two who are the first to change a new dashboard each keeps theirs', async () => {
  const { ViewModel, server, store } = await open()
  const [ring, chart, note] = ['ring', 'chart', 'note'].map(uuid => ({ uuid })) as [object, object, object]
  const view = new ViewModel(ofList)
  // The view has no widgets of its own, so both sides describe their change against these. Theirs
  // takes `chart` away, this one adds `note`: from ring and chart that leaves ring and note.
  view.usualWidgets = [ring, chart]
  view.extendSettings({ widgets: [ring, chart, note] })
  const saved = store.listView({ listId: 1, uuid: 'view' })
  await server.doElsewhere(saved.update({ usualWidgets: [ring, chart], changedWidgets: { chart: null } }))
  await view.save()
  await expect.poll(async () => (await saved.load())?.settings.widgets).toEqual([ring, note])
})

test('a rename by somebody else is not taken back by whoever changes a setting, nor by their undo', async () => {
  const { ViewModel, server, store } = await open()
  const view = new ViewModel(ofList)
  const saved = store.listView({ listId: 1, uuid: 'view' })
  await server.doElsewhere(saved.update({ name: 'Sprint' }))
  await expect.poll(async () => (await saved.load())?.name).toBe('Sprint')
  view.extendSettings({ frozen: 2 })
  await view.save()
  // The model still holds the name "Table", but that equals its last saved value and so is not
  // sent. The undo likewise brings back only `frozen`.
  expect(await saved.load()).toMatchObject({ name: 'Sprint', settings: { frozen: 2 } })
  await store.undo()
  expect(await saved.load()).toMatchObject({ name: 'Sprint', settings: { frozen: 1 } })
})

test('what is not saved yet outlasts what others save, unless they have changed the same', async () => {
  const { ViewModel, server, store } = await open()
  const view = new ViewModel({ ...ofList, settings: { frozen: 1, unit: 'day', zoom: 1 } })
  // Without a listener the model would not follow the store, and the poll below would never see
  // the other person's change.
  onTestFinished(view.onChange(() => {}))
  view.extendSettings({ frozen: 2, unit: 'week' })
  // Leaves `zoom` out, to show that a setting taken away counts as an unsaved change, too.
  const { zoom: _, ...settings } = view.getSettings()
  view.setSettings(settings)
  const theirs = { frozen: 1, unit: 'month', zoom: 1, color: 'red' }
  await server.doElsewhere(store.listView({ listId: 1, uuid: 'view' }).update({ settings: theirs }))
  // `frozen` stays 2, as the store still has the 1 from before. `unit` went from day to month
  // there, which beats the unsaved week. `zoom` is unchanged there, so its removal holds, and
  // `color` is new.
  await expect.poll(() => view.getSettings()).toEqual({ frozen: 2, unit: 'month', color: 'red' })
})

test('a change that is taken back before the store has answered is taken back there, too', async () => {
  const { ViewModel, store, onAnswer } = await open()
  const view = new ViewModel({ ...ofList, userId: 1 })
  let back: Promise<unknown> | undefined
  onAnswer(({ type }) => {
    // Only the first answer counts: the save started here dispatches as well, and its answer must
    // not start another.
    if (type !== 'dispatchRequest' || back) return
    // By now the model counts 2 as saved, since it does so before dispatching. Going back to 1 is
    // therefore a difference to send, not a return to the saved state.
    view.extendSettings({ frozen: 1 })
    back = view.save()
  })
  view.extendSettings({ frozen: 2 })
  await view.save()
  await back
  expect((await store.listView({ listId: 1, uuid: 'view' }).load())?.settings).toEqual({ frozen: 1 })
})

test('it follows the store while somebody listens, and keeps the settings that are equal', async () => {
  const { ViewModel, server, store } = await open()
  const view = new ViewModel({ ...ofList, settings: { orderBy: [{ column: 'a' }] } })
  const { orderBy } = view.getSettings()
  const listener = vi.fn()
  const stop = view.onChange(listener)
  const rename = (name: string) => {
    const settings = { orderBy: [{ column: 'a' }], title: { width: '9px' } }
    return server.doElsewhere(store.listView({ listId: 1, uuid: 'view' }).update({ name, settings }))
  }
  await rename('Wide')
  await expect.poll(() => view.name).toBe('Wide')
  // The width is already 9px, so nothing is set and the listener stays at one call, the one for
  // the rename.
  view.setWidthOfElement(title, '9px')
  expect([view.getWidthOfElement(title), listener.mock.calls.length]).toEqual(['9px', 1])
  // The same object, not just an equal one: the stored copy is equal, so the model keeps its own
  // and nothing that depends on it has to be redone.
  expect(peek(view.settings$).orderBy).toBe(orderBy)
  // Removing the last listener ends the subscription, so the next rename must not reach the model.
  stop()
  await rename('Wider')
  await store.listViews({ listId: 1 }).load()
  expect(view.name).toBe('Wide')
})

test('a timeline begins with titles and subentries alone', async () => {
  const view = new (await open()).ViewModel({ ...ofList, type: viewTypes.GANTT })
  const fields = [title, { uuid: 'notes' }, { uuid: 'parts', elementcategory: elementcategoriesByName.Subentries.id }]
  // Asked before any field has an entry, so the view's type decides. `getElementConfig` below then
  // writes the entries, with the same outcome.
  expect(view.getVisibleElements(fields).map(({ uuid }) => uuid)).toEqual(['title', 'parts'])
  expect(fields.map(field => view.getElementConfig(field).isHidden)).toEqual([false, true, false])
})

test('a view across lists reads the keys of older clients', async () => {
  const term = (elementKey: string, ...filterCategories: string[]) => ({ elementKey, filterCategories })
  // Builds both the input and the expected result, so whatever is not passed in, such as the
  // numeric term or `created_at`, is checked to come through unchanged.
  const settingsWith = (stage: string, categories: string[], due: string) => ({
    filterTree: {
      AND: { TERMS: [{ elementId: 3, filterCategories: [7] }], OR: { TERMS: [term(stage, ...categories)] } },
    },
    orderBy: [{ elementKey: due, direction: 'ASC' }],
    groupByElementKeys: [stage, 'created_at'],
    colorByElementKey: stage,
    heading: 'title',
  })
  // `record` has no `listId`, and only such views have their keys normalized. "Later" gains the
  // prefix `name:`, while "name:Soon" already has it and stays.
  const view = new (await open()).ViewModel({
    ...record,
    settings: settingsWith('first-categories-element', ['base:done', 'Later', 'name:Soon'], 'dueDate'),
  })
  expect(view.getSettings()).toEqual(
    settingsWith('role:stage', ['role:done', 'name:Later', 'name:Soon'], 'role:dueDate'),
  )
})
