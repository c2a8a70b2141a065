import { expect, test } from 'vitest'
import { taskFields } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { type ShownView, selectionOfView, simpleExportOf } from './simple-export'

const listElements = taskFields.map((field, index) => ({ ...field, id: index + 1 }))
const notDone = { elementId: 2, modus: 'equals', negated: true, filterCategories: [3] }
const filter = { OR: { TERMS: [] } }
const byTitle = { column: 'title', direction: 'desc' }
const openFirst = { column: 'taskIsDone', direction: 'asc' }

test.each<[string, ShownView | undefined, string, object]>([
  [
    'tasks that are not on the screen',
    undefined,
    'taskList',
    { filter: { AND: { TERMS: [notDone] } }, orderBy: [{ column: 'sortOrder', direction: 'ASC' }] },
  ],
  ['a database that is not on the screen', undefined, 'database', { filter: undefined }],
  [
    'a table',
    { type: viewTypes.TABLE, settings: { filter, orderBy: [byTitle], doneTasksAreVisible: false } },
    'taskList',
    { filter, orderBy: [byTitle] },
  ],
  [
    'a list view that hides what is done',
    { type: viewTypes.LIST, settings: { filter, doneTasksAreVisible: false } },
    'taskList',
    {
      filter: { AND: { TERMS: [notDone], ...filter } },
      orderBy: [openFirst, { column: 'sortOrder', direction: 'asc' }],
    },
  ],
  [
    'a list view that shows it',
    { type: viewTypes.LIST, settings: { filter, orderBy: [byTitle] } },
    'taskList',
    { filter, orderBy: [openFirst, byTitle] },
  ],
])('the export of %s', (_, view, resourceType, expected) => {
  const withFields = { list: { resourceType }, listElements }
  expect(simpleExportOf(view ? selectionOfView(view, withFields) : {}, withFields)).toMatchObject(expected)
})
