import { delay } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { EntryValues } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { TableView } from './table-view'

const byKeys = (_last: Element) => userEvent.keyboard('{Escape}{Shift>}{ArrowDown}{/Shift}')
const byMouse = (last: Element) => userEvent.click(last, { modifiers: ['Shift'] })

async function open(selectBoth = byKeys) {
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Number', 'hours'),
    aField('Persons', 'clerk'),
  ]
  const entries = ['Logo', 'Label'].map((name, index) =>
    anEntry(name, { sortOrder: index + 1, title_text: name, hours_number: 1 } as EntryValues),
  )
  const { application, store, show } = await openTestPage({ elements, entries })
  const changes = application.get('BulkOperationService')
  vi.spyOn(changes, 'openBulkActionModalForSelectedEntries').mockImplementation(async element => {
    // As long as its code is on the way.
    await delay(200)
    return changes.openModalAndSetValues({
      list: aList(),
      filter: null,
      listEntriesFilteredTotal: 2,
      availableListElementsInDialog: elements,
      selectedListElementInDialog: element as never,
    })
  })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', height: '300px' }}>
      <TableView context={context} />
    </div>,
  )
  const cellOf = (uuid: string) => place.querySelector(`[entry-uuid=${uuid}][data-column=hours]`)
  await expect.poll(() => cellOf('Logo')).not.toBeNull()
  await userEvent.click(cellOf('Logo') as Element)
  await selectBoth(cellOf('Label') as Element)
  const hours = () =>
    Promise.all(
      ['Logo', 'Label'].map(
        async uuid => ((await store.entry({ listId: 1, uuid }).load()) as EntryValues).hours_number,
      ),
    )
  const paste = (text: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    const pasted = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(pasted)
  }
  const members = vi.spyOn(application.get('TavrikStore'), 'listUsers')
  members.mockReturnValue({ search: async () => ({ users: [] }) } as never)
  const notice = vi.spyOn(application.get('ToastService'), 'error')
  return { hours, paste, notice }
}

test('a single number that is pasted over several cells is for all of them', async () => {
  const { hours, paste } = await open()
  paste('7')
  await expect.poll(hours).toEqual([7, 7])
})

test('pasted names of people who have no access to the list are left out, and the user is told why', async () => {
  const { hours, paste, notice } = await open()
  paste('7\tNadja Sommer\n8\tNadja Sommer')
  await expect.poll(hours).toEqual([7, 8])
  const message = 'Nadja Sommer. People have to be members of this list.'
  await expect.poll(() => notice.mock.calls).toEqual([['This was not saved', { message }]])

  // The third has no row.
  paste('7\tNadja Sommer\n8\tNadja Sommer\n9')
  await expect.poll(() => notice.mock.lastCall).toEqual(['This was not saved', { message: 'Nadja Sommer · 9' }])
})

test.each([
  ['keys', byKeys],
  ['the mouse', byMouse],
])('on several cells selected by %s, what is typed right after Enter is for all of them', async (_way, selectBoth) => {
  const { hours } = await open(selectBoth)
  await userEvent.keyboard('{Enter}75')
  const field = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog input[inputmode=decimal]')
  await expect.poll(() => field()?.value).toBe('75')
  expect(await hours()).toEqual([1, 1])
})
