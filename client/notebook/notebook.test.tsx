import { expect, test } from 'vitest'
import { component, Html } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { writeSegment } from '#shared/entries/subentry-paths'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

const id = (place: number) => `00000000-0000-4000-8000-${String(place).padStart(12, '0')}`
const notesList = aList({ resourceType: 'notesList', name: 'Notes' }) as List
const toNotes = (mirrorElementUUID: string) => ({ elementData: { childList: { id: 1 }, mirrorElementUUID } })
const elements: ListElement[] = [
  aField('Textfield', 'title', { isPrimary: true, resourceRole: 'title' }),
  aField('Subentries', 'tree', { resourceRole: 'subpages' }),
  aField('References', 'says', { resourceRole: 'mentions', ...toNotes('saidBy') }),
  aField('References', 'saidBy', { resourceRole: 'mentionsMirror', ...toNotes('says') }),
]

/** One page, "Paper", with these blocks right below it. */
async function openNotebook(...blocks: string[]) {
  const note = (uuid: string, values: EntryValues): ListEntry =>
    anEntry(uuid, { tree_connected: true, displayString: values.title_text, ...values } as Partial<ListEntry>)
  const uuids = blocks.map((_, place) => id(place))
  const opened = await openTestPage({
    lists: [notesList],
    elements,
    entries: [
      note('page', { title_text: 'Paper', tree_path: writeSegment(1), tree_parents: [], tree_references: uuids }),
      ...blocks.map((title_text, place) =>
        note(id(place), {
          title_text,
          tree_path: `${writeSegment(1)}.${writeSegment(place + 1)}`,
          tree_parents: ['page'],
        }),
      ),
    ],
  })
  opened.application.get('CollectionService').setList(notesList)
  await opened.application.get('tavrikLazyLoad').load('tavrik.quillbrook')
  const entries = opened.application.get('QuillbrookEntriesService')
  await expect.poll(() => entries.connectedListEntries$.getValue().length).toBe(blocks.length + 1)
  const find = (uuid: string) => entries.connectedListEntriesByUuid$.getValue().get(uuid) as ListEntry
  return { ...opened, entries, find }
}

test.each([
  ['a page by its title, in any case', '[[PAPER]] #paper', 'PAPER #paper', 2],
  ['an alias', '[[Paper]](it)', 'it', 1],
  ['a page that is not there', '[[Nowhere]]', 'Nowhere', 0],
  ['a block by its text', `((${id(1)}))`, 'Second, with Paper', 1],
  ['itself, once', `x ((${id(0)}))`, 'x This block', 0],
  ['a block that leads round in a circle', `((${id(2)}))`, 'Third …', 1],
  ['a block and a task that are gone', `((${id(9)})) !((${id(9)}))`, 'Deleted block Deleted task', 0],
  ['no markup of others', '[[<img src=x onerror=alert(1)>]]', '<img src=x onerror=alert(1)>', 0],
  ['names inside of tags', '![#paper](/a.png)', '', 0],
])('a text shows %s', async (_case, written, expected, found) => {
  const { show, entries, find } = await openNotebook(written, 'Second, with [[Paper]]', `Third ((${id(0)}))`)
  // Drawn again once the parser is there.
  const Title = component('title', () => () => (
    <Html html={entries.getHtmlTitleForListEntry({ listEntry: find(id(0)) })} />
  ))
  const page = show(<Title />)
  await expect.poll(() => page.textContent?.trim()).toBe(expected)
  expect(page.querySelectorAll('[class*=reference]:not([class*=gone])')).toHaveLength(found)
  expect(page.querySelector('[onerror]')).toBeNull()
})

test('a plain mention becomes a reference, and the page says who refers to it', async () => {
  const { application, entries, find } = await openNotebook('Old paper, and `paper`')
  const listEntryToReference = find('page')
  await application
    .get('OutlineService')
    .replaceDisplayStringWithReference({ listEntry: find(id(0)), listEntryToReference })
  await expect.poll(() => find(id(0)).title_text).toBe('Old [[Paper]], and `paper`')
  expect(find('page').saidBy_references).toEqual([id(0)])
  expect(entries.findPageByTitle(' paper ')?.uuid).toBe('page')
})
