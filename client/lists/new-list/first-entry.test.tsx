/*
 * Checks in a real browser that input which begins before a new list's table is there ends up in
 * its entries. Each test calls `holdTypingFor` with the list's uuid, types or fills in something,
 * and only then shows the page. The page must be given the same list, as the uuid ties the two
 * together.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { holdTypingFor } from '#client/ui'
import type { List } from '#contract/lists'
import { aList, taskFields } from '#shared/entries/testing'
import { compose, sendToBrowser } from '../../core/pointer/testing'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'
import { ListPage } from '../list-page'

test('whoever types on after naming a list writes its first entry', async () => {
  const list = aList() as List
  const { store, show } = await openTestPage({ lists: [list] })
  holdTypingFor(list.uuid)
  // The space comes before any word, and the editor is expected to hold "Frog" without it.
  await userEvent.keyboard(' Fr')
  show(<ListPage initialList={list} initialListElements={taskFields} />)
  await userEvent.keyboard('og')
  // A function, because the input appears only later and each poll has to look again.
  const editor = () => document.querySelector<HTMLInputElement>('.tavrik-cell-editor > input:focus')
  await expect.poll(() => editor()?.value).toBe('Frog')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => store.entries({ listId: 1 }).load()).toMatchObject([{ title_text: 'Frog' }])
})

test('an input method finishes the first word of a new list before its table is there', async () => {
  const list = aList() as List
  const { show } = await openTestPage({ lists: [list] })
  holdTypingFor(list.uuid)
  // The composition starts before the page is shown, goes on in the table's editor and is then
  // replaced by the finished word.
  await compose('ち')
  const place = show(<ListPage initialList={list} initialListElements={taskFields} />)
  await expect.poll(() => place.querySelector('.tavrik-cell-editor')).not.toBeNull()
  await painted()
  await compose('ちゃ')
  await sendToBrowser('Input.insertText', { text: '茶' })
  await userEvent.keyboard(' 1')
  const editor = () => document.querySelector<HTMLInputElement>('.tavrik-cell-editor > input:focus')
  await expect.poll(() => editor()?.value).toBe('茶 1')
})

test('a table with more columns, pasted right after naming a list, comes in row by row', async () => {
  const list = aList() as List
  const { store, show } = await openTestPage({ lists: [list] })
  holdTypingFor(list.uuid)
  // As many tabs as there are fields, and one more, put "beside" in a column past the last field.
  const beside = `${'\t'.repeat(taskFields.length + 1)}beside`
  // `holdTypingFor` has moved the focus to a text area. Filling it directly stands for the paste.
  const early = document.activeElement as HTMLTextAreaElement
  early.value = `Frog${beside}\nToad${beside}`
  show(<ListPage initialList={list} initialListElements={taskFields} />)
  await userEvent.click(page.getByRole('button', { name: 'Add 2' }))
  // The entries arrive one after the other, so the store is asked until both are there in the
  // pasted order.
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load()).map(entry => entry.title_text))
    .toEqual(['Frog', 'Toad'])
})
