import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { EntryValues } from '#contract/entries'
import { aField, anEntry } from '#shared/entries/testing'
import { hand, middleOf } from '../../core/pointer/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { ListView } from './list-view'

test('a card dragged below all others stays there', async () => {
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
