import { expect, test } from 'vitest'
import { peek, setTexts } from '#client/core'
import listTexts from '#localization/en/lists.json'
import shellTexts from '#localization/en/shell.errors.json'
import { anEntry } from '#shared/entries/testing'
import { pageServices } from '../core/testing'
import { openTestStore } from '../store/testing'
import toasts from '../ui/toast/tavrik.ui.module'
import { revert } from './revert'

test('after a step back a toast says what was undone, and no other offers to undo it once more', async () => {
  setTexts({ ...listTexts, ...shellTexts })
  const { store } = await openTestStore({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  const application = pageServices()
  application.add([toasts])
  const ToastService = application.get('ToastService')
  const titles = () => peek(ToastService.toasts$).map(({ title }) => title)

  // Whoever presses the keys right after a change means that one, though the store has not answered yet.
  const archiving = store.dispatch(store.entry({ listId: 1, uuid: 'Logo' }).deprecate())
  ToastService.success('Logo archived', { action: { title: 'Undo', isUndo: true, onPress: () => {} } })
  await Promise.all([archiving, revert('UNDO', { TavrikStore: store, ToastService })])
  expect(titles()).toEqual(['Undone: Entry archived'])
  await revert('REDO', { TavrikStore: store, ToastService })
  expect(titles()).toContain('Redone: Entry archived')
})
