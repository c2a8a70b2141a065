import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount, ObservableValue } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { selectionOf } from '../selection/list-selection'
import { SelectionBar } from './selection-bar'

test('the bar stays in one line, and notices leave it in sight, with the cross that ends the selection', async () => {
  const entries = [anEntry('Logo')]
  const { application, scope } = await openTestPage({ entries })
  await page.viewport(1440, 900)
  application.get('CollectionService').setList(aList())
  application.get('CollectionService').setVisibleEntries(entries)
  const place = document.createElement('div')
  place.style.cssText = 'position: fixed; inset: 0 0 0 auto; width: 1100px'
  document.body.append(place)
  onTestFinished(() => place.remove())
  const yes$ = ObservableValue(true)
  mount(scope, place, <SelectionBar rights={{ canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ }} />)
  application.get('ToastService').success('Archived', { action: { title: 'Undo', onPress: () => {} } })
  selectionOf(scope, 1).select(['Logo'])

  const boxOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect()
  const bar = () => boxOf('.tavrik-selection-bar')
  const toast = () => boxOf('.ui-toast')
  await expect.poll(() => Number(bar()?.right) - Number(toast()?.left)).toBeGreaterThan(0)
  await expect.poll(() => Number(bar()?.top) - Number(toast()?.bottom)).toBeGreaterThanOrEqual(0)

  // Beside an open entry.
  place.style.width = '690px'
  const middles = () =>
    [...document.querySelectorAll('.tavrik-selection-bar button')].map(button => {
      const { top, bottom } = button.getBoundingClientRect()
      return Math.round((top + bottom) / 2)
    })
  await expect.poll(() => new Set(middles()).size).toBe(1)
})

test('a double press copies once', async () => {
  const entries = [anEntry('Logo')]
  const { application, scope, show } = await openTestPage({ entries })
  application.get('CollectionService').setList(aList())
  application.get('CollectionService').setVisibleEntries(entries)
  const yes$ = ObservableValue(true)
  show(<SelectionBar rights={{ canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ }} />)
  selectionOf(scope, 1).select(['Logo'])
  const dispatch = vi.spyOn(application.get('TavrikStore'), 'dispatch').mockResolvedValue([] as never)
  await page.getByRole('button', { name: 'Duplicate' }).dblClick()
  expect(dispatch).toHaveBeenCalledOnce()
})

test('beside an open entry one other can be ticked, and stays so when the open one is closed', async () => {
  const entries = [anEntry('Open'), anEntry('Other')]
  const { application, scope, show } = await openTestPage({ entries })
  application.get('CollectionService').setList(aList())
  application.get('CollectionService').setVisibleEntries(entries)
  const yes$ = ObservableValue(true)
  const place = show(<SelectionBar rights={{ canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ }} />)
  const bus = application.get('ApplicationEventBus')
  const opened = { list: aList() as List, listEntry: entries[0] as ListEntry }
  bus.emit('tavrik-entry-opened', opened)
  await expect.poll(() => selectionOf(scope, 1).isSelected('Open')).toBe(true)
  expect(place.querySelector('[role=toolbar]')).toBeNull()
  selectionOf(scope, 1).tick('Other')
  await expect.poll(() => place.querySelector('[role=status]')?.textContent).toBe('1 task')
  bus.emit('tavrik-entry-closed')
  expect(application.get('CollectionServiceSelectedEntries').getSelectedListEntryUuids({ listId: 1 })).toEqual([
    'Other',
  ])
})
