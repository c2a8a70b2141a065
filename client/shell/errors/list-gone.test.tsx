/*
 * Makes the server refuse changes that the store sends, and checks what the page asks about them
 * and what each answer does to the queue. Each test opens a page of its own and sets up the server
 * first. Then it dispatches, polls the alert dialog until it appears, and in most cases presses a
 * button there and looks at the queue. The order matters: refusals have to stand before a change
 * is sent or the connection comes back, or the change would simply get through. Nearly every check
 * polls, since sending, asking and drawing happen later than the call that starts them.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { isCancel, text } from '#client/core'
import { DialogHeader, defineDialog } from '#client/ui'
import { aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { openTestPage } from '../../testing'

// The second row matters because the dialog words one change differently from several, while the
// steps and the outcome are the same.
test.each([
  ['several changes', ['Call the printer', 'Order paper', 'Book a table']],
  ['one change', ['Call the printer']],
])('%s of a list that was archived meanwhile: asked about once, and all are named', async (_case, titles) => {
  // The title is also the id of its entry, which is why the loop below can pass it as the uuid.
  // With three titles the server refuses six updates, two for each.
  const { store, server } = await openTestPage({
    entries: titles.map(title => anEntry(title)),
    more: step => step.set('LIST', { id: 1 }, null),
  })
  // Each once more than it is sent again by itself.
  server.refuseNext('UPDATE_LIST_ENTRY', 'NOT_FOUND', 2 * titles.length)
  const question = () => document.querySelector<HTMLElement>('[role=alertdialog]')
  // The changes go out without waiting for one another, so that they fail at about the same time.
  // Their rejections are swallowed, because Vitest counts an unhandled one as an error of the run.
  for (const title_text of titles)
    store.dispatch(store.entry({ listId: 1, uuid: title_text }).update({ title_text })).catch(() => {})
  // Before the dialog is there the filter keeps nothing and gives an empty array, so the poll goes
  // on. It ends only when a single dialog holds all titles, as just the first one on the page is
  // read.
  await expect.poll(() => titles.filter(title => question()?.textContent.includes(title))).toEqual(titles)
  expect(question()?.textContent).toContain(text('ACTION_FAILED.LIST_GONE'))
  // The button may carry either label, depending on how many changes are asked about, so both are
  // accepted.
  const drop = [...(question()?.querySelectorAll('button') ?? [])].find(button =>
    [text('ACTION_FAILED.DROP'), text('ACTION_FAILED.DROP_ALL')].includes(button.textContent),
  )
  await userEvent.click(drop as HTMLElement)
  // Dropping has to empty the queue as well as close the dialog. A change left behind would be
  // sent again later.
  await expect.poll(() => store.getQueue()).toEqual([])
  await expect.poll(question).toBeNull()
})

test('dates that were set in a list that is gone stand there with what they are of', async () => {
  const titles = ['Logo', 'Paper']
  const { store, server } = await openTestPage({
    entries: titles.map(title => anEntry(title, { title_text: title, displayString: title })),
    more: step => step.set('LIST', { id: 1 }, null),
  })
  server.refuseNext('UPDATE_LIST_ENTRY', 'NOT_FOUND', 2)
  for (const uuid of titles)
    store.dispatch(store.entry({ listId: 1, uuid }).update({ due_date: '2031-03-03' })).catch(() => {})
  const lines = () =>
    [...document.querySelectorAll('.tavrik-action-failed__change p')].map(({ textContent }) => textContent)
  // Only the title, the separator and the year are fixed, so the test does not depend on how the
  // date is written. "Logo · 03/03/2031" would match for the first title.
  await expect.poll(lines).toEqual(titles.map(title => expect.stringMatching(new RegExp(`${title} · .*2031`))))
})

test('one press sends all changes again that were asked about together', async () => {
  const { store, server } = await openTestPage({
    entries: [anEntry('logo')],
    more: step => step.set('LIST', { id: 1 }, null),
  })
  // Without its list there is no place for a comment. It holds back nothing that was done after it.
  server.refuseNext('UPDATE_LIST_ENTRY', 'NOT_FOUND', 2)
  const chat = store.entryActivity({ uuid: createUUID(), listId: 1, listEntryUuid: 'logo' })
  const comment = { message: 'Ask Ben', created_at: new Date().toISOString(), parentUUID: null, enrichments: [] }
  // The comment is dispatched before the new title, so it stands ahead of it in the queue when
  // both are refused.
  store.dispatch(chat.create(comment as never), { manualErrorHandling: true }).catch(() => {})
  store.dispatch(store.entry({ listId: 1, uuid: 'logo' }).update({ title_text: 'Logo' })).catch(() => {})
  // Both have to have failed before the press. Otherwise it could answer a question about one of
  // them only, and the test would not show that they are sent again together.
  await expect.poll(() => store.getQueue().filter(({ error }) => error).length).toBe(2)
  const retry = () =>
    [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].find(
      button => button.textContent === text('BUTTONS.TRY_AGAIN'),
    )
  await expect.poll(retry).toBeTruthy()
  await userEvent.click(retry() as HTMLElement)
  // The new title gets through, as its two refusals are used up. The comment stays, since its list
  // is still missing on the server.
  await expect.poll(() => store.getQueue().map(({ action }) => action)).toEqual(['CREATE_LIST_ENTRY_COMMENT'])
})

test('of a list that is shared by a link each change is asked about for itself', async () => {
  const titles = ['Call the printer', 'Order paper']
  const { store, server } = await openTestPage({
    entries: titles.map(title => anEntry(title)),
    more: step => step.set('LIST', { id: 1 }, null),
  })
  // Taken before the spy replaces it. If the mock called store.list instead, it would call itself
  // without end.
  const { list } = store
  // Only load is replaced, so the page still gets a list when it looks for one, although the
  // changes in it are refused. Everything else of the list object stays as it was.
  vi.spyOn(store, 'list').mockImplementation(given => ({ ...list(given), load: async () => aList() }) as never)
  server.refuseNext('UPDATE_LIST_ENTRY', 'FORBIDDEN', 2)
  for (const title_text of titles)
    store.dispatch(store.entry({ listId: 1, uuid: title_text }).update({ title_text })).catch(() => {})
  const buttons = () =>
    [...document.querySelectorAll('[role=alertdialog] button')].map(({ textContent }) => textContent)
  // On an array toContain compares whole labels, so the button that drops all changes would not
  // pass for this one.
  await expect.poll(buttons).toContain(text('ACTION_FAILED.DROP'))
  // This says something only because the poll above has already seen the dialog.
  expect(document.querySelector('[role=alertdialog]')?.textContent).not.toContain(titles[1])
})

test('changes of an entry that was deleted meanwhile are asked about once, by its name', async () => {
  const { store, server } = await openTestPage({ entries: [anEntry('logo', { title_text: 'Logo' })] })
  const entry = store.entry({ listId: 1, uuid: 'logo' })
  // Without a connection both changes stay in the queue, so they are still unsent when the entry
  // is deleted elsewhere. The connection comes back only after the refusals are in place.
  server.cut(true)
  for (const change of [{ title_text: 'Logo for the van' }, { due_date: '2031-03-04', due_hasTime: false }])
    await store.dispatch(entry.update(change))
  await server.doElsewhere(entry.delete())
  server.answer('GET lists/:listAllId/entries/:entryAllId', () => {
    throw new TavrikError('NOT_FOUND')
  })
  // Once more than it is sent again by itself.
  server.refuseNext('UPDATE_LIST_ENTRY', 'NOT_FOUND', 2)
  server.cut(false)
  const question = () => document.querySelector<HTMLElement>('[role=alertdialog]')
  // The name is the one from the waiting change, not the "Logo" that the entry had when the page
  // opened.
  await expect.poll(() => question()?.textContent).toContain('“Logo for the van” was deleted')
  expect(question()?.textContent).toContain('03/04/2031')
  const drop = [...(question()?.querySelectorAll('button') ?? [])].find(
    button => button.textContent === text('ACTION_FAILED.DROP_ALL'),
  )
  await userEvent.click(drop as HTMLElement)
  await expect.poll(() => store.getQueue()).toEqual([])
})

test('a comment on an entry that was deleted meanwhile is asked about, and its button says that it is copied', async () => {
  const { store, server } = await openTestPage({ entries: [anEntry('logo', { displayString: 'Logo' })] })
  server.answer('GET lists/:listAllId/entries/:entryAllId', () => {
    throw new TavrikError('NOT_FOUND')
  })
  server.refuseNext('CREATE_LIST_ENTRY_COMMENT', 'NOT_FOUND', 2)
  const chat = store.entryActivity({ uuid: createUUID(), listId: 1, listEntryUuid: 'logo' })
  const comment = { message: 'Ask Ben', created_at: new Date().toISOString(), parentUUID: null, enrichments: [] }
  store.dispatch(chat.create(comment as never), { manualErrorHandling: true }).catch(() => {})
  const question = () => document.querySelector<HTMLElement>('[role=alertdialog]')?.textContent
  await expect.poll(question).toContain('“Logo” was deleted')
  expect(question()).toContain('Ask Ben')
  // The element is kept, and the last check reads its label again. So the button that was pressed
  // has to change its own words, and a new button in its place would not do.
  const copy = [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].find(
    button => button.textContent === text('CONTROLS.COPY_TEXT'),
  )
  await userEvent.click(copy as HTMLElement)
  await expect.poll(() => copy?.textContent).toBe(text('COPY_TO_CLIPBOARD_SUCCESS'))
})

test('what needs the server can wait for a connection', async () => {
  const { store, server, scope } = await openTestPage({ entries: [anEntry('logo')] })
  server.answer('DELETE workspaces/:workspaceAllId', () => store.workspace({ id: 1 }).load())
  server.cut(true)
  const Archiving = defineDialog('Archiving', {}, (_, __, $dialog) => {
    $dialog.onSubmit(async resolve => {
      await store.dispatch(store.workspace({ id: 1 }).deprecate())
      resolve(null)
    })
    return () => <DialogHeader title="Archive it" submit="Archive" />
  })
  const dialog = scope.service('TavrikUiDialogService').createDialog(Archiving)
  const answer = dialog.open()
  // The rejection is turned into a value at once. It comes while the test is still busy with the
  // question, and would count as unhandled until the check further down.
  const submitted = dialog.submit().catch(error => error)
  const question = () => document.querySelector<HTMLElement>('[role=alertdialog]')
  const wait = () =>
    [...(question()?.querySelectorAll('button') ?? [])].find(
      button => button.textContent === text('ACTION_FAILED.WAIT'),
    )
  await expect.poll(wait).toBeTruthy()
  await userEvent.click(wait() as HTMLElement)
  // Whoever waits for the answer would keep its dialog open all day.
  await expect(answer).rejects.toSatisfy(isCancel)
  expect(await submitted).toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  // Waiting ends the dialog and rejects its submit, but the action itself stays in the queue to be
  // sent later.
  expect(store.getQueue()).toHaveLength(1)
  await expect.poll(question).toBeNull()

  // One request without an answer, and another when it is sent once more by itself.
  server.refuseNext('DEPRECATE_WORKSPACE', 'NOT_AVAILABLE_OFFLINE', 2)
  server.cut(false)
  const retry = () =>
    [...(question()?.querySelectorAll('button') ?? [])].find(button => button.textContent === text('BUTTONS.TRY_AGAIN'))
  await expect.poll(retry).toBeTruthy()
  await userEvent.click(retry() as HTMLElement)
  // The two refusals are used up by now, so the sending that the press starts is the third and
  // gets through.
  await expect.poll(() => store.getQueue()).toEqual([])
})

// These dialogs act on the choice of a row, without a submit by the test, so the waiting has to
// close them from there too.
test.each([
  ['CreateListViewDialog', { list: aList() }],
  ['CreateUserViewDialog', {}],
  ['CreateWorkspaceViewDialog', {}],
] as const)('%s goes once what was chosen there waits for a connection', async (name, input) => {
  const { store, server, scope } = await openTestPage()
  server.cut(true)
  // The name is a union of three here, so TypeScript cannot match it with the input of one dialog.
  // The cast stands in for that.
  const answer = scope
    .service('TavrikUiDialogService')
    .createDialog(name, input as never)
    .open()
  const option = () => document.querySelector<HTMLElement>('tavrik-ui-dialog .ui-row')
  await expect.poll(option).toBeTruthy()
  await userEvent.click(option() as HTMLElement)
  const wait = () =>
    [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].find(
      button => button.textContent === text('ACTION_FAILED.WAIT'),
    )
  await expect.poll(wait).toBeTruthy()
  await userEvent.click(wait() as HTMLElement)
  await expect(answer).rejects.toSatisfy(isCancel)
  expect(store.getQueue()).toHaveLength(1)
})
