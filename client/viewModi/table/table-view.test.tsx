import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, peek, setTexts } from '#client/core'
import type { EntryValues } from '#contract/entries'
import controlTexts from '#localization/en/controls.json'
import coreTexts from '#localization/en/core.json'
import uiTexts from '#localization/en/ui.json'
import tableTexts from '#localization/en/viewModi.json'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { aField, anEntry, fakeContext, fakeStore, listId } from '../../lists/testing'
import { fakeViews } from '../../store/view-model/testing'
import { withDialogs } from '../../ui/dialog/testing'
import '../../ui/styles/layers.css'
import toasts from '../../ui/toast/tavrik.ui.module'
import virtual from '../../ui/virtual/tavrik.ui.module'
import { TableView } from './table-view'

const fields = [aField('title', 'Textfield', { isPrimary: true }), aField('hours', 'Number'), aField('ok', 'Checkbox')]
const task = (name: string, place: number, values: EntryValues = {}) =>
  anEntry(name, place, { title_text: name, hours_number: place, ...values } as EntryValues)

async function open(names = ['Logo', 'Label', 'Box']) {
  setTexts({ ...coreTexts, ...uiTexts, ...controlTexts, ...tableTexts })
  const fake = fakeStore(names.map((name, index) => task(name, index + 1)))
  const application = withDialogs(pageServices())
  application.add([toasts, virtual])
  application.provide('TavrikStore', fake.store)
  const scope = applicationScope(application)
  const userSettings$ = ObservableValue(getUserSettingsWithDefaults({}))
  application.provide('AuthenticationService', { currentUser$: ObservableValue(null), userSettings$ } as never)
  const view = new (fakeViews().ViewModel)({ listId, uuid: 'table', name: 'Table', type: 0 })
  const context = fakeContext({ view, listElements$: ObservableValue(fields) }, fake)
  const place = show(
    <div style={{ display: 'flex', height: '300px' }}>
      <TableView context={context} />
    </div>,
    scope,
  )
  await painted()
  const cell = (name: string, column = 'title') =>
    place.querySelector<HTMLElement>(`[entry-uuid="${name}"][data-column="${column}"]`) as HTMLElement
  /** While somebody types. */
  const editor = () =>
    place.querySelector<HTMLInputElement>('.tavrik-cell-editor > input:not(.tavrik-cell-editor__resting)')
  const edit = async (name: string, column?: string) => {
    await userEvent.click(cell(name, column))
    await expect.poll(() => document.activeElement).toBe(editor())
  }
  const mainCell = () => place.querySelector('[role=gridcell][aria-selected=true]')
  const where = () => [mainCell()?.getAttribute('entry-uuid'), mainCell()?.getAttribute('data-column')].join(' ')
  return { ...fake, stored: fake.entries, application, place, cell, editor, edit, where }
}

test.each([
  ['Enter saves and goes down', 'New{Enter}', 'New', 'Label title'],
  ['Tab saves and goes along', 'New{Tab}', 'New', 'Logo hours'],
  ['Escape gives back what was there', 'New{Escape}', 'Logo', 'Logo title'],
])('%s', async (_case, keys, title, next) => {
  const { edit, entries, where, editor } = await open()
  await edit('Logo')
  await userEvent.keyboard(keys)
  await expect.poll(where).toBe(next)
  expect(editor()).toBeNull()
  expect((entries.get('Logo') as EntryValues).title_text).toBe(title)
})

test('by the keyboard alone: walk, type over a number, tick a box, and add an entry at the end', async () => {
  const { place, entries, where, editor } = await open()
  await userEvent.tab()
  while (!document.activeElement?.matches('.tavrik-cell-editor > input')) await userEvent.tab()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}7')
  await expect.poll(() => editor()?.value).toBe('7')
  await userEvent.keyboard('.5{Enter}')
  await expect.poll(where).toBe('Box hours')
  await userEvent.keyboard('{ArrowRight} {ArrowDown}{Enter}')
  await expect.poll(() => editor()?.value).toBe('')
  await userEvent.keyboard('Bag{Enter}')
  await expect.poll(() => place.textContent).toContain('Bag')
  const values = (uuid: string) => entries.get(uuid) as EntryValues
  expect([values('Label').hours_number, values('Box').ok_checked, entries.size]).toEqual([7.5, true, 4])
})

test('what others do moves neither the row that somebody edits nor what is typed there', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `Task ${index}`)
  const { place, edit, editor, change, entry, stored } = await open(names)
  const grid = place.querySelector('[role=grid]') as HTMLElement
  grid.scrollTop = 3000
  await expect.poll(() => place.querySelector('[entry-uuid="Task 90"]')).not.toBeNull()
  await edit('Task 90')
  await userEvent.keyboard('Half a sen')
  const top = () => Math.round(editor()?.getBoundingClientRect().top ?? 0)
  const before = top()
  for (let index = 0; index < 20; index++) change(entry({ uuid: `Task ${index}` }).deprecate())
  change(entry({ uuid: 'Task 90' }).update({ sortOrder: 50.5 }))
  change(entry({ uuid: 'Task 90' }).deprecate())
  await painted()
  expect([top(), editor()?.value, document.activeElement === editor()]).toEqual([before, 'Half a sen', true])
  await userEvent.keyboard('tence{Enter}')
  await expect.poll(() => (stored.get('Task 90') as EntryValues).title_text).toBe('Half a sentence')
})

test('a text that could not be saved stays readable, and can be saved again', async () => {
  const { edit, faults, application, entries } = await open()
  faults.save = new Error('The disk is full')
  await edit('Logo')
  await userEvent.keyboard('Hard work{Enter}')
  const { toasts$ } = application.get('ToastService')
  await expect.poll(() => peek(toasts$)[0]?.message).toBe('Hard work')
  faults.save = undefined
  peek(toasts$)[0]?.onCustomButtonClicked?.(new MouseEvent('click'), peek(toasts$)[0] as never)
  await drawn()
  expect((entries.get('Logo') as EntryValues).title_text).toBe('Hard work')
})

test('a wrong number is kept until it is put right', async () => {
  const { edit, editor, entries } = await open()
  await edit('Logo', 'hours')
  await userEvent.keyboard('1..2{Enter}')
  expect([editor()?.value, editor()?.ariaInvalid]).toEqual(['1..2', 'true'])
  await userEvent.keyboard('{Backspace}{Backspace}5{Enter}')
  await expect.poll(() => (entries.get('Logo') as EntryValues).hours_number).toBe(1.5)
})

test('what is typed without a pause down a column and into new entries is all there, each text in its row', async () => {
  const { edit, entries } = await open()
  await edit('Logo')
  const words = Array.from({ length: 12 }, (_, index) => `Word ${index}`)
  await userEvent.keyboard(`${words.join('{Enter}')}{Enter}`)
  const titles = () => [...entries.values()].map(entry => (entry as EntryValues).title_text)
  await expect.poll(titles).toEqual(words)
})

test('an input method can begin on a cell that is only selected', async () => {
  const { edit, editor, entries, place } = await open()
  await edit('Logo')
  await userEvent.keyboard('{Enter}')
  const field = place.querySelector('.tavrik-cell-editor > input') as HTMLInputElement
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  for (const value of ['に', 'にほん', '日本']) {
    field.value = value
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }))
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, isComposing: true, bubbles: true }))
  }
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  await expect.poll(() => editor()?.value).toBe('日本')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => (entries.get('Label') as EntryValues).title_text).toBe('日本')
})

test('a wrong number keeps its field, whatever is pressed meanwhile', async () => {
  const { edit, editor, cell, entries, where } = await open()
  await edit('Logo', 'hours')
  await userEvent.keyboard('1..2')
  await userEvent.click(cell('Box'))
  expect([editor()?.value, document.activeElement === editor(), where()]).toEqual(['1..2', true, 'Logo hours'])
  await userEvent.keyboard('{Escape}')
  await userEvent.click(cell('Box'))
  await userEvent.keyboard('Crate{Enter}')
  const values = (uuid: string) => entries.get(uuid) as EntryValues
  expect([values('Logo').hours_number, values('Box').title_text]).toEqual([1, 'Crate'])
})
