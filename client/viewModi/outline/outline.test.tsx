import { expect, onTestFinished, test, vi } from 'vitest'
import { page as browser, userEvent } from 'vitest/browser'
import { mount, ObservableValue } from '#client/core'
import { typeKeys } from '#client/ui'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List, ListElement } from '#contract/lists'
import { writeSegment } from '#shared/entries/subentry-paths'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { getReferencedBlockUuids, getReferencedPageTitles } from '#shared/notebook/references'
import { foldTitle } from '#shared/notebook/titles'
import { makeRandom } from '#shared/utils/random'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'

const notesList = aList({ resourceType: 'notesList', name: 'Notes' })
const taskList = aList({ id: 2, resourceType: 'taskList', name: 'Tasks' })
const referring = (listId: number, mirrorElementUUID: string) => ({
  elementData: { childList: { id: listId }, mirrorElementUUID },
})
const elements: ListElement[] = [
  aField('Textfield', 'title', { isPrimary: true, resourceRole: 'title' }),
  aField('Subentries', 'tree', { resourceRole: 'subpages' }),
  aField('References', 'says', { resourceRole: 'mentions', ...referring(1, 'saidBy') }),
  aField('References', 'saidBy', { resourceRole: 'mentionsMirror', ...referring(1, 'says') }),
  aField('References', 'tasks', { resourceRole: 'attachedTasks', ...referring(2, 'notes') }),
  aField('Files', 'files', { resourceRole: 'files' }),
  aField('Textfield', 'task', { isPrimary: true, resourceRole: 'title', listId: 2 }),
]

interface ForEntry {
  listId: number
  entryUUID: string
  elementUUID: string
  files: readonly File[]
}

/** All blocks stand right below the page. */
async function openNotebook(
  blocks: readonly string[] = [],
  { roleId, showPath = false }: { roleId?: string; showPath?: boolean } = {},
) {
  const uuids = blocks.map((_, place) => `00000000-0000-4000-8000-${String(place).padStart(12, '0')}`)
  const note = (uuid: string, values: EntryValues): ListEntry =>
    anEntry(uuid, { tree_connected: true, displayString: values.title_text, ...values } as Partial<ListEntry>)
  const page = await openTestPage({
    workspaces: [
      { id: 1, uuid: 'notebook', name: 'Ideas', resourceType: 'notebook', parentWorkspaceId: null, visibility: 0 },
    ],
    lists: [notesList, taskList],
    elements: elements.map(element => (element.uuid === 'tree' ? { ...element, elementData: { showPath } } : element)),
    ...(roleId && { roleId }),
    entries: [
      note('page', { title_text: 'Paper', tree_path: writeSegment(1), tree_parents: [], tree_references: uuids }),
      ...blocks.map((text, place) =>
        note(uuids[place] as string, {
          title_text: text,
          tree_path: `${writeSegment(1)}.${writeSegment(place + 1)}`,
          tree_parents: ['page'],
        }),
      ),
    ],
  })
  await browser.viewport(1000, 700)
  page.application.get('CollectionService').setList(notesList as List)
  await page.application.get('tavrikLazyLoad').load('tavrik.quillbrook')
  const { Outline } = await import('./outline')
  const place = document.createElement('div')
  place.style.cssText = 'display: flex; width: 900px; height: 600px'
  document.body.append(place)
  const rootEntryUuid$ = ObservableValue('page')
  let scope = page.scope.child('outline')
  /** As on the way to another page. */
  const reopen = () => {
    scope.end()
    scope = page.scope.child('outline')
    mount(scope, place, <Outline rootEntryUuid$={rootEntryUuid$} />)
  }
  reopen()
  onTestFinished(() => {
    scope.end()
    place.remove()
  })
  await expect.poll(() => place.querySelector('h1')?.textContent).toContain('Paper')
  const rows = () =>
    [...place.querySelectorAll<HTMLElement>('[role=treeitem]')]
      .filter(row => row.style.visibility !== 'hidden')
      .sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)
  const show = () =>
    rows().map(row => {
      const text = row.querySelector('.tavrik-outline__painted, .tavrik-outline-view__row__text')?.textContent ?? ''
      return '  '.repeat(Number(row.ariaLevel) - 1) + text.replace('\u200b', '')
    })
  const read = async () => {
    const entries = new Map((await page.store.entries({ listId: 1 }).load({})).map(entry => [entry.uuid, entry]))
    const lines = (uuid: string, level: number): string[] =>
      (entries.get(uuid)?.tree_references ?? []).flatMap(child => [
        '  '.repeat(level) + (entries.get(child)?.title_text ?? ''),
        ...lines(child, level + 1),
      ])
    return lines('page', 0)
  }
  const press = (text: string) =>
    rows()
      .find(row => row.textContent?.includes(text))
      ?.querySelector<HTMLElement>('.tavrik-outline-view__text')
      ?.click()
  await painted()
  return { ...page, place, rows, show, read, press, rootEntryUuid$, reopen }
}

test('an outline is written by keys alone, without a pause, and is the same in the store', async () => {
  const { place, show, read, store } = await openNotebook()
  place.querySelector<HTMLElement>('.tavrik-outline-view__more')?.click()
  await userEvent.keyboard('one{Enter}{Tab}two{Enter}three{Enter}{Shift>}{Tab}{/Shift}four{Enter}five')
  const expected = ['one', '  two', '  three', 'four', 'five']
  await expect.poll(show).toEqual(expected)
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual(expected)
  expect(await store.entries({ listId: 1 }).load({})).toHaveLength(6)
})

test('a notebook that numbers its pages and blocks does so while they are written', async () => {
  const { place, press } = await openNotebook(['one', 'two'], { showPath: true })
  const numbers = () => [...place.querySelectorAll('.tavrik-outline-view__number')].map(each => each.textContent).sort()
  await expect.poll(numbers).toEqual(['1', '1.1', '1.2'])
  press('one')
  await userEvent.keyboard('{End}{Enter}{Tab}below')
  await expect.poll(numbers).toEqual(['1', '1.1', '1.1.1', '1.2'])
})

test('a new page has what was typed before it was there, with the depth of its blocks', async () => {
  const { application, store, place, show, rootEntryUuid$ } = await openNotebook()
  application.get('QuillbrookTypingAheadService').hold()
  await userEvent.keyboard('{Enter}Ink{Enter}')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'one\ttwo')
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await userEvent.keyboard('{Enter}{Tab}three{Enter}four{Enter}{Shift>}{Tab}{/Shift}five')
  await store.dispatch(
    store.entry({ listId: 1, uuid: 'ink' }).create({ title_text: '', tree_connected: true } as EntryValues),
  )
  rootEntryUuid$.setValue('ink')
  await expect.poll(show).toEqual(['one\ttwo', '  three', '  four', 'five'])
  expect(place.querySelector('h1')?.textContent).toContain('Ink')
})

test('Delete at the end of a title takes the first block into it, unless that refers to something', async () => {
  const { place, show, read } = await openNotebook([' and glue', 'see [[Ink]]'])
  const title = () => place.querySelector('h1')?.textContent?.replace('\u200b', '')
  place.querySelector('h1')?.click()
  await userEvent.keyboard('{End}{Delete}')
  await expect.poll(title).toBe('Paper and glue')
  await userEvent.keyboard('{End}{Delete}{Escape}')
  await expect.poll(read).toEqual(['see [[Ink]]'])
  expect([title(), ...show()]).toEqual(['Paper and glue', 'see Ink'])
})

test('keys lead through a page, and from the block that was left on to its neighbours', async () => {
  const { press, application, place } = await openNotebook(['one', 'two', 'three'])
  // As on its own screen: the page that is open counts as selected.
  application.get('CollectionServiceSelectedEntries').replaceSelection({ listId: 1, selectedUuids: ['page'] })
  place.querySelector<HTMLElement>('h1')?.focus()
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.matches('.tavrik-outline-view__dot')).toBe(true)
  const focused = () => document.activeElement?.textContent
  press('two')
  await userEvent.keyboard('{Escape}')
  await expect.poll(focused).toBe('two')
  application.get('CollectionServiceSelectedEntries').replaceSelection({ listId: 1, selectedUuids: ['page'] })
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(focused).toBe('three')
})

test('all that a page selects are its blocks, also while none of them is selected', async () => {
  const { press, application } = await openNotebook(['one', 'two'])
  press('one')
  await userEvent.keyboard('{Escape}{Control>}a{/Control}')
  const selection = application.get('CollectionServiceSelectedEntries')
  expect(selection.getSelectAllFlag({ listId: 1 })).toBe(false)
  expect(selection.getSelectedListEntryUuids({ listId: 1 })).toHaveLength(2)
})

test('selected blocks are copied as a list, also by readers', async () => {
  const { press, show } = await openNotebook(['one', '**two** of [three](https://example.org/3)', 'three'], {
    roleId: 'readOnlyListUser',
  })
  await expect.poll(show).toEqual(['one', 'two of three', 'three'])
  press('one')
  await userEvent.keyboard('{Escape}{Control>}a{/Control}')
  const clipboardData = new DataTransfer()
  document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
  expect(clipboardData.getData('text/plain')).toBe('- one\n- **two** of [three](https://example.org/3)\n- three')
  const formatted = clipboardData.getData('text/html')
  expect(formatted).toMatch(
    /^<ul data-copied-from="markdown"><li>one<\/li><li><strong>two<\/strong> of <a [^>]*href="https:..example.org.3"[^>]*>three<\/a><\/li><li>three<\/li><\/ul>$/,
  )
})

test('blocks that are cut come back where they are pasted, and are made anew where they stand already', async () => {
  const code = '```\nif x:\n  y()\n\nz()\n```'
  const { press, show, read, store, reopen } = await openNotebook(['one', 'two', code])
  await expect.poll(() => show().slice(0, 2)).toEqual(['one', 'two'])
  const uuidsOf = async (text: string) =>
    (await store.entries({ listId: 1 }).load({})).filter(entry => entry.title_text === text).map(({ uuid }) => uuid)
  const before = await uuidsOf(code)
  press('two')
  const clipboardData = new DataTransfer()
  const tell = (name: string) =>
    (document.activeElement ?? document.body).dispatchEvent(
      new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }),
    )
  await userEvent.keyboard('{Escape}{ArrowDown}')
  tell('cut')
  await expect.poll(read).toEqual(['one', 'two'])
  reopen()
  await expect.poll(show).toEqual(['one', 'two'])
  press('one')
  await userEvent.keyboard('{Home}{Enter}{ArrowUp}')
  tell('paste')
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual([code, 'one', 'two'])
  expect(await uuidsOf(code)).toEqual(before)
  press('two')
  await userEvent.keyboard('{Escape}{ArrowUp}')
  tell('paste')
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual([code, 'one', code, 'two'])
})

test('keys select some blocks, from the one that was left and from all of them', async () => {
  const { press, application } = await openNotebook(['one', 'two', 'three'])
  const count = () =>
    application.get('CollectionServiceSelectedEntries').getSelectedListEntryUuids({ listId: 1 }).length
  press('one')
  await userEvent.keyboard('{Escape}{Shift>}{ArrowDown}{/Shift}')
  await expect.poll(count).toBe(2)
  await userEvent.keyboard('{Control>}a{/Control}')
  await expect.poll(count).toBe(3)
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
  await expect.poll(count).toBe(2)
  await userEvent.keyboard('{Control>}a{/Control}{ArrowDown}')
  await expect.poll(count).toBe(1)
})

test('a reference that was closed a moment ago leaves Enter to the block', async () => {
  const { press, show, place } = await openNotebook(['Ask'])
  press('Ask')
  await userEvent.keyboard(' [[[[Ink')
  await expect.poll(() => document.querySelector('[role=option]')?.textContent).toContain('Ink')
  // No time passes between them.
  for (const key of [']', ']', 'Enter'])
    place
      .querySelector('textarea')
      ?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  await userEvent.keyboard('next')
  await expect.poll(show).toEqual(['Ask Ink', 'next'])
})

test('Enter in a reference leaves it whole, and makes no page of a name that is half typed', async () => {
  const { press, show, read, store } = await openNotebook(['Ask'])
  press('Ask')
  // The first Escape closes what is offered.
  await userEvent.keyboard(' [[[[Gif{Escape}{Enter}see [[[[Paper{Escape}{Enter}next')
  await expect.poll(show).toEqual(['Ask [[Gif', 'see Paper', 'next'])
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual(['Ask [[Gif', 'see [[Paper]]', 'next'])
  expect(await store.entries({ listId: 1 }).load({})).toHaveLength(4)
})

test('a page that goes to the background keeps what was written before an unfinished reference', async () => {
  const { press, show, read, store } = await openNotebook(['Ask'])
  press('Ask')
  await userEvent.keyboard(' for samples #pri')
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  hidden.mockRestore()
  await expect.poll(read).toEqual(['Ask for samples '])
  expect(await store.entries({ listId: 1 }).load({})).toHaveLength(2)
  await userEvent.keyboard('nt{Escape}{Escape}')
  await expect.poll(show).toEqual(['Ask for samples #print'])
  await expect.poll(read).toEqual(['Ask for samples #print'])
})

test('a long list that is pasted leaves people at its end, in sight', async () => {
  const { press, place, show } = await openNotebook(['Paste here'])
  press('Paste here')
  const clipboardData = new DataTransfer()
  clipboardData.setData(
    'text/plain',
    Array.from({ length: 80 }, (_, place) => `${place % 2 ? '  ' : ''}- item ${place}`).join('\n'),
  )
  const field = place.querySelector('textarea') as HTMLTextAreaElement
  const paste = () =>
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  paste()
  // Whoever takes it back writes on where they were.
  await userEvent.keyboard('{Control>}z{/Control}!')
  await expect.poll(show).toEqual(['Paste here!'])
  paste()
  await userEvent.keyboard(' and more')
  await expect.poll(() => show().at(-1)).toBe('  item 79 and more')
  await expect.poll(() => field.getBoundingClientRect().bottom).toBeLessThan(place.getBoundingClientRect().bottom)
})

test('a picture that was pasted and taken back leaves its block, another one stays', async () => {
  const { press, place, store, application } = await openNotebook(['Ink'])
  const upload = async ({ listId, entryUUID: uuid, elementUUID: elementUuid, files }: ForEntry) => {
    const stored = files.map(({ name = '' }, index) => ({
      id: name.length + index,
      uuid: name,
      shortId: name.slice(0, 3),
      fileName: name,
      listId,
      mimetype: 'image/png',
    }))
    await store.dispatch(store.entry({ listId, uuid }).addFiles({ files: stored, elementUuid }))
    return stored
  }
  vi.spyOn(application.get('TavrikFileUploadService'), 'uploadFilesForEntry').mockImplementation(upload as never)
  press('Ink')
  const field = place.querySelector('textarea') as HTMLTextAreaElement
  const paste = async (name: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['…'], name, { type: 'image/png' }))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    await expect.poll(() => field.value).toContain(name)
  }
  await paste('nib.png')
  await paste('payroll.png')
  await userEvent.keyboard('{Control>}z{/Control}{Escape}')
  const names = async () =>
    ((await store.entries({ listId: 1 }).load({})).flatMap(entry => entry.files_filesData ?? []) as StoredFile[]).map(
      ({ fileName }) => fileName,
    )
  await expect.poll(names).toEqual(['nib.png'])
})

test('one undo takes back one step, words before it, and the caret stays where people write', async () => {
  const { press, show, read } = await openNotebook(['Ink', 'Paper'])
  press('Paper')
  await userEvent.keyboard(' cut{Enter}and glue{Tab}')
  await expect.poll(show).toEqual(['Ink', 'Paper cut', '  and glue'])
  const undone = [
    ['Ink', 'Paper cut', 'and glue'],
    ['Ink', 'Paper cut', ''],
    ['Ink', 'Paper cut'],
    ['Ink', 'Paper'],
  ]
  for (const expected of undone) {
    await userEvent.keyboard('{Control>}z{/Control}')
    await expect.poll(show).toEqual(expected)
  }
  await userEvent.keyboard('{End}!{Escape}')
  await expect.poll(read).toEqual(['Ink', 'Paper!'])
})

test('keys that follow an undo without a pause mean the block to which it leads', async () => {
  const { place, show, read } = await openNotebook()
  place.querySelector<HTMLElement>('.tavrik-outline-view__more')?.click()
  await userEvent.keyboard('one{Enter}two{Enter}')
  // As a macro types: the store has no time in between.
  for (const key of [{ key: 'z', ctrlKey: true }, { key: 'Tab' }])
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }))
  await expect.poll(show).toEqual(['one', '  two'])
  await userEvent.keyboard('s')
  await expect.poll(show).toEqual(['one', '  twos'])
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual(['one', '  twos'])
})

test('words and steps that follow an undo without a pause are written where it leads', async () => {
  const { place, show, read } = await openNotebook()
  place.querySelector<HTMLElement>('.tavrik-outline-view__more')?.click()
  await userEvent.keyboard('one{Enter}two{Enter}')
  const press = (key: string, ctrlKey = false) => ({ key, ctrlKey, shiftKey: false, bubbles: true, cancelable: true })
  const undo = () => void document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', press('z', true)))
  const keys = (...names: string[]) => names.map(name => press(name))
  await typeKeys([
    undo,
    ...keys('!', 'Enter', ...'threex', 'Backspace', 'Enter'),
    undo,
    ...keys(...' more', 'Enter', ...'four', 'Enter', 'Tab', 'x'),
    undo,
    undo,
    undo,
    ...keys('!'),
  ])
  const expected = ['one', 'two!', 'three more', 'four!']
  await expect.poll(show).toEqual(expected)
  await userEvent.keyboard('{Escape}')
  await expect.poll(read).toEqual(expected)
  await expect.poll(show).toEqual(expected)
})

test('what is written behind a change that keeps the store busy reaches it without waiting for that', async () => {
  const { press, read, store } = await openNotebook(['Paste here'])
  press('Paste here')
  let answer = () => {}
  const { dispatch } = store
  vi.spyOn(store, 'dispatch').mockImplementationOnce(async (...given) => {
    const answered = dispatch(...given)
    await new Promise<void>(resolve => {
      answer = resolve
    })
    return answered
  })
  await userEvent.keyboard('{End}{Enter}one{Enter}two{Enter}')
  await expect.poll(read).toEqual(['Paste here', 'one', 'two', ''])
  answer()
})

test('what others do to the block that is written leaves what was typed', async () => {
  const { press, show, read, store, server, place } = await openNotebook(['red ink', 'glue'])
  press('red ink')
  await userEvent.keyboard('{End} dries')
  const [first = '', second = ''] = [...place.querySelectorAll('[role=treeitem]')].map(
    row => row.getAttribute('outline-list-entry-uuid') ?? '',
  )
  await server.doElsewhere(store.entry({ listId: 1, uuid: first }).update({ title_text: 'dark red ink' }))
  await expect.poll(show).toEqual(['dark red ink dries', 'glue'])
  await userEvent.keyboard(' soon{Escape}')
  await expect.poll(read).toEqual(['dark red ink dries soon', 'glue'])

  press('glue')
  await userEvent.keyboard('{End} holds')
  await server.doElsewhere(store.entry({ listId: 1, uuid: second }).deprecate())
  await expect.poll(() => document.body.textContent).toContain('Not saved: glue holds')
  const keep = [...document.querySelectorAll('button')].find(button => button.textContent === 'Keep the text')
  keep?.click()
  await expect.poll(read).toEqual(['dark red ink dries soon', 'glue holds'])
})

test('readers see the outline, and nothing of it can be written', async () => {
  const { press, place, rows } = await openNotebook(['Ink'], { roleId: 'readOnlyListUser' })
  press('Ink')
  await userEvent.keyboard('x{Enter}')
  await painted()
  expect(rows()).toHaveLength(1)
  expect(place.querySelector('.tavrik-outline-view__more, .tavrik-outline__painted')).toBeNull()
})

test('after three hundred keys in any order the page shows what is stored, and references say what the texts say', async () => {
  const { press, rows, store } = await openNotebook(['Ink', 'Paper', 'Glue'])
  const random = makeRandom(36)
  // A bracket is written twice for the keyboard of tests.
  const keys = [
    ...[
      'a',
      'b ',
      '#print ',
      '[[[[Ink]] ',
      '[[[[new ink]]',
      '((',
      '/bo',
      ' ',
      '{Enter}',
      '{Enter}',
      '{Enter}',
      '{Tab}',
    ],
    ...['{Shift>}{Tab}{/Shift}', '{Backspace}', '{Backspace}', '{Delete}', '{Home}', '{End}', '{ArrowUp}'],
    ...['{ArrowDown}', '{ArrowLeft}', '{Alt>}{ArrowUp}{/Alt}', '{Alt>}{ArrowDown}{/Alt}', '{Control>}z{/Control}'],
    ...['{Control>}y{/Control}', '{Control>}b{/Control}', '{Control>}{Alt>}{ArrowDown}{/Alt}{/Control}'],
  ]
  press('Paper')
  for (let part = 0; part < 10; part++)
    await userEvent.keyboard(Array.from({ length: 30 }, () => keys[random.below(keys.length)]).join(''))
  await userEvent.keyboard('{Escape}{Escape}')
  await expect.poll(() => store.isQueueEmpty()).toBe(true)

  const entries = await store.entries({ listId: 1 }).load({})
  const titles = new Map(
    entries.flatMap(entry => (entry.tree_parents?.length ? [] : [[foldTitle(entry.title_text), entry.uuid] as const])),
  )
  const blocks = entries.filter(entry => entry.tree_parents?.length)
  expect(blocks.length).toBeGreaterThan(10)
  for (const { title_text, says_references } of blocks) {
    const said = [
      ...getReferencedPageTitles(title_text ?? '').map(title => titles.get(foldTitle(title))),
      ...getReferencedBlockUuids(title_text ?? ''),
    ]
    expect([title_text, [...(says_references ?? [])].sort()]).toEqual([title_text, said.sort()])
  }
  const byPath = blocks.toSorted((one, other) => ((one.tree_path ?? '') < (other.tree_path ?? '') ? -1 : 1))
  const shown = rows().map(row => [row.getAttribute('outline-list-entry-uuid'), Number(row.ariaLevel)])
  expect(shown.length).toBeGreaterThan(5)
  // Some are closed, or out of sight.
  const inSight = new Set(shown.map(([uuid]) => uuid))
  expect(shown).toEqual(
    byPath.flatMap(({ uuid, tree_parents }) => (inSight.has(uuid) ? [[uuid, tree_parents?.length]] : [])),
  )
})
