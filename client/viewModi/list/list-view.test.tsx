import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import type { EntryValues } from '#contract/entries'
import { aField, anEntry } from '#shared/entries/testing'
import { hand, middleOf } from '../../core/pointer/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { ListView } from './list-view'

async function open() {
  const elements = [aField('Textfield', 'title', { isPrimary: true })]
  const entries = ['Milk', 'Bread', 'Eggs'].map((name, index) =>
    anEntry(name, { sortOrder: index + 1, title_text: name, displayString: name } as EntryValues),
  )
  const { application, store, show } = await openTestPage({ elements, entries })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', width: '600px', height: '500px' }}>
      <ListView context={context} />
    </div>,
  )
  const card = (name: string) => place.querySelector<HTMLElement>(`[list-entry-uuid="${name}"]`) as HTMLElement
  await expect.poll(() => card('Eggs')).not.toBeNull()
  return { application, store, context, card }
}

test('a card dragged below all others stays there', async () => {
  const { store, card } = await open()
  const mouse = hand('mouse')
  const { x, y } = middleOf(card('Milk'))
  const { bottom } = card('Eggs').getBoundingClientRect()
  await mouse.down(card('Milk'))
  for (const at of [y + 10, bottom - 5, bottom + 150]) await mouse.move({ x, y: at })
  await mouse.up()
  const titles = async () =>
    (await store.entries({ listId: 1 }).load({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] })).map(
      ({ uuid }) => uuid,
    )
  await expect.poll(titles).toEqual(['Bread', 'Eggs', 'Milk'])
})

test('arrow keys go on from the entry that was closed', async () => {
  const { application, context } = await open()
  const { list$, selection } = context
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(() => selection.isSelected('Milk')).toBe(true)
  const listEntry = anEntry('Bread')
  application.get('ApplicationEventBus').emit('tavrik-entry-opened', { list: peek(list$), listEntry })
  selection.clear()
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(() => selection.isSelected('Eggs')).toBe(true)
})

test('arrow keys go on from the card to which Tab led', async () => {
  const { context, card } = await open()
  card('Milk').focus()
  while (!card('Bread').contains(document.activeElement)) await userEvent.keyboard('{Tab}')
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(() => context.selection.isSelected('Eggs')).toBe(true)
})

test('arrow keys lead out of the empty line that adds entries, and on from a range or from what others have selected', async () => {
  const { context, card } = await open()
  const { selection } = context
  const selected = () => ['Milk', 'Bread', 'Eggs'].filter(selection.isSelected).join()
  card('Milk').closest('.tavrik-list-view')?.querySelector('textarea')?.focus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(selected).toBe('Milk')
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{/Shift}')
  await expect.poll(selected).toBe('Milk,Bread,Eggs')
  await userEvent.keyboard('{ArrowUp}')
  await expect.poll(selected).toBe('Bread')
  selection.select(['Eggs'])
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
  await expect.poll(selected).toBe('Bread,Eggs')
})
