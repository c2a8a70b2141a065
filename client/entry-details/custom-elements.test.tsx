/*
 * Opens entries in a test page and reads from the document which fields their details show. The
 * first test compares roles and kinds of list, the second what readers are told about
 * dependencies.
 */
import { expect, test } from 'vitest'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test.each([
  ['whoever may add files to a task sees where', 'taskList', 'listUser', ['files', 'hours', 'parts']],
  ['readers of a task see no heading above nothing', 'taskList', 'readOnlyListUser', ['hours', 'parts']],
  ['readers of a record neither', 'database', 'readOnlyListUser', ['hours', 'parts']],
])('%s', async (_case, resourceType, roleId, shown) => {
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Files', 'files'),
    aField('Subentries', 'parts'),
    aField('Number', 'hours'),
  ]
  // Logo has a part but no files, so `parts` is expected for readers and `files` is not. `hours`
  // has no value either and is expected all the same.
  const entries = [anEntry('Logo', { parts_references: ['Sketch'] }), anEntry('Sketch', { parts_parents: ['Logo'] })]
  const { openEntry } = await openTestPage({ lists: [aList({ resourceType })], elements, entries, roleId })
  openEntry(entries[0] as (typeof entries)[number])
  const names = () =>
    [...document.querySelectorAll('.tavrik-entry-field .ui-property__name, .tavrik-task-section > h2')]
      .map(({ textContent }) => textContent)
      .sort()
  // Polled because the fields appear only after they have loaded. The names are sorted, so their
  // order on the page is not tested.
  await expect.poll(names).toEqual(shown)
})

test.each([
  ['Logo', /^Waits for/],
  ['Sketch', /^Comes before/],
  ['Party', /^Empty$/],
])('readers of “%s” see its dependencies, or that there are none', async (title, expected) => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Dependencies', 'order')]
  // Only Logo stores a reference; what Sketch shows has to be derived from it.
  const entries = [anEntry('Logo', { order_references: ['Sketch'] }), anEntry('Sketch'), anEntry('Party')]
  const { openEntry } = await openTestPage({ lists: [aList()], elements, entries, roleId: 'readOnlyListUser' })
  openEntry(entries.find(({ uuid }) => uuid === title) as (typeof entries)[number])
  const value = () => document.querySelector('.tavrik-entry-field .ui-property__value')?.textContent
  await expect.poll(value).toMatch(expected)
})
