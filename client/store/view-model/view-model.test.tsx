import { expect, test, vi } from 'vitest'
import { peek } from '#client/core'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { viewTypes } from '#shared/views/view-types'
import { fakeViews } from './testing'

const record = { uuid: 'view', name: 'Table', type: viewTypes.TABLE, userId: 2, settings: { frozen: 1 } }
const ofList = { ...record, listId: 1 }
const title = { uuid: 'title', isPrimary: true }

test.each([
  ['a member who may', {}, ofList, 1],
  ['one who only reads', { permissions: [] }, ofList, 0],
  ['its maker, whatever his role', { permissions: [] }, { ...ofList, userId: 1 }, 1],
  ['a guest', { isGuest: true }, ofList, 0],
  ['somebody to whom the list is unknown', {}, { ...ofList, listId: 9 }, 0],
  ['a member of a workspace who may not', {}, { ...record, workspaceId: 1 }, 0],
  ['one who may', { permissions: ['updateWorkspaceViews'] }, { ...record, workspaceId: 1 }, 1],
  ['the person whose own it is', { permissions: [] }, record, 1],
])('%s', async (_who, circumstances, values, times) => {
  const { ViewModel, sent } = fakeViews(circumstances)
  const view = new ViewModel(values)
  await view.save()
  view.setWidthOfElement(title, '300px')
  await Promise.all([view.save(), view.save()])
  await view.save()
  const settings = { frozen: 1, title: { isHidden: false, width: '300px' } }
  expect(sent).toEqual(Array(times).fill({ name: 'Table', settings }))
  expect(peek(view.settings$)).toEqual(settings)
  view.reset()
  expect(view.getSettings()).toEqual(times ? settings : record.settings)
})

test('what could not be saved is sent by the next save', async () => {
  const { ViewModel, sent, faults } = fakeViews()
  const view = new ViewModel(ofList)
  view.extendSettings({ frozen: 2 })
  faults.save = new Error('No room')
  await expect(view.save()).rejects.toThrow('No room')
  faults.save = undefined
  await view.save()
  expect(sent).toMatchObject([{ settings: { frozen: 2 } }])
})

test('it follows the store while somebody listens, and keeps the settings that are equal', () => {
  const { ViewModel, subscribers } = fakeViews()
  const view = new ViewModel({ ...ofList, settings: { orderBy: [{ column: 'a' }] } })
  const { orderBy } = view.getSettings()
  const listener = vi.fn()
  const stop = view.onChange(listener)
  for (const tell of subscribers)
    tell({ ...ofList, name: 'Wide', settings: { orderBy: [{ column: 'a' }], title: { width: '9px' } } })
  view.setWidthOfElement(title, '9px')
  expect([view.name, view.getWidthOfElement(title), listener.mock.calls.length]).toEqual(['Wide', '9px', 1])
  expect(peek(view.settings$).orderBy).toBe(orderBy)
  stop()
  expect(subscribers.size).toBe(0)
})

test('a timeline begins with titles and subentries alone', () => {
  const view = new (fakeViews().ViewModel)({ ...ofList, type: viewTypes.GANTT })
  const fields = [title, { uuid: 'notes' }, { uuid: 'parts', elementcategory: elementcategoriesByName.Subentries.id }]
  expect(view.getVisibleElements(fields)).toEqual(fields)
  expect(fields.map(field => view.getElementConfig(field).isHidden)).toEqual([false, true, false])
})

test('a view across lists reads the keys of older clients', () => {
  const term = (elementKey: string, ...filterCategories: string[]) => ({ elementKey, filterCategories })
  const settingsWith = (stage: string, categories: string[], due: string) => ({
    filterTree: {
      AND: { TERMS: [{ elementId: 3, filterCategories: [7] }], OR: { TERMS: [term(stage, ...categories)] } },
    },
    orderBy: [{ elementKey: due, direction: 'ASC' }],
    groupByElementKeys: [stage, 'created_at'],
    colorByElementKey: stage,
    heading: 'title',
  })
  const view = new (fakeViews().ViewModel)({
    ...record,
    settings: settingsWith('first-categories-element', ['base:done', 'Later', 'name:Soon'], 'dueDate'),
  })
  expect(view.getSettings()).toEqual(
    settingsWith('role:stage', ['role:done', 'name:Later', 'name:Soon'], 'role:dueDate'),
  )
})
