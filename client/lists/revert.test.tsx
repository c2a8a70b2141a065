import { expect, test } from 'vitest'
import { applicationScope, peek, setTexts } from '#client/core'
import shellTexts from '#localization/en/changes.json'
import entryTexts from '#localization/en/lists.entries.json'
import listTexts from '#localization/en/lists.json'
import { anEntry, taskFields } from '#shared/entries/testing'
import { pageServices } from '../core/testing'
import { openTestStore } from '../store/testing'
import toasts from '../ui/toast/tavrik.ui.module'
import { changeByTouch } from '../ui/touch/changed-by-touch'
import { offerAfterTouches, revert } from './revert'

async function open(...names: readonly string[]) {
  setTexts({ ...listTexts, ...entryTexts, ...shellTexts })
  const { store, server } = await openTestStore({ entries: names.map(name => anEntry(name, { title_text: name })) })
  const application = pageServices()
  application.add([toasts])
  const ToastService = application.get('ToastService')
  offerAfterTouches({ ApplicationEventBus: application.get('ApplicationEventBus'), TavrikStore: store, ToastService })
  const scope = applicationScope(application)
  return {
    touch: (change: () => unknown, title?: string) => changeByTouch(scope, change, title),
    ToastService,
    store,
    server,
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

test('what a finger has changed is offered back, until the next one; what has a notice of its own keeps that', async () => {
  const { ToastService, store, touch, archive } = await open('Logo', 'Poster')
  const offers = () => peek(ToastService.toasts$).filter(({ offersUndo }) => offersUndo)
  await touch(() => store.dispatch(store.entry({ listId: 1, uuid: 'Logo' }).update({ title_text: 'Slip' })))
  await expect.poll(() => offers().map(({ title }) => title)).toEqual(['Entry changed'])
  await touch(
    () => store.dispatch(store.entry({ listId: 1, uuid: 'Logo' }).update({ title_text: 'Logo' })),
    'Logo: Done',
  )
  await expect.poll(() => offers().map(({ title }) => title)).toEqual(['Logo: Done'])
  await touch(() => archive('Poster'))
  await expect.poll(() => offers().map(({ title }) => title)).toEqual(['Entry archived'])
  offers()[0]?.onCustomButtonClicked?.(new MouseEvent('click'), offers()[0] as never)
  await expect.poll(async () => (await store.entry({ listId: 1, uuid: 'Poster' }).load()).deprecated_at).toBeFalsy()
  // A press that changed nothing has nothing to take back.
  await touch(() => undefined)
  ToastService.success('Moved', { action: { title: 'Undo', isUndo: true, onPress: () => {} } })
  await touch(() => archive('Poster'))
  expect(offers().map(({ title }) => title)).toEqual(['Moved'])
})

test('keys pressed twice at once take back two changes', async () => {
  const { archive, countArchived, revert } = await open('Logo', 'Poster', 'Flyer')
  await Promise.all(['Logo', 'Poster', 'Flyer'].map(archive))
  expect(await countArchived()).toBe(3)
  await Promise.all([revert('UNDO'), revert('UNDO')])
  expect(await countArchived()).toBe(1)
})

test('of a change in an entry that was archived because of it undo says where that is, and offers to restore it', async () => {
  const { ToastService, store, server, revert } = await open('Logo')
  const logo = store.entry({ listId: 1, uuid: 'Logo' })
  await store.dispatch(logo.update({ title_text: 'Logo, done' }))
  await server.doElsewhere(logo.deprecate())
  await expect.poll(async () => (await logo.load()).deprecated_at).toBeTruthy()
  await revert('UNDO')
  const [toast] = peek(ToastService.toasts$)
  expect(toast?.message).toBe('It is in the archive by now.')
  const press = toast?.onCustomButtonClicked as (() => void) | undefined
  press?.()
  await expect.poll(async () => (await logo.load()).deprecated_at).toBeFalsy()
})

test('so it does after a change of several, also where they were moved meanwhile', async () => {
  const { ToastService, store, server, revert } = await open('Logo', 'Poster')
  const entries = store.entries({ listId: 1 })
  const message = () => peek(ToastService.toasts$).at(-1)?.message
  const listEntryUuids = ['Logo', 'Poster']
  const { id: listElementId = 0 } = taskFields.find(({ isPrimary }) => isPrimary) ?? {}
  const change = { listElementId, listEntryUuids, bulkAction: 'set', value: 'Done', filter: null }
  await store.dispatch(entries.bulkAction(change))
  await server.doElsewhere(store.entry({ listId: 1, uuid: 'Poster' }).deprecate())
  await revert('UNDO')
  expect(message()).toBe('It is in the archive by now.')
})
