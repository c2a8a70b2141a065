import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { insertTextAtCaretPosition, ObservableValue } from '#client/core'
import type { EntryValues } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { TableView } from './table-view'

test.each([
  ['no entry of its group is there yet', [{ displayString: 'Logo', title_text: 'Logo', hours_number: 2 }]],
  ['the table is empty', []],
])(
  'a new entry begins with what is typed, and leaves nothing behind when it is dropped, where %s',
  async (_, values) => {
    const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'hours')]
    const entries = values.map(each => anEntry('Logo', each as EntryValues))
    const { application, store, show } = await openTestPage({ elements, entries })
    const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
    view.extendSettings({ groupBy: ['hours'] })
    const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
    let create: (() => void) | undefined
    const onCreateEntry = (given: () => void) => {
      create = given
      return () => {}
    }
    const place = show(
      <div style={{ display: 'flex', height: '300px' }}>
        <TableView context={{ ...context, commands: { ...context.commands, onCreateEntry } }} />
      </div>,
    )
    await expect.poll(() => place.querySelectorAll('.ui-table__row--group').length).toBe(entries.length)
    await expect.poll(() => create).toBeDefined()
    const isEditing = () => document.activeElement?.matches('.tavrik-cell-editor > :not(.tavrik-cell-editor__resting)')
    create?.()
    await expect.poll(isEditing).toBe(true)
    await userEvent.keyboard('{Escape}')
    await expect.poll(isEditing).toBe(false)
    create?.()
    insertTextAtCaretPosition('Car')
    await expect.poll(isEditing).toBe(true)
    await userEvent.keyboard('pet{Enter}')
    const titles = async () =>
      (await store.entries({ listId: 1 }).load()).map(entry => (entry as EntryValues).title_text)
    await expect.poll(titles).toEqual([...entries.map(() => 'Logo'), 'Carpet'])
  },
)

test.each([
  ['a form for new entries has no row', { createEntriesUsingFormViewUUID: 'form' }, 0],
  ['none has one', {}, 1],
])('a table whose list has %s to type them in', async (_, settings, count) => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })]
  const { application, store, show } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const list$ = ObservableValue(aList({ settings }))
  const context = makeTestContext({ view, list$, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', height: '300px' }}>
      <TableView context={context} />
    </div>,
  )
  await expect.poll(() => place.querySelector('[entry-uuid="Logo"]')).not.toBeNull()
  expect(place.querySelectorAll('[data-key$="--add-entry-row"]')).toHaveLength(count)
})
