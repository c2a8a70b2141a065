import { expect, test } from 'vitest'
import { Application, Scope, ServicesContext } from '#client/core'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestStore } from '../../store/testing'
import { loadEntryFinder } from './named-entries'

test('entries are found by their names, whatever stands between them, also where a name holds a comma itself', async () => {
  const part = aField('References', 'part', { elementData: { childListUUID: 'parts' } })
  const parts = aList({ id: 2, uuid: 'parts' })
  const { store } = await openTestStore({
    lists: [aList(), parts],
    elements: [part, aField('Textfield', 'name', { listId: 2, isPrimary: true })],
    entries: Object.entries({ gear: 'Gear, large', bolt: 'Bolt M5', nut: 'Nut' }).map(([uuid, name]) =>
      anEntry(uuid, { listId: 2, displayString: name, name_text: name }),
    ),
  })
  const scope = new Scope('test')
  const services = new Application().provide('TavrikStore', store)
  scope.offer(ServicesContext, services.provide('WorkspacesAndListsLiveCache', { getList: async () => parts } as never))
  const cells = {
    'Gear, large; Bolt M5': ['gear', 'bolt'],
    'nut, gear, large, bolt m5': ['nut', 'gear', 'bolt'],
    'Bolt M5\nNut': ['bolt', 'nut'],
    'Nut; Gear': undefined,
  }
  for (const [cell, uuids] of Object.entries(cells)) {
    const find = await loadEntryFinder(scope, part, [cell])
    expect(find(cell), cell).toEqual(uuids)
  }
})
