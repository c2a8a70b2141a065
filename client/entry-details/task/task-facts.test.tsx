import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

const due = { due_date: '2031-03-04' }
const evening = { evening_date: '2031-03-05' }

test.each([
  ['a task repeats by the day it is due', due, undefined],
  ['also when it has another date', { ...due, ...evening }, undefined],
  ['also when it has no date yet', {}, undefined],
  ['what has only another date repeats by that one, unless another is chosen', evening, 'Dateevening'],
])('%s', async (_case, values, asked) => {
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Date', 'due', { resourceRole: 'dueDate' }),
    aField('Date', 'evening'),
  ]
  const listEntry = anEntry('Italian', values)
  const lists = [aList({ resourceType: 'taskList' })]
  const { openEntry } = await openTestPage({ lists, elements, entries: [listEntry] })
  openEntry(listEntry)
  const named = (name: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith(name))
  await expect.poll(() => named('Never')).toBeDefined()
  await userEvent.click(named('Never') as HTMLElement)
  await expect.poll(() => document.querySelector('.tavrik-recurrence__interval')).not.toBeNull()
  expect(named('Date')?.textContent).toBe(asked)
})
