import { expect, test } from 'vitest'
import { peek, setTexts } from '#client/core'
import listTexts from '#localization/en/lists.json'
import shellTexts from '#localization/en/shell.errors.json'
import { anEntry } from '#shared/entries/testing'
import { pageServices } from '../core/testing'
import { openTestStore } from '../store/testing'
import toasts from '../ui/toast/tavrik.ui.module'
import { revert } from './revert'

async function open(...names: readonly string[]) {
  setTexts({ ...listTexts, ...shellTexts })
  const { store } = await openTestStore({ entries: names.map(name => anEntry(name, { title_text: name })) })
  const application = pageServices()
  application.add([toasts])
  const ToastService = application.get('ToastService')
  return {
    ToastService,
    archive: (uuid: string) => store.dispatch(store.entry({ listId: 1, uuid }).deprecate()),
    countArchived: async () =>
      (await Promise.all(names.map(uuid => store.entry({ listId: 1, uuid }).load()))).filter(
        ({ deprecated_at }) => deprecated_at,
      ).length,
    revert: (way: 'UNDO' | 'REDO') => revert(way, { TavrikStore: store, ToastService }),
  }
}

test('after a step back a toast says what was undone, and no other offers to undo it once more', async () => {
  const { ToastService, archive, revert } = await open('Logo')
  const titles = () => peek(ToastService.toasts$).map(({ title }) => title)

  // Whoever presses the keys right after a change means that one, though the store has not answered yet.
  const archiving = archive('Logo')
  ToastService.success('Logo archived', { action: { title: 'Undo', isUndo: true, onPress: () => {} } })
  await Promise.all([archiving, revert('UNDO')])
  expect(titles()).toEqual(['Undone: Entry archived'])
  await revert('REDO')
  expect(titles()).toContain('Redone: Entry archived')
})

test('keys pressed twice at once take back two changes', async () => {
  const { archive, countArchived, revert } = await open('Logo', 'Poster', 'Flyer')
  await Promise.all(['Logo', 'Poster', 'Flyer'].map(archive))
  expect(await countArchived()).toBe(3)
  await Promise.all([revert('UNDO'), revert('UNDO')])
  expect(await countArchived()).toBe(1)
})
