import { expect, test, vi } from 'vitest'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('a field whose name is a whole question leaves room for the field that it goes to', async () => {
  const asked =
    'Which of the documents that we need for last year are still missing, and when can you bring them to us?'
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'asked', { name: asked })]
  const lists = [aList(), aList({ id: 2, uuid: 'clients', name: 'Clients' })]
  const { application } = await openTestPage({ lists, elements, entries: [anEntry('Anna', { title_text: 'Anna' })] })
  const models = application.get('ListModelService')
  vi.spyOn(models, 'getLastTargetList').mockResolvedValue(lists[1] as never)
  vi.spyOn(models, 'getListElementMapSuggestions').mockResolvedValue({
    sourceListElements: elements,
    targetListElements: elements.map(element => ({ ...element, listId: 2 })),
    suggestionsMap: { title: 'title' },
  } as never)
  void application
    .get('TavrikUiDialogService')
    .show('MoveEntriesDialog', { list: aList(), copyEntries: false, listEntryUuids: ['Anna'] })
    .catch(() => {})
  const rightOf = (selector: string) =>
    [...document.querySelectorAll(selector)].map(each => each.getBoundingClientRect().right)
  await expect.poll(() => rightOf('.tavrik-field-mapping td > *')).toHaveLength(4)
  expect(Math.max(...rightOf('.tavrik-field-mapping td > *'))).toBeLessThanOrEqual(rightOf('.tavrik-ui-dialog')[0] ?? 0)
})
