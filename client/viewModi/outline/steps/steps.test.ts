import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { findNotebookElements } from '#shared/notebook/fields'
import { getReferencedBlockUuids, getReferencedPageTitles, getReferencedTaskUuids } from '#shared/notebook/references'
import { foldTitle } from '#shared/notebook/titles'
import { makeRandom } from '#shared/utils/random'
import { NotesCopy } from '../notes/notes'
import { walkBelow } from '../notes/tree'
import type { OutlineStep, StepContext } from './actions'
import { makeSteps } from './blocks'
import { makeSelectedSteps } from './selected'

const list = aList({ resourceType: 'notesList' })
const mirrored = (mirrorElementUUID: string) => ({ elementData: { childList: { id: 1 }, mirrorElementUUID } })
const elements = findNotebookElements([
  aField('Textfield', 'title', { isPrimary: true, resourceRole: 'title' }),
  aField('Subentries', 'tree', { resourceRole: 'subpages' }),
  aField('References', 'says', { resourceRole: 'mentions', ...mirrored('saidBy') }),
  aField('References', 'saidBy', { resourceRole: 'mentionsMirror', ...mirrored('says') }),
  aField('References', 'tasks', { resourceRole: 'attachedTasks', elementData: { childList: { id: 2 } } }),
])

/** `- ` begins a block, two blanks more a child. The first line is the page. */
function open(outline: string) {
  const notes = new NotesCopy(list, elements)
  const context: StepContext = { notes, findTaskTitle: () => undefined }
  const [title = '', ...lines] = outline.trim().split('\n')
  const page = anEntry('page', { title_text: title, tree_connected: true } as EntryValues as Partial<ListEntry>)
  notes.replace(new Map([[page.uuid, page]]))
  const steps = makeSteps(context)
  const root = () => notes.get('page') as ListEntry
  const shown = () => ({ root: root(), visible: walkBelow(notes, root()).map(({ entry }) => entry) })
  const take = (step: OutlineStep | undefined) => {
    if (step) notes.apply(step.actions)
    return step
  }
  if (lines.length) {
    const texts = lines.map(line => ({ text: line.trim().slice(2), indentation: line.search(/\S/) / 2 }))
    take(steps.paste(root(), { uuid: 'page', text: title, caret: 0 }, texts))
  }
  const textOf = (entry: ListEntry | undefined) => entry?.[notes.keys.text] ?? ''
  return {
    notes,
    context,
    steps,
    shown,
    take,
    textOf,
    find: (text: string) => shown().visible.find(entry => textOf(entry) === text) as ListEntry,
    show: () =>
      [
        textOf(root()),
        ...walkBelow(notes, root()).map(({ entry, level }) => `${'  '.repeat(level - 1)}- ${textOf(entry)}`),
      ].join('\n'),
  }
}

const written = (entry: ListEntry, text: string, caret: number) => ({ uuid: entry.uuid, text, caret })
const outline = 'Paper\n- abc\n  - child\n- def\n- \n  - \n- end'

test.each([
  ['Enter inside of a text', 'def', 'split', 1, 'Paper\n- abc\n  - child\n- d\n- ef\n- \n  - \n- end'],
  ['Enter at the start makes room above', 'def', 'split', 0, 'Paper\n- abc\n  - child\n- \n- def\n- \n  - \n- end'],
  ['Enter above children makes a child', 'abc', 'split', 2, 'Paper\n- ab\n  - c\n  - child\n- def\n- \n  - \n- end'],
  ['Backspace joins with the row above', 'def', 'joinWithAbove', 0, 'Paper\n- abc\n  - childdef\n- \n  - \n- end'],
  ['but no block with children', 'abc', 'joinWithAbove', 0, outline],
  ['Delete joins with the row below', 'child', 'joinWithBelow', 5, 'Paper\n- abc\n  - childdef\n- \n  - \n- end'],
  ['but no block with children either', 'def', 'joinWithBelow', 3, outline],
] as const)('%s', (_, name, step, caret, expected) => {
  const { find, steps, shown, take, show } = open(outline)
  take(steps[step](shown(), written(find(name), name, caret)))
  expect(show()).toBe(expected)
})

test('Enter in an empty block goes one level up, and right below the root it makes a block', () => {
  const { steps, shown, take, show, textOf } = open(outline)
  const empty = shown().visible.filter(entry => !textOf(entry))
  take(steps.split(shown(), written(empty[1] as ListEntry, '', 0)))
  expect(show()).toBe('Paper\n- abc\n  - child\n- def\n- \n- \n- end')
  take(steps.split(shown(), written(empty[1] as ListEntry, '', 0)))
  expect(show()).toBe('Paper\n- abc\n  - child\n- def\n- \n- \n- \n- end')
})

const log = 'Roast log\n- see [[Roast log]] and [[Roast]]'
test.each([
  ['before its title', 0, log.replace('\n', '\n- \n')],
  ['behind what is the title of another page', 5, log.replace('\n', '\n- \n')],
  ['within its title', 7, 'Roast l\n- og\n- see [[Roast l]] and [[Roast]]'],
])('Enter on a page %s takes no reference its name', (_, caret, expected) => {
  const { steps, shown, take, show } = open(log)
  take(steps.split(shown(), written(shown().root, 'Roast log', caret)))
  expect(show()).toBe(expected)
})

test('what a colleague writes meanwhile stays in a block, and in one that refers to a page with a new name', () => {
  const { notes, steps, find, take, show } = open('Paper\n- ask\n- see [[Ink]]')
  const theirs = [steps.write(find('ask').uuid, 'ask Ben'), steps.write(find('see [[Ink]]').uuid, 'now see [[Ink]]')]
  const ours = [
    steps.write(find('ask').uuid, 'please ask'),
    steps.write(notes.findPageByTitle('Ink')?.uuid ?? '', 'Pen'),
  ]
  for (const step of [...theirs, ...ours]) take(step)
  expect(show()).toBe('Paper\n- please ask Ben\n- now see [[Pen]]')
})

test('a block that becomes a page has a title, and no references that nobody could see', () => {
  const { notes, steps, find, take, show } = open('Paper\n- see [[Ink]]')
  take(steps.toPage(find('see [[Ink]]').uuid, 'see Ink'))
  expect(show()).toBe('Paper\n- [[see Ink]]')
  expect(notes.findPageByTitle('see Ink')?.says_references).toEqual([])
})

test('where two blocks join the caret stands between their texts, as they are written', () => {
  const uuid = '00000000-0000-4000-8000-000000000001'
  const { context, find, shown } = open(`Paper\n- ask !((${uuid}))\n- today`)
  const steps = makeSteps({ ...context, findTaskTitle: () => 'Ben' })
  const step = steps.joinWithAbove(shown(), written(find('today'), 'today', 0))
  expect(step?.focus?.caret).toBe(`ask !((${uuid}))(Ben)`.length)
})

test.each([
  ['def', 1, 'Paper\n- abc\n  - child\n  - def\n- end'],
  ['child', 1, undefined],
  ['child', -1, 'Paper\n- abc\n- child\n- def\n- end'],
  ['def', -1, undefined],
] as const)('%s goes %i levels deeper only where it can', (name, way, expected) => {
  const start = 'Paper\n- abc\n  - child\n- def\n- end'
  const { find, steps, shown, take, show } = open(start)
  const step = take(steps.changeDepth(shown().root, find(name).uuid, way))
  expect([Boolean(step), show()]).toEqual([Boolean(expected), expected ?? start])
})

test('selected blocks go deeper where they stand, and pass their neighbours together', () => {
  const { notes, context, find, shown, take, show } = open('Paper\n- a\n- b\n  - c\n- d\n- e\n- f')
  const steps = makeSelectedSteps(context)
  take(steps.changeDepth(shown().root, ['b', 'c', 'f'].map(find), 1))
  expect(show()).toBe('Paper\n- a\n  - b\n    - c\n- d\n- e\n  - f')
  take(steps.move(shown().root, [find('d'), find('e')], -1))
  expect(show()).toBe('Paper\n- d\n- e\n  - f\n- a\n  - b\n    - c')
  take(steps.move(shown().root, [find('d'), find('e')], 1))
  expect(show()).toBe('Paper\n- a\n  - b\n    - c\n- d\n- e\n  - f')
  expect(notes.get('page')?.tree_references).toHaveLength(3)
})

test('blocks that were cut come back in their order with what lay below them, in place of an empty one', () => {
  const { notes, context, steps, find, shown, take, show, textOf } = open('Paper\n- a\n  - b\n  - c\n    - d\n- e\n- ')
  const cut = [find('b'), find('c')]
  take(makeSelectedSteps(context).archive(cut))
  expect(show()).toBe('Paper\n- a\n- e\n- ')
  // As the store tells of it.
  notes.replace(new Map([...notes.values()].filter(entry => !entry.deprecated_at).map(entry => [entry.uuid, entry])))
  expect(cut.every(({ uuid }) => notes.isArchived(uuid))).toBe(true)
  const empty = shown().visible.find(entry => !textOf(entry)) as ListEntry
  const uuids = cut.map(({ uuid }) => uuid)
  take(steps.bringBack(shown().root, written(empty, '', 0), uuids))
  expect(show()).toBe('Paper\n- a\n- e\n- b\n- c\n  - d')
  expect([find('b').uuid, find('c').uuid]).toEqual(uuids)
  expect(uuids.some(uuid => notes.isArchived(uuid))).toBe(false)
})

test('a list that is pasted into an empty block takes its place, and keeps what lies below it', () => {
  const { steps, shown, take, show, textOf } = open('Paper\n- \n  - old')
  const lines = [
    { text: 'one', indentation: 0 },
    { text: 'deeper', indentation: 1 },
    { text: 'two [[Ink]]', indentation: 0 },
  ]
  const empty = shown().visible.find(entry => !textOf(entry)) as ListEntry
  take(steps.paste(shown().root, written(empty, '', 0), lines))
  expect(show()).toBe('Paper\n- one\n  - deeper\n  - old\n- two [[Ink]]')
})

test('a page takes all who name it along to its new title, and its own title is not taken by another case', () => {
  const { notes, steps, find, take, show } = open('Paper\n- see #ink and [[ink]]\n- #[[Ink]]')
  const ink = notes.findPageByTitle('INK') as ListEntry
  expect(steps.isTitleTaken(ink, 'paper ')).toBe(true)
  expect(steps.isTitleTaken(ink, 'INK')).toBe(false)
  take(steps.write(ink.uuid, 'Red ink'))
  expect(show()).toBe('Paper\n- see #[[Red ink]] and [[Red ink]]\n- #[[Red ink]]')
  expect(find('#[[Red ink]]').says_references).toEqual([ink.uuid])
})

test('after any keys the fields of references hold what the texts say, and the tree is whole', () => {
  const random = makeRandom(7)
  const { notes, steps, shown, take, textOf } = open('Paper\n- one\n- two\n  - three')
  const words = ['a [[Ink]] b', '#print', 'x', `((${random.uuid()}))`, `!((${random.uuid()}))`, ' ', '[[paper]]']
  const pick = <T>(items: readonly T[]): T => items[random.below(items.length)] as T
  for (let count = 0; count < 300; count++) {
    const now = shown()
    const entry = now.visible.length ? pick(now.visible) : now.root
    const text = textOf(entry)
    const at = written(entry, text, random.below(text.length + 1))
    const key = random.below(9)
    if (entry === now.root && key > 1) continue
    if (key === 0) take(steps.append(now.root))
    else if (key === 1) take(steps.split(now, at))
    else if (key === 2) take(steps.joinWithAbove(now, at))
    else if (key === 3) take(steps.joinWithBelow(now, at))
    else if (key === 4) take(steps.changeDepth(now.root, entry.uuid, pick([1, -1])))
    else if (key === 5) take(steps.move(now, entry.uuid, pick([1, -1])))
    else take(steps.write(entry.uuid, text.slice(0, at.caret) + pick(words) + text.slice(at.caret)))
  }
  const live = [...notes.values()].filter(({ deprecated_at }) => !deprecated_at)
  expect(live.length).toBeGreaterThan(20)
  for (const entry of live) {
    const text = textOf(entry)
    const isPage = !entry.tree_parents?.length
    const pages = getReferencedPageTitles(text).map(title => notes.findPageByTitle(title)?.uuid)
    const said = isPage ? [] : [...pages, ...getReferencedBlockUuids(text)]
    expect([text, [...(entry.says_references ?? [])].sort()]).toEqual([text, said.sort()])
    expect(entry.tasks_references ?? []).toEqual(isPage ? [] : getReferencedTaskUuids(text))
    for (const uuid of said)
      if (uuid && notes.get(uuid)) expect(notes.get(uuid)?.saidBy_references).toContain(entry.uuid)
  }
  const titles = live.filter(entry => !entry.tree_parents?.length).map(entry => foldTitle(textOf(entry)))
  expect(new Set(titles).size).toBe(titles.length)
})

test('a block that names an archived page goes on naming it, and only a new reference makes a page', () => {
  const { notes, steps, find, take } = open('Paper\n- about [[Gamma]] here')
  const block = find('about [[Gamma]] here')
  const archived = { uuid: 'gamma', listId: 1, displayString: 'Gamma', deprecated_at: '2031-03-03T08:00:00.000Z' }
  const present = { ...block, says_references: ['gamma'], says_references_sort: [archived] } as unknown as ListEntry
  notes.replace(new Map([notes.get('page') as ListEntry, present].map(entry => [entry.uuid, entry])))
  const pagesMadeBy = (step: OutlineStep | undefined) =>
    take(step)?.actions.filter(({ action }) => action === 'CREATE_LIST_ENTRY').length
  expect(pagesMadeBy(steps.write(block.uuid, 'all about [[Gamma]] here'))).toBe(0)
  expect(notes.get(block.uuid)).toMatchObject({ says_references: ['gamma'] })
  expect(pagesMadeBy(steps.write(block.uuid, 'all about [[Gamma]] and [[Delta]] here'))).toBe(1)
})
