import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, peek, setTexts } from '#client/core'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import controlTexts from '#localization/en/controls.json'
import coreTexts from '#localization/en/core.json'
import uiTexts from '#localization/en/ui.json'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { drawn, pageServices, show } from '../../core/testing'
import type { DialogOptions } from '../../ui/dialog/dialog'
import type { DialogService } from '../../ui/dialog/dialog-service'
import toasts from '../../ui/toast/tavrik.ui.module'
import type { CellContext } from '../field-view'
import { CellEditor } from './cell-editor'
import { makeCellTyping } from './cell-typing'

const field = (uuid: string, type: FieldTypeName): ListElement => ({
  id: 1,
  uuid,
  name: uuid,
  listId: 1,
  elementcategory: elementcategoriesByName[type].id,
})
const fields: Record<string, ListElement> = {
  title: field('title', 'Textfield'),
  ok: field('ok', 'Checkbox'),
  hours: field('hours', 'Number'),
  sum: field('sum', 'Formula'),
  pieces: { ...field('pieces', 'Number'), elementData: { format: { name: 'integer' } } },
  owner: field('owner', 'Persons'),
  helper: field('helper', 'Persons'),
  note: field('note', 'Textfield'),
}

const ownId = 1

/** Cells are known as "row field". Tab goes on to the next field, and Enter to the row below. */
async function open(rows: Record<string, NewEntry>, showDialog?: DialogService['show']) {
  setTexts({ ...coreTexts, ...uiTexts, ...controlTexts })
  const application = pageServices()
  application.add([toasts])
  application.provide('AuthenticationService', { getCurrentUserId: () => ownId } as never)
  // Of the entries whose notices are followed none changes here.
  const unchanged = { loadViaUUID: async () => [], subscribe: () => () => {}, onReloadNeeded: () => () => {} }
  application.provide('TavrikStore', { entries: () => unchanged } as never)
  application.provide('PageScope', applicationScope(application))
  if (showDialog) application.provide('TavrikUiDialogService', { show: showDialog } as never)
  const scope = applicationScope(application).child('screen')
  const entries$ = ObservableValue(rows)
  const saved: unknown[] = []
  const context: CellContext = {
    settings: getUserSettingsWithDefaults({ decimalFormat: 0 }),
    taskData: null,
    now$: ObservableValue(0),
    async save({ uuid }, values) {
      saved.push(values)
      entries$.setValue({ ...peek(entries$), [uuid]: { ...peek(entries$)[uuid], ...values } })
    },
  }
  const typing = makeCellTyping<string>(scope, {
    list$: ObservableValue({} as List),
    context$: ObservableValue(context),
    find(cell) {
      const [uuid = '', name = ''] = cell.split(' ')
      const values = entries$.getValue()[uuid]
      const element = fields[name]
      return values && element && { entry: { uuid, listId: 1, ...values } as ListEntry, element }
    },
    onEnd(cell, by) {
      const [uuid = '', name = ''] = cell.split(' ')
      const uuids = Object.keys(peek(entries$))
      const next = uuids[uuids.indexOf(uuid) + 1]
      const names = Object.keys(fields)
      if (by === 'Tab') typing.select(`${uuid} ${names[names.indexOf(name) + 1]}`)
      if (by === 'Enter' && next) typing.select(`${next} ${name}`)
    },
  })
  const place$ = ObservableValue({ left: 0, top: 0, width: 200, height: 30 })
  const place = show(<CellEditor typing={typing as never} place$={place$} label="Tasks" />, scope)
  const input = place.querySelector('input') as HTMLInputElement
  const leave = () => scope.end()
  return { typing, input, saved, entries$, leave, alert: () => place.querySelector('[role=alert]')?.textContent }
}

test('what somebody types stands until he is done, whatever arrives meanwhile', async () => {
  const { typing, saved, entries$, input } = await open({ a: { title_text: 'One' } })
  typing.edit('a title')
  entries$.setValue({ a: { title_text: 'From elsewhere' } })
  expect(input.value).toBe('From elsewhere')
  await userEvent.keyboard('{End}!')
  entries$.setValue({ a: { title_text: 'Later' } })
  expect(input.value).toBe('From elsewhere!')
  await userEvent.keyboard('{Escape}')
  typing.edit('a title')
  expect(input.value).toBe('Later')
  typing.select(null)
  expect(saved).toEqual([])
})

test('what a colleague has written while somebody typed can be copied when it is replaced', async () => {
  const { typing, saved, entries$ } = await open({ a: { title_text: 'One' }, b: { title_text: 'Two' } })
  const toast = () => document.querySelector('.ui-toast')?.textContent ?? ''
  const change = (title_text: string, updated_by: number) =>
    entries$.setValue({ ...peek(entries$), a: { title_text, updated_by } as NewEntry })
  // One's own earlier change comes back from the server, and is nobody else's.
  typing.edit('a title')
  await userEvent.keyboard('Mine')
  change('Earlier', ownId)
  await userEvent.keyboard('{Enter}')
  expect(toast()).toBe('')

  typing.edit('a title')
  await userEvent.keyboard('Latest')
  change('Theirs', ownId + 1)
  await userEvent.keyboard('{Enter}')
  expect(saved).toEqual([{ title_text: 'Mine' }, { title_text: 'Latest' }])
  await expect.poll(toast).toContain('Theirs')
})

test('whoever types cents where a field takes whole numbers hears of it', async () => {
  const { typing, saved } = await open({ a: {}, b: {} })
  const notices = () =>
    [...document.querySelectorAll('.ui-toast')].filter(toast => /whole numbers/.test(toast.innerHTML))
  typing.edit('a pieces')
  await userEvent.keyboard('92{Enter}')
  expect(notices()).toHaveLength(0)
  await userEvent.keyboard('105.50{Enter}')
  expect(saved).toEqual([{ pieces_number: 92 }, { pieces_number: 105 }])
  await expect.poll(() => notices()[0]?.textContent).toContain('105.50')
})

test('a wrong value keeps its editor, and a cell that can’t be changed says why', async () => {
  const { typing, saved, input, alert } = await open({ a: { hours_number: 3 }, b: {} })
  typing.edit('a hours')
  await userEvent.keyboard('soon{Enter}')
  expect(alert()).toBeTruthy()
  expect(typing.select('b hours')).toBe(false)
  expect(input.value).toBe('soon')
  await userEvent.keyboard('{Control>}a{/Control}4,5{Enter}')
  expect(saved).toEqual([{ hours_number: 4.5 }])
  typing.select('a sum')
  await userEvent.keyboard('x')
  expect([alert(), input.value]).toEqual([controlTexts['CONTROLS.READ_ONLY'], ''])
})

test('what can’t be read is offered to whoever leaves the screen with it', async () => {
  const { typing, saved, leave } = await open({ a: { hours_number: 3 } })
  typing.edit('a hours')
  await userEvent.keyboard('8 h')
  leave()
  await expect.poll(() => [...document.querySelectorAll('.ui-toast')].at(-1)?.textContent).toContain('8 h')
  expect(saved).toEqual([])
})

/** `steps`: how many promises it takes until a dialog that Tab has left is closed. */
test.each([0, 1, 2, 3, 5, 8, 30])(
  'what is typed before the dialogs of its cells are there reaches each of them whole, closed after %i steps',
  async steps => {
    const chosen: string[] = []
    const comingDialogs: (() => void)[] = []
    const showDialog = (_: unknown, { onTab }: { onTab(): boolean }, { onToggle }: DialogOptions) =>
      new Promise<void>(resolve => {
        comingDialogs.push(() => {
          const dialog = document.createElement('tavrik-ui-dialog')
          const search = document.createElement('input')
          dialog.append(search)
          document.body.append(dialog)
          search.addEventListener('keydown', async event => {
            if (event.key === 'ArrowDown') search.value += '↓'
            if (event.key !== 'Tab' || !onTab()) return
            event.preventDefault()
            chosen.push(search.value)
            for (let step = 0; step < steps; step++) await undefined
            dialog.remove()
            onToggle?.({ isOpen: false })
            resolve()
          })
          onToggle?.({ isOpen: true })
          search.focus()
        })
      })
    const bringDialog = async () => {
      await expect.poll(() => comingDialogs.length).toBe(1)
      comingDialogs.pop()?.()
      await drawn()
    }
    const { typing, input } = await open({ a: {} }, showDialog as never)
    typing.select('a owner')
    await userEvent.keyboard('mara{ArrowDown}{Tab}amira{Tab}la')
    await bringDialog()
    await userEvent.keyboard('ter')
    await bringDialog()
    expect([...chosen, input.value]).toEqual(['mara↓', 'amira', 'later'])
  },
)
