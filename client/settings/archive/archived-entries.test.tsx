import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, text } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { ArchivedEntries } from './archived-entries'

test('fast typing asks once, and an answer that comes late never replaces a newer one', async () => {
  const { server, show } = await openTestPage()
  const asked = new Map<string, () => void>()
  server.answer('GET entries/search', async ({ query }) => {
    await new Promise<void>(resolve => asked.set(query, resolve))
    return {
      listEntries: [anEntry(query, { displayString: query })],
      thereAreMoreResults: false,
      lists: [],
      workspaces: [],
      listElements: [],
    } as never
  })
  const query$ = ObservableValue('')
  const page = show(<ArchivedEntries query$={query$} />)
  for (const typed of ['p', 'po', 'poster']) query$.setValue(typed)
  await expect.poll(() => [...asked.keys()]).toEqual(['poster'])
  query$.setValue('flyer')
  await expect.poll(() => asked.size).toBe(2)
  asked.get('flyer')?.()
  await expect.poll(() => page.textContent).toContain('flyer')
  asked.get('poster')?.()
  await userEvent.click(page)
  expect(page.textContent).not.toContain('poster')
})

test('one that was moved leads to where it lives now, and is not restored beside it', async () => {
  const { server, show } = await openTestPage()
  const moved = anEntry('moved', { displayString: 'Moved', movedTo: { listId: 1, uuid: 'now' } })
  const listEntries = [moved, anEntry('old', { displayString: 'Old' })]
  server.answer('GET entries/search', () => ({ listEntries, lists: [], workspaces: [], listElements: [] }) as never)
  const page = show(<ArchivedEntries query$={ObservableValue('o')} />)
  await expect
    .poll(() => [...page.querySelectorAll('.ui-button')].map(each => each.textContent))
    .toEqual(['Open it there', 'Restore'])
})

test.each([
  ['listUser', ['Restore']],
  ['listContributor', []],
])('%s is offered what they may do in the archive', async (roleId, offered) => {
  const { server, show } = await openTestPage({ roleId })
  const listEntries = [anEntry('Show', { displayString: 'Show' })]
  server.answer('GET entries/search', () => ({ listEntries, lists: [], workspaces: [], listElements: [] }) as never)
  const page = show(<ArchivedEntries query$={ObservableValue('show')} />)
  await expect.poll(() => page.textContent).toContain('Show')
  expect([...page.querySelectorAll('.ui-button')].map(each => each.textContent)).toEqual(offered)
})

test('one whose restoring is refused stays here', async () => {
  const old = anEntry('old', { displayString: 'Old', deprecated_at: '2026-01-01T00:00:00.000Z' })
  const { server, show } = await openTestPage({ entries: [old] })
  server.answer(
    'GET entries/search',
    () => ({ listEntries: [old], lists: [], workspaces: [], listElements: [] }) as never,
  )
  server.refuseNext('RESTORE_LIST_ENTRY', 'FORBIDDEN', 2)
  const page = show(<ArchivedEntries query$={ObservableValue('o')} />)
  const press = async (title: string) => {
    const find = () =>
      [...page.querySelectorAll('button'), ...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].find(
        ({ textContent }) => textContent === title,
      )
    await expect.poll(find).toBeDefined()
    find()?.click()
  }
  await press(text('PLACE_ARCHIVE.RESTORE'))
  await press(text('ACTION_FAILED.DROP'))
  await expect.poll(() => page.textContent).toContain('Old')
})
