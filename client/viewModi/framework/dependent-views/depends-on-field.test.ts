import { expect, test } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { listViewModi } from '#shared/views/view-types'
import { dependsOnField } from './depends-on-field'

const field = { id: 7, uuid: 'due', shortId: 'd1', elementcategory: elementcategoriesByName.Date.id }
const subtasks = { ...field, elementcategory: elementcategoriesByName.Subentries.id }

test.each<[string, keyof typeof listViewModi, object, typeof field | typeof subtasks, boolean]>([
  ['sums it up', 'KANBAN', { aggregateBy: 'd1' }, field, true],
  ['groups by another', 'KANBAN', { sortByX: 'd2' }, field, false],
  ['shows it as everything', 'TABLE', {}, field, true],
  ['hides it', 'TABLE', { due: { isHidden: true } }, field, false],
  ['never showed it', 'GANTT', {}, field, false],
  ['shows it beside the bars', 'GANTT', { due: { isHidden: false } }, field, true],
  ['is the tree of it', 'MINDMAP_V2', {}, subtasks, true],
  ['asks for it', 'FORM', { pages: [{}, { controls: [{ elementId: 7 }] }] }, field, true],
  ['only lists entries', 'LIST', { orderBy: [{ elementId: 7 }] }, field, false],
])('a view that %s', (_case, type, settings, of, expected) =>
  expect(dependsOnField({ type: listViewModi[type], settings: settings as Record<string, unknown> }, of)).toBe(
    expected,
  ),
)
