import { expect, test } from 'vitest'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { makeListExportService } from './export-service'

test.each([
  ['nothing was ticked off or said', {}, 1],
  ['something is to be ticked off', { checklists: [{ uuid: 'c', name: 'Sizes', items: [] }] }, 2],
])('a table that fits stays on one sheet where %s', async (_case, values, pageCount) => {
  const prices = Array.from({ length: 8 }, (_, index) => aField('Number', `price ${index}`))
  const { application, store } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), ...prices],
    entries: [anEntry('Logo', { title_text: 'Logo', ...values } as never)],
  })
  const { exportAsPdf } = makeListExportService({
    TavrikStore: store,
    ElementsTextTemplates: application.get('ElementsTextTemplates'),
    FormatService: application.get('FormatService'),
  } as never)
  const pdf = await exportAsPdf({ listId: 1, includeChecklists: true, includeComments: true })
  expect((await pdf.text()).match(/\/Type \/Page\b/g)).toHaveLength(pageCount)
})
