import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { arrivesByKeys } from './entries/details-shortcuts'
import { listenForListShortcuts } from './list-shortcuts'
import { selectionOf } from './selection/list-selection'

test('Enter opens the selected entry and leads into it, unless people have gone on to a button', async () => {
  const entries = [anEntry('Logo')]
  const { application, scope } = await openTestPage({ entries })
  const collection = application.get('CollectionService')
  collection.setList(aList())
  collection.setVisibleEntries(entries)
  const open = vi.spyOn(application.get('TavrikUrlService'), 'goToEntryState').mockResolvedValue(undefined)
  const yes$ = ObservableValue(true)
  listenForListShortcuts(scope, { canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ })
  const press = vi.fn()
  const [tab, filter] = ['Table', 'Filter'].map(name => {
    const button = Object.assign(document.createElement('button'), { textContent: name, onclick: press })
    document.body.append(button)
    onTestFinished(() => button.remove())
    return button
  })

  tab?.focus()
  selectionOf(scope, 1).select(['Logo'])
  await userEvent.keyboard('{Enter}')
  expect([open.mock.calls.length, press.mock.calls.length, arrivesByKeys()]).toEqual([1, 0, true])
  filter?.focus()
  await userEvent.keyboard('{Enter}')
  expect([open.mock.calls.length, press.mock.calls.length]).toEqual([1, 1])
})

test('a key that is held down archives one entry, and not all behind it', async () => {
  const entries = ['Logo', 'Poster', 'Site'].map(name => anEntry(name))
  const { application, scope } = await openTestPage({ entries })
  const collection = application.get('CollectionService')
  collection.setList(aList())
  collection.setVisibleEntries(entries)
  const archive = vi.spyOn(application.get('BulkOperationService'), 'deprecateSelectedListEntries').mockResolvedValue()
  const yes$ = ObservableValue(true)
  listenForListShortcuts(scope, { canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ })
  const selection = selectionOf(scope, 1)
  selection.select(['Logo'])
  await userEvent.keyboard('{Backspace>9/}')
  await expect.poll(() => selection.isSelected('Poster')).toBe(true)
  expect(archive).toHaveBeenCalledTimes(1)
})
