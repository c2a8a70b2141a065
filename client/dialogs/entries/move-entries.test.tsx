import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'

async function openMove(
  elements: ListElement[],
  entry: ListEntry,
  copyEntries = false,
  publicRole?: string,
  access = {},
  suggestionsMap: Record<string, string> = { title: 'title' },
  failure?: TavrikError,
) {
  const publicAccess = publicRole ? { uuid: 'public', provider: 'public' as const, roleId: publicRole } : null
  const lists = [aList(), aList({ id: 2, uuid: 'clients', name: 'Clients', publicAccess })]
  const { application, store } = await openTestPage({ lists, elements, entries: [entry] })
  const dora = { id: 1, displayname: 'Dora' }
  const others = { 1: { id: 3, displayname: 'Olaf', access }, 2: { id: 2, displayname: 'Clara' } }
  vi.spyOn(store, 'listUsers').mockImplementation(
    ({ listId }) =>
      ({ load: () => (failure ? Promise.reject(failure) : Promise.resolve([dora, others[listId as 1 | 2]])) }) as never,
  )
  const models = application.get('ListModelService')
  vi.spyOn(models, 'getLastTargetList').mockResolvedValue(lists[1] as never)
  vi.spyOn(models, 'getListElementMapSuggestions').mockResolvedValue({
    sourceListElements: elements,
    targetListElements: elements.map(element => ({ ...element, listId: 2 })),
    suggestionsMap,
  } as never)
  void application
    .get('TavrikUiDialogService')
    .show('MoveEntriesDialog', { list: aList(), copyEntries, listEntryUuids: [entry.uuid] })
    .catch(() => {})
}

test('a field whose name is a whole question leaves room for the field that it goes to', async () => {
  const asked =
    'Which of the documents that we need for last year are still missing, and when can you bring them to us?'
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'asked', { name: asked })]
  await openMove(elements, anEntry('Anna', { title_text: 'Anna' }))
  const rightOf = (selector: string) =>
    [...document.querySelectorAll(selector)].map(each => each.getBoundingClientRect().right)
  await expect.poll(() => rightOf('.tavrik-field-mapping td > *')).toHaveLength(4)
  expect(Math.max(...rightOf('.tavrik-field-mapping td > *'))).toBeLessThanOrEqual(rightOf('.tavrik-ui-dialog')[0] ?? 0)
})

test.each([
  ['moved', 1, false, 'and can then be read by Clara'],
  ['copied', 1, true, 'and can then be read by Clara'],
  ['moved without any', 0, false, 'In “Clients” it can also be read by Clara'],
])(
  'who will read the comments on an entry stands there before it is %s',
  async (_how, comment_count, copies, expected) => {
    await openMove([aField('Textfield', 'title', { isPrimary: true })], anEntry('Crack', { comment_count }), copies)
    const summary = () => document.querySelector('.tavrik-field-mapping__summary:last-child')?.textContent
    await expect.poll(summary).toBeDefined()
    await expect.poll(() => document.querySelector('.tavrik-field-mapping')).not.toBeNull()
    expect(summary()).toContain(expected)
    expect(summary()?.includes('they can still be read by Olaf')).toBe(!copies)
  },
)

test.each([
  ['readOnlyListUser', true],
  ['writeOnlyListUser', false],
])('whoever moves an entry to a list that strangers open as %s is told if they can read it', async (role, can) => {
  await openMove([aField('Textfield', 'title', { isPrimary: true })], anEntry('Crack'), false, role)
  await expect.poll(() => document.querySelector('.tavrik-field-mapping')).not.toBeNull()
  const summary = document.querySelector('.tavrik-field-mapping__summary:last-child')?.textContent
  expect(summary?.includes('“Clients” is public')).toBe(can)
})

test.each([
  ['Crack', true],
  ['Wall', false],
])('who is shown only entries called %s is named where they find what is moved', async (shown, isNamed) => {
  const title = aField('Textfield', 'title', { isPrimary: true })
  const filter = { AND: { TERMS: [{ elementId: title.id, modus: 'contains', text: shown }] } }
  const entry = anEntry('Crack', { title_text: 'Crack' })
  await openMove([title], entry, false, undefined, { entryRestrictions: { filter } })
  const summary = () => document.querySelector('.tavrik-field-mapping__summary:last-child')?.textContent
  await expect.poll(summary).toContain('keeps the originals')
  await expect.poll(() => document.querySelector('.tavrik-field-mapping')).not.toBeNull()
  expect(summary()?.includes('Olaf')).toBe(isNamed)
})

test.each([
  ['go along', { guests: 'guests' }, true],
  ['stay', {}, false],
])('the originals lose their references only where these %s', async (_what, map, areLost) => {
  const guests = aField('References', 'guests', { elementData: { childList: { id: 3 } } as never })
  const entry = anEntry('Party', { guests_references: ['Ada'] } as Partial<ListEntry>)
  await openMove([aField('Textfield', 'title', { isPrimary: true }), guests], entry, false, undefined, {}, map)
  const summary = () => document.querySelector('.tavrik-field-mapping__summary:last-child')?.textContent
  await expect.poll(() => document.querySelector('.tavrik-field-mapping')).not.toBeNull()
  expect(summary()).toContain('keeps the originals')
  expect(summary()?.includes('except for references')).toBe(areLost)
})

test.each<[string, ErrorKey, boolean]>([
  ['says so where their request got lost', 'NOT_AVAILABLE_OFFLINE', true],
  ['keeps quiet for whoever may not see them', 'FORBIDDEN', false],
])(
  'who can’t be told the other readers is not told that there are none: the question %s',
  async (_case, key, isTold) => {
    const entry = anEntry('Crack')
    await openMove(
      [aField('Textfield', 'title', { isPrimary: true })],
      entry,
      false,
      undefined,
      {},
      {},
      new TavrikError(key),
    )
    await expect.poll(() => document.querySelector('.tavrik-field-mapping')).not.toBeNull()
    const summary = document.querySelector('.tavrik-field-mapping__summary:last-child')?.textContent
    expect(summary?.includes('could not be found out who else reads “Clients”')).toBe(isTold)
  },
)
