import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue, pressKey } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import { aField, anEntry } from '#shared/entries/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { TableView } from './table-view'

const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Textfield', 'note'),
  aField('Number', 'net'),
  aField('Number', 'gross'),
  aField('Checkbox', 'paid'),
  aField('Checkbox', 'sent'),
  aField('Link', 'site'),
  aField('Textfield', 'letter', { businessData: { textType: 'html' } }),
  aField('Files', 'photos'),
]
const address = 'Harbour Street 5\n20457 Hamburg'

async function open() {
  const entries = [
    { title_text: 'Logo', note_text: address, net_number: 0.125, paid_checked: true },
    { title_text: 'Label', note_text: 'Ring twice' },
    { title_text: 'Box', note_text: 'None', net_number: 9, paid_checked: true },
  ].map((values, index) =>
    anEntry(values.title_text, {
      sortOrder: index + 1,
      gross_number: 99,
      sent_checked: true,
      site_link: 'https://a.example.org',
      ...values,
    } as Partial<ListEntry>),
  )
  const { application, store, show } = await openTestPage({ elements, entries })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', height: '300px', width: '1200px' }}>
      <TableView context={context} />
    </div>,
  )
  const where = () => {
    const cell = place.querySelector('[role=gridcell][aria-selected=true]')
    return `${cell?.getAttribute('entry-uuid')} ${cell?.getAttribute('data-column')}`
  }
  /** By keys from the title on: a press on some cells changes them. */
  async function select(name: string, column: string, rows = 1): Promise<void> {
    await expect.poll(() => place.querySelector(`[entry-uuid="${name}"][data-column=title]`)).not.toBeNull()
    await userEvent.click(place.querySelector(`[entry-uuid="${name}"][data-column=title]`) as Element)
    const steps = elements.findIndex(({ uuid }) => uuid === column)
    await userEvent.keyboard(`{Escape}${'{ArrowRight}'.repeat(steps)}`)
    await expect.poll(where).toBe(`${name} ${column}`)
    await userEvent.keyboard(`{Shift>}${'{ArrowDown}'.repeat(rows - 1)}{/Shift}`)
    await expect.poll(() => place.querySelectorAll('[role=gridcell][aria-selected=true]').length).toBe(rows)
  }
  function tell(type: 'copy' | 'paste', clipboardData: DataTransfer): DataTransfer {
    const event = new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(event)
    return clipboardData
  }
  const read = async (column: string) => {
    const held = await store.entries({ listId: 1 }).load({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] })
    return held.map(entry => Reflect.get(entry, column) || null)
  }
  const write = (uuid: string, values: EntryValues) => store.dispatch(store.entry({ listId: 1, uuid }).update(values))
  return { application, select, tell, read, write }
}

test('the lines of one copied text stay in one cell, and below it nothing changes', async () => {
  const { select, tell, read } = await open()
  await select('Logo', 'note')
  const copied = tell('copy', new DataTransfer())
  await select('Label', 'note')
  tell('paste', copied)
  await expect.poll(() => read('note_text')).toEqual([address, address, 'None'])

  // A field that holds no lines leaves the cells below alone, too.
  await select('Logo', 'site')
  tell('paste', copied)
  await expect.poll(async () => (await read('site_link'))[0]).not.toBe('https://a.example.org')
  expect((await read('site_link')).slice(1)).toEqual(['https://a.example.org', 'https://a.example.org'])

  // As from a mail, also where the text has been pressed and is about to be changed.
  const pasted = new DataTransfer()
  pasted.setData('text/plain', 'Quay 1\r\nBremen')
  await select('Label', 'title')
  await userEvent.keyboard('{Enter}')
  await expect
    .poll(() => document.activeElement instanceof HTMLInputElement && document.activeElement.value)
    .toBe('Label')
  tell('paste', pasted)
  await expect.poll(() => read('title_text')).toEqual(['Logo', 'Quay 1\nBremen', 'Box'])
})

test('a formatted text is copied with all its lines, and as it is for other texts', async () => {
  const { select, tell, read, write } = await open()
  await write('Logo', {
    note_textType: 'html',
    note_text: '<p>Rich <b>words</b></p><ul><li><p>a</p></li><li><p>b</p></li></ul>',
  })
  await select('Logo', 'note')
  const copied = tell('copy', new DataTransfer())
  expect(copied.getData('text/plain')).toBe('Rich words\n\n- a\n- b')
  expect(copied.getData('text/html')).toContain('<b>words</b>')
  await select('Label', 'title')
  tell('paste', copied)
  await expect.poll(async () => (await read('title_text'))[1]).toBe('Rich words\n\n- a\n- b')
  await select('Box', 'letter')
  tell('paste', copied)
  await expect.poll(async () => (await read('letter_text'))[2]).toContain('<b>words</b>')
})

test.each([
  ['net', 'gross', 'gross_number', [0.125, null, 9]],
  ['paid', 'sent', 'sent_checked', [true, null, true]],
])('cells of %s that are copied to %s bring all digits, and that they are empty', async (from, to, key, values) => {
  const { select, tell, read } = await open()
  await select('Logo', from, 3)
  const copied = tell('copy', new DataTransfer())
  await select('Logo', to)
  tell('paste', copied)
  await expect.poll(() => read(key)).toEqual(values)
})

test.each([
  ['gross', 'gross_number', '€ 1,850.25', 1850.25],
  ['site', 'site_link', 'https://b.example.org', 'https://b.example.org'],
])(
  'one text that is pasted into a cell of %s takes the place of what was there',
  async (column, key, pasted, value) => {
    const { select, read } = await open()
    await select('Logo', column)
    // As the browser does it.
    document.execCommand('insertText', false, pasted)
    await expect
      .poll(() => document.activeElement instanceof HTMLInputElement && document.activeElement.value)
      .toBe(pasted)
    await userEvent.keyboard('{Enter}')
    await expect.poll(async () => (await read(key))[0]).toBe(value)
  },
)

test('what its field can’t take stays there to be mended, and empties nothing', async () => {
  const { select, read } = await open()
  await select('Logo', 'gross')
  document.execCommand('insertText', false, '500 g')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('This is not a number')).toBeVisible()
  expect(await read('gross_number')).toEqual([99, 99, 99])
})

test('rows that find none below the last one can be added', async () => {
  const { select, tell, read } = await open()
  const pasted = new DataTransfer()
  pasted.setData('text/plain', 'Can\tfor tea\nLid\t\nBag\tfor beans')
  await select('Box', 'title')
  tell('paste', pasted)
  await userEvent.click(page.getByRole('button', { name: /^Add 2/ }))
  await expect.poll(() => read('title_text')).toEqual(['Logo', 'Label', 'Can', 'Lid', 'Bag'])
  await expect.poll(() => read('note_text')).toEqual([address, 'Ring twice', 'for tea', null, 'for beans'])
})

test.each(['photos', 'letter'])(
  'a picture that is pasted while the dialog over a cell of %s is on its way is stored, and it opens',
  async column => {
    const { application, select, tell, write } = await open()
    await write('Logo', { letter_textType: 'html', letter_text: '<p>Dear</p>' })
    const stored: (readonly [string, string, string | undefined])[] = []
    vi.spyOn(application.get('TavrikFileUploadService'), 'uploadFilesForEntry').mockImplementation(
      ({ entryUUID, elementUUID, files }: { entryUUID: string; elementUUID: string; files: readonly object[] }) => {
        stored.push([entryUUID, elementUUID, Reflect.get(files[0] ?? {}, 'name')])
        return new Promise<never>(() => {})
      },
    )
    await select('Logo', column)
    const copied = new DataTransfer()
    copied.items.add(new File(['x'], 'roof.png', { type: 'image/png' }))
    pressKey(document.activeElement as Element, 'Enter')
    tell('paste', copied)
    await expect.element(page.getByRole('dialog')).toBeVisible()
    await expect.poll(() => stored).toEqual([['Logo', 'photos', 'roof.png']])
  },
)
