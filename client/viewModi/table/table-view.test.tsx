import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { insertTextAtCaretPosition, ObservableValue, peek, pressKey, text } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import { aField, anEntry, taskFields } from '#shared/entries/testing'
import { sendToBrowser } from '../../core/pointer/testing'
import { painted } from '../../core/testing'
import type { ListViewContext } from '../../lists'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { TableView } from './table-view'

const listId = 1
const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Number', 'hours'),
  aField('Checkbox', 'ok'),
  aField('Date', 'due'),
]

async function open(
  names = ['Logo', 'Label', 'Box'],
  fields = elements,
  more: Partial<ListEntry> = {},
  given: Partial<ListViewContext> = {},
) {
  const entries = names.map((name, index) =>
    anEntry(name, {
      sortOrder: index + 1,
      displayString: name,
      title_text: name,
      hours_number: index + 1,
      ...more,
    } as EntryValues),
  )
  const opened = await openTestPage({ elements: fields, entries })
  const { application, store, show } = opened
  const view = new (application.get('ViewModel'))(await store.listViews({ listId }).loadPreferred())
  const context = { ...makeTestContext({ view, listElements$: ObservableValue(fields) }, store), ...given }
  const place = show(
    <div style={{ display: 'flex', height: '300px' }}>
      <TableView context={context} />
    </div>,
  )
  function cell(name: string, column = 'title'): HTMLElement {
    const found = place.querySelector<HTMLElement>(`[entry-uuid="${name}"][data-column="${column}"]`)
    // A click looks for it again when it has to wait. By then its row can have another name: under the pointer a button comes.
    found?.setAttribute('data-testid', `${name} ${column}`)
    return found as HTMLElement
  }
  await expect.poll(() => cell(names[0] as string)).not.toBeNull()
  /** While somebody types. */
  const editor = () =>
    place.querySelector<HTMLInputElement>('.tavrik-cell-editor > input:not(.tavrik-cell-editor__resting)')
  const edit = async (name: string, column?: string) => {
    await userEvent.click(cell(name, column))
    await expect.poll(() => editor() !== null && document.activeElement === editor()).toBe(true)
  }
  const mainCell = () => place.querySelector('[role=gridcell][aria-selected=true]')
  const where = () => [mainCell()?.getAttribute('entry-uuid'), mainCell()?.getAttribute('data-column')].join(' ')
  /** What the store has, in the order of the list. */
  const stored = async (uuid: string) => (await store.entry({ listId, uuid }).load()) as EntryValues
  const titles = async () => {
    const held = await store.entries({ listId }).load({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] })
    return held.map(entry => (entry as EntryValues).title_text)
  }
  return { ...opened, view, stored, titles, place, cell, editor, edit, where }
}

test.each([
  ['Enter saves and goes down', 'New{Enter}', 'New', 'Label title'],
  ['Tab saves and goes along', 'New{Tab}', 'New', 'Logo hours'],
  ['Escape gives back what was there', 'New{Escape}', 'Logo', 'Logo title'],
])('%s', async (_case, keys, title, next) => {
  const { edit, stored, where, editor } = await open()
  await edit('Logo')
  await userEvent.keyboard(keys)
  await expect.poll(where).toBe(next)
  expect(editor()).toBeNull()
  await expect.poll(async () => (await stored('Logo')).title_text).toBe(title)
})

test('in a cell that a click has opened, undo means the change before, until somebody types there', async () => {
  const { application, edit, editor } = await open()
  const undo = vi.fn()
  application.get('GlobalShortcutsService').handle('UNDO', undo)
  await edit('Label', 'hours')
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(undo).toHaveBeenCalledOnce()
  await userEvent.keyboard('7')
  await expect.poll(() => editor()?.value).toBe('7')
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.poll(() => editor()?.value).toBe('2')
  expect(undo).toHaveBeenCalledOnce()
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(undo).toHaveBeenCalledTimes(2)
})

test('whoever may only read opens an entry by its title', async () => {
  const no$ = ObservableValue(false)
  const openEntry = vi.fn()
  const { store } = await openTestPage({})
  const { commands } = makeTestContext({} as Pick<ListViewContext, 'view'>, store)
  const rights = { canCreate$: no$, canEdit$: no$, canArchive$: no$ }
  const { cell, editor } = await open(undefined, undefined, undefined, { rights, commands: { ...commands, openEntry } })
  await userEvent.click(cell('Label'))
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(openEntry.mock.calls.map(([entry]) => entry.uuid)).toEqual(['Label', 'Box'])
  expect(editor()).toBeNull()
})

test('a table is read out from its head to its sums, and each row says which of how many it is', async () => {
  const { place } = await open(['Logo', 'Label'])
  const rows = () => [...place.querySelectorAll('[role=row][aria-rowindex]')].filter(row => row.checkVisibility())
  const nameRow = (row: Element) =>
    row.querySelector('[role=columnheader]') ? 'head' : /Logo|Label/.exec(row.textContent)?.[0]
  const read = () => rows().map(row => [row.getAttribute('aria-rowindex'), nameRow(row)])
  await expect.poll(read).toEqual([
    ['1', 'head'],
    ['2', 'Logo'],
    ['3', 'Label'],
    ['4', undefined],
    ['5', undefined],
  ])
  expect(place.querySelector('[role=grid]')?.getAttribute('aria-rowcount')).toBe('5')
})

test('the number of comments stays readable under the pointer, where the menu of its row appears', async () => {
  await open(['A title that is far too long for the width that its column has'.repeat(3)], elements, {
    comment_count: 12,
  })
  const title = document.querySelector('[entry-uuid][data-column=title]') as HTMLElement
  await userEvent.hover(title)
  const [comments, menu] = ['.ui-meta', '[data-action=menu]'].map(part =>
    (title.querySelector(part) as Element).getBoundingClientRect(),
  )
  expect(menu?.width).toBeGreaterThan(0)
  expect(menu?.left).toBeGreaterThanOrEqual(comments?.right ?? Number.NaN)
})

test('the button for a new column is in sight however wide the table is, also over the border of another one', async () => {
  const numbers = ['a', 'b', 'c', 'd', 'e'].map(uuid => aField('Number', uuid))
  const { place } = await open(undefined, [...elements, ...numbers])
  const grid = place.querySelector('[role=grid]') as HTMLElement
  const find = () => grid.querySelector<HTMLElement>(`[aria-label="${text('VIEWS.NEW_FIELD')}"]`)
  await expect.poll(find).not.toBeNull()
  const { left = 0, right = 0 } = find()?.getBoundingClientRect() ?? {}
  expect(right).toBeLessThanOrEqual(grid.getBoundingClientRect().right)
  const last = [...grid.querySelectorAll('[data-header]')].at(-1)
  const border = last?.getBoundingClientRect().right ?? 0
  grid.scrollLeft += border - (left + right) / 2
  await painted()
  // Over numbers the name stands at the end of its column.
  const name = last?.querySelector('.tavrik-table-view__name')?.getBoundingClientRect()
  expect(name?.width).toBeGreaterThan(0)
  expect(name?.right).toBeLessThanOrEqual(find()?.getBoundingClientRect().left ?? Number.NaN)
  await userEvent.click(find() as Element)
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain(text('VIEWS.NEW_FIELD'))
})

test.each([
  ['to a list of theirs', listId, /^“Logo” was moved to “.+”.*so make it again:$/],
  ['out of their sight', 99, /^“Logo” was moved meanwhile to a place that you can’t open/],
])(
  'whoever types into an entry that is moved %s meanwhile reads that it is missing there',
  async (_case, to, words) => {
    const { application, server, store, edit } = await open()
    const toast = vi.spyOn(application.get('ToastService'), 'error')
    await edit('Logo')
    await userEvent.keyboard('New')
    const entry = (await store.entry({ listId, uuid: 'Logo' }).load()) as ListEntry
    const moved = { deprecated_at: '2031-03-03T12:00:00.000Z', movedTo: { listId: to, uuid: 'there' } }
    await server.change(step => step.set('LIST_ENTRY', { listId, uuid: 'Logo' }, { ...entry, ...moved }))
    await expect.poll(async () => (await store.entry({ listId, uuid: 'Logo' }).load()).deprecated_at).toBeTruthy()
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => toast.mock.calls[0]?.[0]).toMatch(words)
    expect(toast.mock.calls[0]?.[1].message).toBe('New')
  },
)

test('what is typed into an entry that a colleague archives meanwhile is offered to its writer until it is back', async () => {
  const { application, store, server, stored, edit } = await open()
  const toast = vi.spyOn(application.get('ToastService'), 'error')
  await edit('Logo')
  await userEvent.keyboard('New')
  await server.doElsewhere(store.entry({ listId, uuid: 'Logo' }).deprecate({}))
  await expect.poll(async () => (await store.entry({ listId, uuid: 'Logo' }).load()).deprecated_at).toBeTruthy()
  await userEvent.keyboard('{Enter}')
  await expect
    .poll(() => toast.mock.calls.map(([title, options]) => [title, options?.message]))
    .toEqual([[text('CONTROLS.ARCHIVED_MEANWHILE'), 'New']])
  expect((await stored('Logo')).title_text).toBe('New')
  const { toasts$ } = application.get('ToastService')
  expect(peek(toasts$)).toHaveLength(1)
  await server.doElsewhere(store.entry({ listId, uuid: 'Logo' }).restore({}))
  await expect.poll(() => peek(toasts$)).toEqual([])
})

test('by the keyboard alone: walk, type over a number, tick a box, and add an entry at the end', async () => {
  const { place, stored, titles, where, editor } = await open()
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
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag'])
  expect([(await stored('Label')).hours_number, (await stored('Box')).ok_checked]).toEqual([7.5, true])
  await userEvent.keyboard('{Control>}{Home}{/Control}')
  await expect.poll(where).toBe('Logo title')
})

test('the key for menus opens that of the selected entry, and a press beside the entries does not', async () => {
  const { place, where } = await open()
  place.querySelector<HTMLElement>('.tavrik-cell-editor > input')?.focus()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await expect.poll(where).toBe('Label title')
  const isFree = place
    .querySelector('[role=columnheader]')
    ?.parentElement?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  expect(isFree).toBe(true)
  // What browsers make of that key.
  document.activeElement?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  await expect.element(page.getByRole('dialog', { name: 'Label' })).toBeVisible()
})

test('the menu of a group closes all groups, not for others who use the view, and opens them again', async () => {
  const { view, place } = await open()
  view.extendSettings({ groupBy: ['hours'] })
  const groups = () => [...place.querySelectorAll<HTMLElement>('.ui-table__row--group')]
  const states = () => groups().map(group => group.querySelector('[aria-expanded]')?.ariaExpanded)
  await expect.poll(states).toEqual(['true', 'true', 'true'])
  const choose = async (name: string) => {
    await userEvent.click(groups()[0]?.querySelector('[role=gridcell]') as HTMLElement, { button: 'right' })
    await userEvent.click(page.getByRole('menuitem', { name }))
    // A menu that fades out has the same items as the next.
    await expect.poll(() => page.getByRole('menuitem').elements()).toEqual([])
  }
  await choose('Close all')
  await expect.poll(states).toEqual(['false', 'false', 'false'])
  expect(peek(view.settings$)).not.toHaveProperty('collapsedGroupKeys')
  await choose('Open all')
  await expect.poll(states).toEqual(['true', 'true', 'true'])
})

test('whoever hides a field in a view that everybody has hears so once, and can take it back', async () => {
  const { application, view, place } = await open()
  Object.assign(view, { isPublic: true })
  // As the page around it does: what is taken back comes from the store.
  onTestFinished(view.onChange(() => {}))
  const headers = () => [...place.querySelectorAll<HTMLElement>('[data-header]')].map(each => each.dataset.header)
  const hide = async (uuid: string) => {
    await userEvent.click(place.querySelector(`[data-header="${uuid}"] button`) as Element)
    await userEvent.click(page.getByRole('menuitem', { name: 'Hide this field' }))
    await expect.poll(headers).not.toContain(uuid)
    // A menu that fades out has the same items as the next.
    await expect.poll(() => page.getByRole('menuitem').elements()).toEqual([])
  }
  await hide('hours')
  await hide('due')
  const { toasts$ } = application.get('ToastService')
  const told = peek(toasts$).filter(({ title }) => title?.includes('for everybody'))
  expect(told).toHaveLength(1)
  told[0]?.onCustomButtonClicked?.(new MouseEvent('click'), told[0])
  await expect.poll(headers).toContain('hours')
})

/** Presses the button above a table that is grouped by hours. New entries have the usual ones, if there are any. */
async function createInGroups(folded: string[], usual?: number, worksAt?: string) {
  const create = vi.fn<(create: () => void) => () => void>(() => () => {})
  const { store } = await openTestPage({})
  const { commands } = makeTestContext({} as Pick<ListViewContext, 'view'>, store)
  const given = { commands: { ...commands, onCreateEntry: create } }
  const hours = aField('Number', 'hours', usual ? { businessData: { number: usual } } : {})
  const fields = [...elements.slice(0, 1), hours]
  const opened = await open(['Logo', 'Label'], fields, { hours_number: 2 }, given)
  opened.view.extendSettings({ groupBy: ['hours'], collapsedGroupKeys: folded })
  await expect.poll(() => opened.place.querySelectorAll('.ui-table__row--group').length).toBe(1)
  // Where somebody has worked last decides nothing.
  if (worksAt) await opened.edit(worksAt)
  create.mock.lastCall?.[0]()
  return opened
}

test.each([
  ['of their own, which comes with them', [], undefined],
  ['that is there', [], 2],
  ['that is folded', ['root-group-hours-2'], 2],
])('new entries are typed into the group %s', async (_state, folded, usual) => {
  const { editor, store } = await createInGroups(folded, usual, folded.length ? undefined : 'Logo')
  await expect.poll(() => document.activeElement === editor()).toBe(true)
  await userEvent.keyboard('Box{Enter}')
  const stored = async () => (await store.entries({ listId }).load()) as EntryValues[]
  const hoursOfBox = async () =>
    (await stored()).flatMap(entry => (entry.title_text === 'Box' ? [entry.hours_number ?? null] : []))
  await expect.poll(hoursOfBox).toEqual([usual ?? null])
  expect(await stored()).toHaveLength(3)
})

test('rows that leave the filter by a tick stay until the next ones are ticked, which would move below the pointer', async () => {
  const paid = aField('Checkbox', 'paid')
  const terms = [{ elementId: paid.id as number, checked: 'notSelected' as const }]
  const filterTree$ = ObservableValue({ AND: { TERMS: terms } })
  const { cell, stored } = await open(['Clara', 'Noah', 'Ben'], [...elements.slice(0, 1), paid], {}, { filterTree$ })
  const boxOf = (name: string) => cell(name, 'paid').querySelector('input') as HTMLInputElement
  const { x, y } = boxOf('Noah').getBoundingClientRect()
  boxOf('Clara').click()
  await expect.poll(async () => (await stored('Clara')).paid_checked).toBe(true)
  await painted()
  expect(document.elementFromPoint(x + 5, y + 5)).toBe(boxOf('Noah'))
  boxOf('Noah').click()
  await expect.poll(() => cell('Noah', 'paid').checkVisibility({ visibilityProperty: true })).toBe(false)
  expect(cell('Ben', 'paid').checkVisibility({ visibilityProperty: true })).toBe(true)
})

test('a row that was just ticked keeps its place when a new entry comes in above', async () => {
  const names = Array.from({ length: 60 }, (_, index) => `Pupil ${index}`)
  const { cell, store, server } = await open(names, [...elements.slice(0, 1), aField('Checkbox', 'present')])
  const boxOf = (name: string) => cell(name, 'present').querySelector('input') as HTMLInputElement
  boxOf('Pupil 2').click()
  const top = () => Math.round(boxOf('Pupil 3').getBoundingClientRect().top)
  const before = top()
  const values = { title_text: 'Tom Uhl', sortOrder: 0.5 } as EntryValues
  await server.doElsewhere(store.entry({ listId, uuid: 'Tom Uhl' }).create(values))
  await expect.poll(() => cell('Tom Uhl')).not.toBeNull()
  expect(top()).toBe(before)
})

test('what others do moves neither the row that somebody edits nor what is typed there', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `Task ${index}`)
  const { place, edit, editor, store, server, stored } = await open(names)
  const grid = place.querySelector('[role=grid]') as HTMLElement
  grid.scrollTop = 3000
  await expect.poll(() => place.querySelector('[entry-uuid="Task 90"]')).not.toBeNull()
  await edit('Task 90')
  await userEvent.keyboard('Half a sen')
  const top = () => Math.round(editor()?.getBoundingClientRect().top ?? 0)
  const before = top()
  const edited = store.entry({ listId, uuid: 'Task 90' })
  await server.doElsewhere(store.entries({ listId }).deprecate({ listEntryUuids: names.slice(0, 20) }))
  await server.doElsewhere(edited.reorder({ beforeAnchorUuid: 'Task 50' }))
  await server.doElsewhere(edited.deprecate())
  await painted()
  expect([top(), editor()?.value, document.activeElement === editor()]).toEqual([before, 'Half a sen', true])
  await userEvent.keyboard('tence{Enter}')
  await expect.poll(async () => (await stored('Task 90')).title_text).toBe('Half a sentence')
})

test('a text that could not be saved stays readable, and can be saved again', async () => {
  const { edit, fillDisk, application, stored } = await open()
  fillDisk(true)
  await edit('Logo')
  await userEvent.keyboard('Hard work{Enter}')
  const findToast = () => peek(application.get('ToastService').toasts$).find(({ message }) => message === 'Hard work')
  await expect.poll(findToast).toBeDefined()
  fillDisk(false)
  findToast()?.onCustomButtonClicked?.(new MouseEvent('click'), findToast() as never)
  await expect.poll(async () => (await stored('Logo')).title_text).toBe('Hard work')
  // Its value is there by now, whoever saved it.
  await expect.poll(findToast).toBeUndefined()
})

test('a wrong number is kept until it is put right', async () => {
  const { edit, editor, stored } = await open()
  await edit('Logo', 'hours')
  await userEvent.keyboard('1..2{Enter}')
  expect([editor()?.value, editor()?.ariaInvalid]).toEqual(['1..2', 'true'])
  await userEvent.keyboard('{Backspace}{Backspace}5{Enter}')
  await expect.poll(async () => (await stored('Logo')).hours_number).toBe(1.5)
})

test('what is typed without a pause down a column and into new entries is all there, each text in its row', async () => {
  const { edit, titles } = await open()
  await edit('Logo')
  const words = Array.from({ length: 12 }, (_, index) => `Word ${index}`)
  await userEvent.keyboard(`${words.join('{Enter}')}{Enter}`)
  await expect.poll(titles).toEqual(words)
})

test('new entries are filled in along their rows without a pause', async () => {
  const { edit, titles, store } = await open()
  await edit('Box')
  await userEvent.keyboard('{Enter}Bag{Tab}7{Enter}Hat{Tab}8{Tab}{Tab}{Tab}Pen{Enter}')
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Hat', 'Pen'])
  const hours = async () => {
    const held = (await store.entries({ listId }).load()) as EntryValues[]
    return Object.fromEntries(held.map(entry => [entry.title_text, entry.hours_number]))
  }
  await expect.poll(hours).toMatchObject({ Bag: 7, Hat: 8 })
})

test('whoever presses another cell of the line in which they have begun an entry goes on in that entry', async () => {
  const { place, titles, store } = await open()
  const press = (column: string) => {
    const cell = place.querySelector(`[data-action=add][data-column="${column}"]`) as HTMLElement
    return userEvent.click(cell)
  }
  await press('title')
  await userEvent.keyboard('Bag')
  await press('hours')
  await userEvent.keyboard('7{Enter}')
  await press('title')
  await userEvent.keyboard('Hat')
  await press('ok')
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Hat'])
  const others = async () => ((await store.entries({ listId }).load()) as EntryValues[]).slice(3)
  await expect.poll(others).toMatchObject([{ hours_number: 7 }, { ok_checked: true }])
})

test('Enter leads down the column from an entry that was new a while ago', async () => {
  const { edit, cell, titles, store, server } = await open()
  await edit('Box')
  await userEvent.keyboard('{Enter}Bag{Tab}7{Tab}')
  await expect.poll(titles).toContain('Bag')
  await server.doElsewhere(store.entry({ listId, uuid: 'Late' }).create({ title_text: 'Late', sortOrder: 'highest' }))
  await expect.poll(() => cell('Late')).not.toBeNull()
  const held = (await store.entries({ listId }).load()) as (EntryValues & { uuid: string })[]
  const bag = held.find(entry => entry.title_text === 'Bag')?.uuid as string
  await edit('Logo', 'hours')
  await edit(bag, 'hours')
  await userEvent.keyboard('8{Enter}9{Enter}')
  await expect
    .poll(async () => ((await store.entry({ listId, uuid: 'Late' }).load()) as EntryValues).hours_number)
    .toBe(9)
  expect(await titles()).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Late'])
})

test('Enter behind a box that was ticked leads on to the next new entry, and to the box below', async () => {
  const { edit, stored, titles, store } = await open(undefined, elements.slice(0, 3))
  await edit('Box')
  await userEvent.keyboard('{Enter}Bag{Tab}{Tab} {Enter}Red hat{Enter}')
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Red hat'])
  await expect
    .poll(() => store.entries({ listId }).load())
    .toContainEqual(expect.objectContaining({ title_text: 'Bag', ok_checked: true }))
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Tab} {Enter} {Enter}')
  await expect.poll(async () => (await stored('Label')).ok_checked).toBe(true)
  expect((await stored('Logo')).ok_checked).toBe(true)
})

test('Tab after the Enter that took a date goes on in the same new entry', async () => {
  const { edit, titles, store } = await open(undefined, [...elements, aField('Number', 'price')])
  await edit('Box')
  await userEvent.keyboard('{Enter}Bag{Tab}7{Tab}{Tab}')
  await expect.poll(titles).toContain('Bag')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('1/9/2027{Enter}')
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog')).toBeNull()
  await userEvent.keyboard('{Tab}12{Tab}Hat{Enter}')
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Hat'])
  expect(await store.entries({ listId }).load()).toContainEqual(
    expect.objectContaining({ title_text: 'Bag', hours_number: 7, price_number: 12 }),
  )
})

test('Tab shows the next field of a new entry, also where the table was scrolled away from it', async () => {
  const numbers = ['a', 'b', 'c', 'd', 'e'].map(uuid => aField('Number', uuid))
  const { place, edit } = await open(undefined, [...elements, ...numbers])
  const grid = place.querySelector('[role=grid]') as HTMLElement
  await edit('Box')
  await userEvent.keyboard('{Enter}Bag')
  grid.scrollLeft = grid.scrollWidth
  await painted()
  await userEvent.keyboard('{Tab}')
  const selected = () => place.querySelector('[role=gridcell][aria-selected=true][data-column=hours]')
  await expect
    .poll(() => selected()?.getBoundingClientRect().left ?? -1)
    .toBeGreaterThanOrEqual(grid.getBoundingClientRect().left)
})

test('an input method can begin on a cell that is only selected', async () => {
  const { edit, editor, stored, place } = await open()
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
  await expect.poll(async () => (await stored('Label')).title_text).toBe('日本')
})

test('an input method puts a label together before its dialog takes the focus', async () => {
  const stage = taskFields.find(({ uuid }) => uuid === 'stage') as (typeof taskFields)[number]
  const single = { ...stage, elementData: { ...stage.elementData, multiple: false } }
  const { cell, place, stored } = await open(['Logo'], [...elements, single])
  const field = place.querySelector('.tavrik-cell-editor > input') as HTMLInputElement
  const search = () => document.querySelector<HTMLInputElement>('tavrik-ui-dialog [role=combobox]')
  const where = () => [document.activeElement === field, search()]
  await userEvent.click(cell('Logo', 'stage'))
  await expect.poll(() => document.activeElement === search()).toBe(true)
  await userEvent.keyboard('{Escape}')
  await expect.poll(where).toEqual([true, null])
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  for (const value of ['d', 'do', 'doing']) {
    field.value = value
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }))
    await painted()
    expect(where()).toEqual([true, null])
  }
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  await expect.poll(() => search()?.value).toBe('doing')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => stored('Logo')).toMatchObject({ stage_categories: [2] })
})

test('a wrong number keeps its field, whatever is pressed meanwhile', async () => {
  const { edit, editor, cell, stored, where } = await open()
  await edit('Logo', 'hours')
  await userEvent.keyboard('1..2')
  await userEvent.click(cell('Box'))
  expect([editor()?.value, document.activeElement === editor(), where()]).toEqual(['1..2', true, 'Logo hours'])
  await userEvent.keyboard('{Escape}')
  await userEvent.click(cell('Box'))
  await userEvent.keyboard('Crate{Enter}')
  await expect.poll(async () => (await stored('Box')).title_text).toBe('Crate')
  expect((await stored('Logo')).hours_number).toBe(1)
})

test('a refused date keeps its dialog at its cell', async () => {
  const { cell, stored, where } = await open()
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input')
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  await userEvent.keyboard('soon')
  const pressElsewhere = () => {
    cell('Box').click()
    return field()?.ariaInvalid
  }
  // Right after it has opened, presses are none of its business.
  await expect.poll(pressElsewhere).toBe('true')
  expect(where()).toBe('Logo due')
  field()?.focus()
  field()?.select()
  await userEvent.keyboard('12/31/2030{Enter}')
  await expect.poll(async () => (await stored('Logo')).due_date).toBe('2030-12-31')
  await expect.poll(field).toBeNull()
  cell('Box').click()
  await expect.poll(where).toBe('Box title')
})

test('a date typed without a pause is saved, and its dialog closes', async () => {
  const { edit, stored } = await open()
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Tab}{Tab}1/9/2027{Enter}')
  await expect.poll(async () => (await stored('Logo')).due_date).toMatch('2027')
  await expect.poll(() => page.getByRole('dialog').elements()).toEqual([])
})

test('Enter leads from a date to the one below, as it does from a number', async () => {
  const { cell, stored, where } = await open()
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('1/9/2027{Enter}')
  await expect.poll(where).toBe('Label due')
  await userEvent.keyboard('2/9/2027{Enter}')
  await expect.poll(async () => (await stored('Label')).due_date).toMatch('2027-02-09')
  expect((await stored('Logo')).due_date).toMatch('2027-01-09')
})

test('Tab behind an Escape that came before the dialog leaves the cells open to what is typed next', async () => {
  const { cell, stored } = await open()
  // In one step: the dialog opens sooner than a second command of the test would come.
  cell('Logo', 'due').click()
  for (const key of ['Escape', 'Tab']) pressKey(document.activeElement as Element, key)
  const typeElsewhere = async () => {
    cell('Box', 'hours').click()
    await userEvent.keyboard('7{Enter}')
    return (await stored('Box')).hours_number
  }
  await expect.poll(typeElsewhere).toBe(7)
})

test('a date is typed also by whoever slowly presses its cell twice', async () => {
  const { cell, stored } = await open()
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  const { left, top } = cell('Logo', 'due').getBoundingClientRect()
  const above = document.elementFromPoint(left + 5, top + 5) as Element
  const { left: aboveLeft, top: aboveTop } = above.getBoundingClientRect()
  await userEvent.click(above, { position: { x: left + 5 - aboveLeft, y: top + 5 - aboveTop } })
  await userEvent.keyboard('1/9/2027{Enter}')
  await expect.poll(async () => (await stored('Logo')).due_date).toMatch('2027-01-09')
})

test('Tab leads from a date to the next cell, and today counts once somebody has chosen it', async () => {
  const { edit, stored, where, cell } = await open(undefined, [...elements, aField('Number', 'cost')])
  const dueOf = async (name: string) => (await stored(name)).due_date
  const hasCalendar = () => document.querySelector('[aria-current=date]') !== null
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Tab}{Tab}1/9/2027 8am{Tab}7{Tab}')
  await expect.poll(async () => (await stored('Logo')).cost_number).toBe(7)
  expect(await dueOf('Logo')).toMatch('2027-01-09')
  await userEvent.click(cell('Label', 'due'))
  await expect.poll(hasCalendar).toBe(true)
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Label cost')
  await expect.poll(hasCalendar).toBe(false)
  await userEvent.click(cell('Box', 'due'))
  await expect.poll(hasCalendar).toBe(true)
  await userEvent.click(document.querySelector('[aria-current=date]') as Element)
  const pressElsewhere = () => {
    document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    document.body.click()
    return hasCalendar()
  }
  // Right after it has opened, presses are none of its business.
  await expect.poll(pressElsewhere).toBe(false)
  await expect.poll(() => dueOf('Box')).toBeTruthy()
  expect(await dueOf('Label')).toBeFalsy()
})

test.each([
  ['before its dialog is there', false],
  ['once its dialog stands', true],
])('Tab leads from a formatted text to the next cell, %s', async (_when, isWaited) => {
  const notes = aField('Textfield', 'notes', { businessData: { textType: 'html' } })
  const fields = [...elements.slice(0, 1), notes, ...elements.slice(1, 2)]
  const { edit, stored } = await open(undefined, fields, {
    notes_text: '',
    notes_textType: 'html',
  } as Partial<ListEntry>)
  await edit('Logo')
  await userEvent.keyboard('{Tab}Shelf')
  if (isWaited) await expect.poll(() => document.activeElement?.textContent).toBe('Shelf')
  await userEvent.keyboard('{Tab}7{Tab}')
  await expect.poll(async () => (await stored('Logo')).hours_number).toBe(7)
  expect((await stored('Logo')).notes_text).toMatch(/^<p>Shelf<\/p>$|^Shelf$/)
})

test('labels without room are counted, and named under the pointer', async () => {
  const names = ['Milk', 'Egg', 'Nuts', 'Sulphites']
  const labels = names.map((name, index) => ({ id: index + 1, uuid: name, name, colorHex: '#439ba1' }))
  const allergens = aField('Categories', 'allergens', { elementData: { multiple: true, predefinedCategories: labels } })
  const { cell } = await open(undefined, [...elements.slice(0, 1), allergens], {
    allergens_categories: [1, 2, 3, 4],
    allergens_categories_sort: labels,
  } as Partial<ListEntry>)
  const shown = [...cell('Logo', 'allergens').children].filter(element => element.checkVisibility())
  expect(shown.map(({ textContent }) => textContent)).toEqual(['Milk', 'Egg', '+2'])
  expect(shown.at(-1)?.getAttribute('title')).toBe('Nuts, Sulphites')
})

test('Tab leads from a label that was just chosen to the next cell', async () => {
  const place = aField('Categories', 'place', {
    elementData: {
      multiple: true,
      predefinedCategories: ['Attic', 'Cellar'].map((name, index) => ({
        id: index + 1,
        uuid: name,
        name,
        colorHex: '#439ba1',
      })),
    },
  })
  const { edit, stored, where } = await open(undefined, [...elements.slice(0, 1), place, ...elements.slice(1, 2)])
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo place')
  await userEvent.keyboard('cel')
  await expect.poll(() => page.getByRole('option').elements()[0]?.textContent).toBe('Cellar')
  await userEvent.keyboard('{Enter}{Tab}7{Tab}')
  await expect.poll(async () => (await stored('Logo')).hours_number).toBe(7)
  expect((await stored('Logo')).place_categories).toEqual([2])
})

test.each([
  ['at once', false],
  ['once its dialog stands', true],
])(
  'what is typed %s behind the name of nobody stands beside it, and makes no entry of both',
  async (_when, isWaited) => {
    const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
    const { edit, stored, where } = await open(undefined, [...elements.slice(0, 1), tenant, ...elements.slice(1, 2)])
    await edit('Logo')
    await userEvent.keyboard('{Tab}')
    await expect.poll(where).toBe('Logo tenant')
    const search = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog [role=combobox]')
    await userEvent.keyboard('Attic')
    if (isWaited) await expect.poll(() => document.activeElement === search() && search()?.value).toBe('Attic')
    await userEvent.keyboard('{Tab}7{Tab}8{Enter}')
    await expect.poll(() => search()?.value).toBe('Attic 7 8')
    await painted()
    expect(search()?.value).toBe('Attic 7 8')
    expect(await stored('Logo')).toMatchObject({ hours_number: 1 })
  },
)

const paste = (text: string) => {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  ;(document.activeElement as Element).dispatchEvent(event)
}

test('lines pasted into the entry that began a group of its own are entries, too', async () => {
  const { editor, store, titles } = await createInGroups([], undefined)
  await expect.poll(() => document.activeElement === editor()).toBe(true)
  paste('Bag\t7\nLid\t8\nPen\t2')
  await userEvent.click(page.getByRole('button', { name: /^Add 3/ }))
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Bag', 'Lid', 'Pen'])
  const entries = (await store.entries({ listId }).load()) as EntryValues[]
  expect(entries.map(({ title_text, hours_number }) => `${title_text} ${hours_number}`).sort()).toEqual([
    'Bag 7',
    'Label 2',
    'Lid 8',
    'Logo 2',
    'Pen 2',
  ])
})

test('a new entry has nothing of its group where something else was pasted that the field can’t hold', async () => {
  const { place, view, edit, where, store, titles } = await open(['Logo', 'Label'], elements.slice(0, 2), {
    hours_number: 2,
  })
  view.extendSettings({ groupBy: ['hours'] })
  await expect.poll(() => place.querySelectorAll('.ui-table__row--group').length).toBe(1)
  await edit('Label')
  await userEvent.keyboard('{Enter}')
  await expect.poll(where).toMatch(/^(?!Logo|Label).* title$/)
  paste('Bag\nLid\tmany')
  await userEvent.click(page.getByRole('button', { name: /^Add 2/ }))
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Bag', 'Lid'])
  const entries = (await store.entries({ listId }).load()) as EntryValues[]
  expect(entries.map(({ hours_number }) => hours_number ?? null)).toEqual([2, 2, 2, null])
})

test('a dialog without a field for a text takes none that is pasted, and its buttons are pressed by keys', async () => {
  const { edit, where } = await open(undefined, [...elements.slice(0, 2), aField('Dependencies', 'before')])
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo before')
  paste('Nothing such')
  await expect.poll(() => document.body.textContent).toContain('Nothing such')
  expect(page.getByRole('dialog').elements()).toEqual([])
  await userEvent.keyboard('{Enter}')
  const button = page.getByRole('button', { name: 'Waits for' })
  await expect.element(button).toBeVisible()
  while (document.activeElement !== button.element()) await userEvent.tab()
  const press = vi.fn((event: Event) => event.stopImmediatePropagation())
  // What it opens would come up over the next test.
  button.element().addEventListener('click', press, { capture: true })
  await userEvent.keyboard(' ')
  expect(press).toHaveBeenCalledOnce()
})

test('cells of a spreadsheet fill fields and entries from the selected one on, or make new ones, each with one undo', async () => {
  const { store, edit, stored, titles, place, where } = await open()
  await edit('Label')
  paste('Tag\t\tx\t12/30/2031 14:30\nCarton\tmany\n')
  await expect.poll(titles).toEqual(['Logo', 'Tag', 'Carton'])
  expect(await stored('Label')).toMatchObject({
    // An empty cell is copied, too.
    hours_number: null,
    ok_checked: true,
    due_date: '2031-12-30T13:30:00.000Z',
  })
  expect((await stored('Box')).hours_number).toBe(3)
  await expect.poll(() => document.body.textContent).toContain('many')
  await store.undo()
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box'])

  // The table shows it a moment after the store has it: keys that come before may go to rows that are leaving.
  await expect.poll(() => [place.textContent?.includes('Carton'), where()]).toEqual([false, 'Label title'])
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  // Below the last entry: where it is pasted too early, it goes into entries that are there.
  await expect.poll(where).toMatch(/^(?!Label|Box).* title$/)
  paste('Bag\t7\nLid\t8')
  await userEvent.click(page.getByRole('button', { name: /^Add 2/ }))
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box', 'Bag', 'Lid'])
  await expect.poll(() => place.textContent).toContain('Lid')
  await store.undo()
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box'])
})

test('marked cells take in no entry that comes to lie between them: the next paste would change it', async () => {
  const { place, edit, server, store, where } = await open(['Logo', 'Label', 'Box', 'Bag'])
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Escape}{Shift>}{ArrowDown}{/Shift}')
  const marked = () => place.querySelectorAll('[role=gridcell][aria-selected=true]').length
  await expect.poll(marked).toBe(2)
  const entry = (await store.entry({ listId, uuid: 'Label' }).load()) as ListEntry
  await server.change(step => step.set('LIST_ENTRY', { listId, uuid: 'Label' }, { ...entry, sortOrder: 9 }))
  await expect.poll(marked).toBe(1)
  expect(where()).toBe('Logo hours')
})

test('a pasted number that its field can only hold in part is named, with the reason', async () => {
  const whole = { elementData: { format: { name: 'integer' } } }
  const fields = elements.map(field => (field.uuid === 'hours' ? { ...field, ...whole } : field))
  const { application, edit, stored } = await open(undefined, fields as typeof elements)
  await edit('Logo', 'hours')
  paste('7.5\n8')
  await expect.poll(async () => (await stored('Label')).hours_number).toBe(8)
  expect((await stored('Logo')).hours_number).toBe(7)
  const told = () => peek(application.get('ToastService').toasts$).map(({ title, message }) => [title, message])
  await expect.poll(told).toEqual([[text('CONTROLS.NUMBER.ONLY_WHOLE'), '7.5']])
})

test('what a paste leaves out is named until that is typed, pasted once more, or the paste is taken back', async () => {
  const { application, store, edit, stored, titles } = await open()
  const told = () => peek(application.get('ToastService').toasts$).map(({ message }) => message)
  const pasteInto = async (name: string, cells: string) => {
    await edit(name)
    paste(cells)
  }
  await pasteInto('Logo', 'Tag\tmany\nCarton\tfew')
  await expect.poll(told).toEqual(['many · few'])
  await store.undo()
  await expect.poll(titles).toEqual(['Logo', 'Label', 'Box'])
  await expect.poll(told).toEqual([])

  await pasteInto('Logo', 'Tag\tmany')
  await expect.poll(told).toEqual(['many'])
  // Another value of the same entry says nothing of it.
  await edit('Logo')
  await userEvent.keyboard('Tags{Tab}')
  await expect.poll(async () => (await stored('Logo')).title_text).toBe('Tags')
  expect(told()).toEqual(['many'])
  await userEvent.keyboard('12{Enter}')
  await expect.poll(told).toEqual([])

  // So it is with new entries.
  await pasteInto('Box', 'Lid')
  await userEvent.keyboard('{Escape}{ArrowDown}')
  paste('Bag\tmuch\nCan\tlittle')
  await userEvent.click(page.getByRole('button', { name: /^Add 2/ }))
  await expect.poll(told).toEqual(['much · little'])
  await store.undo()
  await expect.poll(told).toEqual([])

  await pasteInto('Box', 'Lid\tnone')
  await expect.poll(told).toEqual(['none'])
  await pasteInto('Box', 'Lid\tnone\tx')
  await expect.poll(async () => (await stored('Box')).ok_checked).toBe(true)
  await expect.poll(told).toEqual(['none'])
})

test('a column of dates fills the rows below the date that was pressed, whose dialog stands open', async () => {
  const { cell, stored } = await open()
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input')
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  paste('12/30/2031\n01/02/2032\n')
  await expect.poll(async () => (await stored('Label')).due_date).toBe('2032-01-02')
  expect((await stored('Logo')).due_date).toBe('2031-12-30')
  await expect.poll(field).toBeNull()

  // What somebody has typed there is what they are at.
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  await userEvent.keyboard('1')
  paste('12/30/2033\n01/02/2034\n')
  await userEvent.keyboard('{Escape}')
  await expect.poll(field).toBeNull()
  expect((await stored('Logo')).due_date).toBe('2031-12-30')
})

test('no dialog comes up over dates that were pasted while it was being fetched, and the next press opens one', async () => {
  const { application, cell, edit, stored, where } = await open()
  const { isOpening$ } = application.get('TavrikUiDialogService')
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input')
  await edit('Logo', 'hours')
  await userEvent.keyboard('{Escape}{ArrowRight}{ArrowRight}')
  await expect.poll(where).toBe('Logo due')
  pressKey(document.activeElement as Element, 'Enter')
  expect(peek(isOpening$)).toBe(true)
  paste('12/30/2031\n01/02/2032\n')
  await expect.poll(async () => (await stored('Label')).due_date).toBe('2032-01-02')
  await expect.poll(() => peek(isOpening$)).toBe(false)
  await painted()
  expect(field()).toBeNull()

  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  expect(field()?.value).toBe('12/30/2031')
})

test('a column of names links the entries below the reference that was pressed, whose search stands open', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { cell, stored } = await open(undefined, [...elements.slice(0, 1), tenant])
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input')
  await userEvent.click(cell('Logo', 'tenant'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  paste('Box\nLogo\n')
  await expect.poll(async () => (await stored('Label')).tenant_references).toEqual(['Logo'])
  expect((await stored('Logo')).tenant_references).toEqual(['Box'])
  await expect.poll(() => page.getByRole('dialog').elements()).toEqual([])
})

test('whoever corrects a press at once pastes nothing into the column that they left', async () => {
  const { cell, edit, stored } = await open()
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input')
  const dates = async () => [(await stored('Logo')).due_date, (await stored('Label')).due_date]
  const before = await dates()
  await userEvent.click(cell('Logo', 'due'))
  await expect.poll(() => field() !== null && document.activeElement === field()).toBe(true)
  await userEvent.click(cell('Label', 'hours'))
  paste('12/30/2031\n01/02/2032\n')
  await userEvent.keyboard('{Escape}')
  await expect.poll(field).toBeNull()
  await edit('Box', 'hours')
  await userEvent.keyboard('9{Enter}')
  await expect.poll(async () => (await stored('Box')).hours_number).toBe(9)
  expect(await dates()).toEqual(before)
})

test('pasted names link the entries that are called so, and those of nobody or of several are named', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { store, edit, stored, where } = await open(
    ['Logo', 'Label', 'Twin', 'twin', 'Berg, Anna'],
    [...elements.slice(0, 1), tenant],
  )
  const linked = () => Promise.all(['Logo', 'Label', 'Twin'].map(async name => (await stored(name)).tenant_references))
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo tenant')
  paste('berg, anna\nlogo, Label\nTwin\nLogo, Nobody')
  await expect.poll(linked).toEqual([['Berg, Anna'], ['Logo', 'Label'], undefined])
  await expect.poll(() => document.body.textContent).toContain('Twin · Logo, Nobody')
  await store.undo()
  await expect.poll(async () => (await linked()).map(uuids => uuids ?? [])).toEqual([[], [], []])
  // A single one, too, instead of opening the picker with it.
  paste('Label')
  await expect.poll(async () => (await linked())[0]).toEqual(['Label'])
  expect(page.getByRole('dialog').elements()).toEqual([])
})

test('more than a thousand lines are new entries at once, in their order, which one undo takes back', async () => {
  const { store, place, where } = await open(['Logo'])
  const held = async () => {
    const orderBy = [{ column: 'sortOrder', direction: 'asc' }] as const
    const entries = await store.entries({ listId }).load({ orderBy, limit: 5000 })
    return entries.map(entry => [(entry as EntryValues).title_text, (entry as EntryValues).hours_number])
  }
  place.querySelector<HTMLElement>('.tavrik-cell-editor > input')?.focus()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await expect.poll(where).toMatch(/^(?!Logo).* title$/)
  const rows = Array.from({ length: 1200 }, (_, index) => [`Row ${index}`, index])
  paste(rows.map(row => row.join('\t')).join('\n'))
  await userEvent.click(page.getByRole('button', { name: /^Add 1,200/ }))
  await expect.poll(held).toEqual([['Logo', 1], ...rows])
  expect(store.getQueue().length).toBeLessThan(50)
  await expect.poll(() => place.querySelector('[role=grid]')?.getAttribute('aria-rowcount')).toBe('1204')
  await store.undo()
  await expect.poll(held).toEqual([['Logo', 1]])
  await store.redo()
  await expect.poll(held).toEqual([['Logo', 1], ...rows])
})

test('Delete on a cell asks before its whole entry goes', async () => {
  const { application, cell, where, place } = await open()
  const archive = vi.spyOn(application.get('BulkOperationService'), 'deprecateSelectedListEntries').mockResolvedValue()
  await userEvent.click(cell('Label', 'hours'))
  await userEvent.keyboard('{Escape}')
  await expect.poll(where).toBe('Label hours')
  const question = page.getByRole('alertdialog')
  for (const [answer, calls] of [
    [text('BUTTONS.CANCEL'), 0],
    [/^Archive/, 1],
  ] as const) {
    await userEvent.keyboard('{Delete}')
    await userEvent.click(question.getByRole('button', { name: answer }))
    await expect.poll(() => place.contains(document.activeElement)).toBe(true)
    await expect.poll(() => archive.mock.calls.length).toBe(calls)
    // It takes a moment to leave, with buttons of the same names as the next one.
    await expect.poll(() => question.elements()).toHaveLength(0)
  }
})

test('a category that is typed before its dialog is there is the one that Enter chooses', async () => {
  const stage = taskFields.find(({ uuid }) => uuid === 'stage') as (typeof taskFields)[number]
  const single = { ...stage, elementData: { ...stage.elementData, multiple: false } }
  const { cell, stored } = await open(['Logo'], [...elements, single])
  // In one step: the dialog opens sooner than a second command of the test would come.
  cell('Logo', 'stage').click()
  const pressEnter = () => {
    const enter = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true }
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', enter))
  }
  pressEnter()
  document.execCommand('insertText', false, 'doing')
  pressEnter()
  await expect.poll(() => stored('Logo')).toMatchObject({ stage_categories: [2] })
})

test('the value of a cell whose dialog a press has opened is copied: else the next paste brings something older', async () => {
  const stage = taskFields.find(({ uuid }) => uuid === 'stage') as (typeof taskFields)[number]
  const { cell, store } = await open(['Logo'], [...elements, stage])
  await store.dispatch(store.entry({ listId, uuid: 'Logo' }).update({ stage_categories: [2] }))
  let copied: string | undefined
  const note = ({ clipboardData }: ClipboardEvent) => {
    copied = clipboardData?.getData('text/plain')
  }
  addEventListener('copy', note)
  onTestFinished(() => removeEventListener('copy', note))
  await userEvent.click(cell('Logo', 'stage'))
  await expect.poll(() => document.activeElement?.role).toBe('combobox')
  await userEvent.keyboard('{Control>}c{/Control}')
  await expect.poll(() => copied).toBe('Doing')
  expect((document.activeElement as HTMLInputElement).value).toBe('')
})

test('entries are copied from one pressed cell into another, over the panels that show them', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { cell, store, stored } = await open(['Logo', 'Label', 'Box'], [...elements.slice(0, 1), tenant])
  for (const uuid of ['Logo', 'Label'])
    await store.dispatch(
      store.entry({ listId, uuid }).update({ tenant_references: [uuid === 'Logo' ? 'Box' : 'Logo'] }),
    )
  const clipboardData = new DataTransfer()
  const note = ({ clipboardData: written }: ClipboardEvent) => {
    for (const type of written?.types ?? []) clipboardData.setData(type, written?.getData(type) ?? '')
  }
  addEventListener('copy', note)
  onTestFinished(() => removeEventListener('copy', note))
  const press = async (name: string) => {
    await userEvent.click(cell(name, 'tenant'))
    await expect.poll(() => document.activeElement?.role).toBe('dialog')
  }
  await press('Logo')
  await userEvent.keyboard('{Control>}c{/Control}')
  await expect.poll(() => clipboardData.getData('text/plain')).toBe('Box')
  await userEvent.keyboard('{Escape}')
  await press('Label')
  // What holds early keys for the field of a dialog takes the focus by the press.
  const keys = { key: 'v', ctrlKey: true, bubbles: true, cancelable: true }
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', keys))
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(paste)
  await expect.poll(async () => (await stored('Label')).tenant_references).toEqual(['Box'])
})

test('a cell that is pressed, and opened once more by Enter before its dialog is there, keeps its category', async () => {
  const stage = taskFields.find(({ uuid }) => uuid === 'stage') as (typeof taskFields)[number]
  const { cell, store } = await open(['Logo'], [...elements, stage])
  await store.dispatch(store.entry({ listId, uuid: 'Logo' }).update({ stage_categories: [2] }))
  await expect.poll(() => cell('Logo', 'stage').textContent).toBe('Doing')
  // In one step: the dialog opens sooner than a second command of the test would come.
  const enter = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true }
  cell('Logo', 'stage').click()
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', enter))
  const findChosen = () =>
    [...document.querySelectorAll('[role=option][aria-selected=true]')].map(({ textContent }) => textContent)
  await expect.poll(() => document.querySelector('[role=option]')).not.toBeNull()
  await painted()
  expect(findChosen()).toEqual(['Doing'])
})

test('Tab leads from an entry that was just chosen to the next cell', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { edit, stored, where } = await open(undefined, [...elements.slice(0, 1), tenant, ...elements.slice(1, 2)])
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo tenant')
  await userEvent.keyboard('labe')
  await expect.poll(() => page.getByRole('option').elements()[0]?.textContent).toContain('Label')
  await userEvent.keyboard('{Enter}{Tab}7{Tab}')
  await expect.poll(async () => (await stored('Logo')).hours_number).toBe(7)
  expect((await stored('Logo')).tenant_references).toEqual(['Label'])
})

test.each(['References', 'Dependencies'] as const)(
  'a name that is typed over the panel of a pressed cell joins the entries there, in %s',
  async type => {
    const tenant = aField(type, 'tenant', { elementData: { childList: { id: listId } } })
    const { cell, store, stored } = await open(['Logo', 'Label', 'Box'], [...elements.slice(0, 1), tenant])
    await store.dispatch(store.entry({ listId, uuid: 'Logo' }).update({ tenant_references: ['Label'] }))
    await userEvent.click(cell('Logo', 'tenant'))
    await expect.poll(() => document.querySelector('.tavrik-element-control-dialog')?.textContent).toContain('Label')
    await userEvent.keyboard('box{Enter}')
    await expect.poll(async () => (await stored('Logo')).tenant_references).toEqual(['Label', 'Box'])
  },
)

test('a name that is typed while the panel of a pressed cell is on its way joins the entries there', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { cell, store, stored } = await open(['Logo', 'Label', 'Box'], [...elements.slice(0, 1), tenant])
  await store.dispatch(store.entry({ listId, uuid: 'Logo' }).update({ tenant_references: ['Label'] }))
  await userEvent.click(cell('Logo', 'title'))
  await userEvent.keyboard('{Escape}{ArrowRight}')
  pressKey(document.activeElement as Element, 'Enter')
  // As the browser does it.
  document.execCommand('insertText', false, 'box')
  await expect.poll(() => document.querySelector<HTMLInputElement>('[role=combobox]')?.value).toBe('box')
  await userEvent.keyboard('{Enter}')
  await expect.poll(async () => (await stored('Logo')).tenant_references).toEqual(['Label', 'Box'])
})

test('names that are typed one after the other into a cell for entries are all linked', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { edit, stored, where } = await open(['Logo', 'Label', 'Box'], [...elements.slice(0, 1), tenant])
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo tenant')
  await userEvent.keyboard('label{Enter}box{Enter}')
  await expect.poll(async () => (await stored('Logo')).tenant_references).toEqual(['Label', 'Box'])
})

test.each([
  ['Label', 'label', /^Label(?!.*Box)/],
  ['one that is made anew, and takes a while', 'crate', /“crate”/],
])('a name that is typed before the page has closed the search is linked behind %s', async (_case, first, found) => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { edit, stored, store, titles, where } = await open(['Logo', 'Label', 'Box'], [...elements.slice(0, 1), tenant])
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo tenant')
  await userEvent.keyboard(first)
  const offered = () =>
    page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent)
      .join()
  await expect.poll(offered).toMatch(found)
  const dispatch = store.dispatch.bind(store)
  const slow = vi.spyOn(store, 'dispatch').mockImplementation((async (...given: Parameters<typeof dispatch>) => {
    await new Promise(resolve => setTimeout(resolve, 600))
    return dispatch(...given)
  }) as never)
  onTestFinished(() => slow.mockRestore())
  const search = document.activeElement as Element
  for (const key of ['Enter', 'b', 'o', 'x', 'Enter'])
    if (pressKey(search, key) && key.length === 1) insertTextAtCaretPosition(key)
  await expect.poll(async () => (await stored('Logo')).tenant_references).toEqual([expect.any(String), 'Box'])
  expect((await titles()).sort()).toEqual([...(first === 'crate' ? ['crate'] : []), 'Logo', 'Label', 'Box'].sort())
})

test('an entry that is named while its dialog is still empty is linked, and Tab leads to the next cell', async () => {
  const tenant = aField('References', 'tenant', { elementData: { childList: { id: listId } } })
  const { edit, stored, where } = await open(undefined, [...elements.slice(0, 1), tenant, ...elements.slice(1, 2)])
  await edit('Logo')
  await userEvent.keyboard('{Tab}')
  await expect.poll(where).toBe('Logo tenant')
  const typeIntoBox = ({ target }: FocusEvent) => {
    if (!(target instanceof Element) || !target.matches('.tavrik-ui-dialog')) return
    document.removeEventListener('focusin', typeIntoBox)
    for (const key of ['a', 'b', 'e', 'l', 'Tab', '7', 'Enter'])
      if (pressKey(target, key) && key.length === 1) insertTextAtCaretPosition(key)
  }
  document.addEventListener('focusin', typeIntoBox)
  await userEvent.keyboard('L')
  await expect.poll(async () => (await stored('Logo')).hours_number).toBe(7)
  expect((await stored('Logo')).tenant_references).toEqual(['Label'])
})

test('a range that is selected with Shift keeps what was selected in it before, and the boxes say so', async () => {
  const names = ['Logo', 'Label', 'Box', 'Bag', 'Cup', 'Site']
  const { cell } = await open(names)
  const rows = () => names.map(name => cell(name).closest('[role=row]') as HTMLElement)
  const boxes = () => rows().map(row => row.querySelector('[data-action=select]') as HTMLInputElement)
  async function press(index: number, shiftKey: boolean, selected: string) {
    boxes()[index]?.dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey }))
    const marks = () => rows().map(row => (row.ariaSelected === 'true' ? 'x' : '-'))
    await expect.poll(() => marks().join('')).toBe(selected)
    expect(
      boxes()
        .map(box => (box.checked ? 'x' : '-'))
        .join(''),
    ).toBe(selected)
  }
  await press(2, false, '--x---')
  await press(0, false, 'x-x---')
  await press(4, true, 'xxxxx-')
  // Nothing is missing between the two: the press takes out.
  await press(3, true, 'xxx-x-')
  await press(0, false, '-xx-x-')
  await press(4, false, '-xx---')
  await press(4, false, '-xx-x-')
  await press(1, true, '-xxxx-')
})

test('paper has all columns of a wide table, with whole texts and numbers, and afterwards people find their place again', async () => {
  const amounts = Array.from({ length: 9 }, (_, index) => aField('Number', `amount${index}`))
  const notes = Array.from({ length: 12 }, (_, index) => aField('Textfield', `note${index}`))
  const values: EntryValues = Object.fromEntries([
    ...amounts.map(({ uuid }) => [`${uuid}_number`, 12_345_678]),
    ...notes.map(({ uuid }) => [`${uuid}_text`, 'Ask for the key at the Windmühlenstraße']),
  ])
  const { place } = await open(['Logo'], [...elements.slice(0, 1), ...amounts, ...notes], values)
  const grid = place.querySelector('[role=grid]') as HTMLElement
  const headers = () => [...grid.querySelectorAll<HTMLElement>('[data-header]')]
  grid.scrollLeft = 900
  await expect.poll(() => headers().some(({ dataset }) => dataset.header === 'note0')).toBe(true)
  const before = [grid.scrollLeft, headers().length]

  dispatchEvent(new Event('beforeprint'))
  // The browser waits for no frame.
  await Promise.resolve()
  expect(headers()).toHaveLength(22)
  onTestFinished(() => sendToBrowser('Emulation.setEmulatedMedia', { media: '' }))
  await sendToBrowser('Emulation.setEmulatedMedia', { media: 'print' })
  const start = grid.getBoundingClientRect().left
  const ends = headers().map(header => header.getBoundingClientRect().right - start)
  // One and a half times the width of an upright page, or of one that lies.
  expect(Math.max(...ends)).toBeLessThanOrEqual(matchMedia('(orientation: landscape)').matches ? 1440 : 1050)
  const isCut = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element) =>
    scrollWidth > clientWidth + 1 || scrollHeight > clientHeight + 1
  const cells = [...grid.querySelectorAll('[entry-uuid=Logo][data-column], [entry-uuid=Logo] .ui-truncate')]
  expect(cells.filter(isCut).map(cell => cell.outerHTML)).toEqual([])
  // Each stands below its heading.
  const endOf = (cell: Element) => Math.round(cell.getBoundingClientRect().right - start)
  expect([...grid.querySelectorAll('[entry-uuid=Logo][data-column]')].map(endOf)).toEqual(ends.map(Math.round))

  await sendToBrowser('Emulation.setEmulatedMedia', { media: '' })
  dispatchEvent(new Event('afterprint'))
  await expect.poll(() => [grid.scrollLeft, headers().length]).toEqual(before)
})
