import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { aList, anEntry } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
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

test('after an entry went into the archive the next one is chosen only where people see it, and not ticked', async () => {
  const entries = ['Logo', 'Poster', 'Site', 'Flyer'].map(name => anEntry(name))
  const { application, scope } = await openTestPage({ entries })
  const collection = application.get('CollectionService')
  collection.setList(aList())
  collection.setVisibleEntries(entries)
  const archive = vi.spyOn(application.get('BulkOperationService'), 'deprecateSelectedListEntries')
  const selected = application.get('CollectionServiceSelectedEntries')
  const archived: string[] = []
  archive.mockImplementation(async () => {
    archived.push(...selected.getSelectedListEntryUuids({ listId: 1 }))
    selected.resetSelection({ listId: 1 })
  })
  const yes$ = ObservableValue(true)
  listenForListShortcuts(scope, { canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ })
  const selection = selectionOf(scope, 1)

  selection.select(['Logo'])
  await userEvent.keyboard('{Delete}')
  await expect.poll(() => selection.isSelected('Poster')).toBe(true)
  selection.tick('Site')
  expect(selected.getSelectedListEntryUuids({ listId: 1 })).toEqual(['Site'])

  // Behind the details of an open entry.
  const details = Object.assign(document.createElement('div'), { className: 'tavrik-ui-dialog--entry' })
  document.body.append(details)
  onTestFinished(() => details.remove())
  selected.replaceSelection({ listId: 1, selectedUuids: ['Poster'], isOpened: true })
  await userEvent.keyboard('{Delete}{Delete}')
  details.remove()

  // A wiki shows the open page alone, and goes back to its start.
  const urls = application.get('TavrikUrlService')
  const goToStart = vi.spyOn(urls, 'goToViewState').mockResolvedValue(undefined)
  const page = { name: urls.getEntryStateName(), params: { entryAllId: 'Site' } }
  Object.assign(urls, { state$: ObservableValue(page) })
  vi.spyOn(collection, 'getView').mockReturnValue({ type: viewTypes.WIKI } as never)
  selected.replaceSelection({ listId: 1, selectedUuids: ['Site'], isOpened: true })
  await userEvent.keyboard('{Delete}{Delete}')
  expect([archived, goToStart.mock.calls.length]).toEqual([['Logo', 'Poster', 'Site'], 1])
})
