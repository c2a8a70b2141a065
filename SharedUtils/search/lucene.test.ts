/*
 * Runs ready-made lucene query trees over six small entries in memory and checks which entries or
 * pages come back, and in what order. `term`, `range` and `join` build the trees by hand, since
 * the searches parse no text. The cases share `lists` and leave it unchanged; results are compared
 * as joined uuids.
 */
import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import type { LuceneNode } from './lucene'
import { searchEntriesByTree, searchPagesByTree } from './lucene-entries'

const types = {
  title: 'Textfield',
  size: 'Number',
  due: 'Date',
  ok: 'Checkbox',
  stage: 'Categories',
  tree: 'Subentries',
} satisfies Record<string, FieldTypeName>
/**
 * Each key serves as uuid and as role, while the name is the type: `size:<5` reads `size_number`,
 * but `Number:5` finds no field.
 */
const elements = Object.entries(types).map(
  ([uuid, type], index): ListElement => ({
    id: index + 1,
    uuid,
    listId: 1,
    name: type,
    resourceRole: uuid,
    isPrimary: uuid === 'title',
    elementcategory: elementcategoriesByName[type].id,
  }),
)
const all = [
  {
    uuid: 'a',
    title_searchText: 'Planning the Fair',
    size_number: 1,
    due_date: '2031-03-01',
    ok_checked: true,
    updated_at: '2031-01-01',
  },
  {
    uuid: 'b',
    title_searchText: 'fair a*b',
    size_number: 5,
    due_date: '2031-03-01T08:00:00Z',
    ok_checked: false,
    tree_parents: ['a'],
  },
  { uuid: 'c', title_searchText: 'Printing', size_number: 12.5, tree_parents: ['a', 'b'], updated_at: '2031-01-03' },
  { uuid: 'd', title_searchText: 'Old printing', deprecated_at: '2031-01-01', updated_at: '2031-01-05' },
  { uuid: 'e', tree_parents: ['d'] },
  { uuid: 'f', title_searchText: 'Orphan', tree_parents: ['gone'] },
] as unknown as ListEntry[]
const lists = [
  {
    elements,
    // Leaves out only `d`, which `findEntry` still gives, so `d` can head the page of `e` without
    // being a match itself.
    getEntries: () => all.filter(({ deprecated_at }) => !deprecated_at),
    findEntry: (uuid: string) => all.find(entry => entry.uuid === uuid),
  },
]
const uuidsOf = (entries: readonly ListEntry[]) => entries.map(({ uuid }) => uuid).join('')

const term = (written: string): LuceneNode => {
  // Only the first colon divides, so a time keeps its own. A bare word leaves the group undefined,
  // and the default names the implicit field.
  const [, field = '<implicit>', text] = /^(?:(\w+):)?(.*)$/.exec(written) as string[]
  return { field, term: text }
}
/**
 * With either flag undefined both ends are exclusive: 1 to 12.5 with `inclusive_min` alone finds
 * 5, but neither 1 nor 12.5.
 */
const range = (term_min: string, term_max: string, inclusive_min?: boolean, inclusive_max?: boolean) => ({
  field: 'size',
  term_min,
  term_max,
  inclusive_min,
  inclusive_max,
})
const join = (left: string, operator: string, right: string) => ({ left: term(left), operator, right: term(right) })

// Without an operator only the left side of a tree counts, so `orphan` in the last case does not
// add `f`.
test.each<[string | LuceneNode, string]>([
  [{}, 'abcef'],
  ['*', 'abcef'],
  ['', ''],
  ['FAIR', 'ab'],
  ['*ing', 'c'],
  ['fair*', 'b'],
  ['*in*', 'ac'],
  ['a*b', 'b'],
  ['ok:TRUE', 'a'],
  ['ok:false', 'b'],
  ['ok:yes', ''],
  ['size:>=5', 'bc'],
  ['size:<5', 'a'],
  ['size:=5abc', 'b'],
  ['size:abc', ''],
  ['size:<Infinity', ''],
  [range('1', '5', true, true), 'ab'],
  [range('1', '5', false, true), 'b'],
  [range('1', '12.5', true), 'b'],
  [range('1', '*', true, true), ''],
  ['due:2031-03', 'a'],
  ['due:>2031-03-01', 'b'],
  ['due:<2031-03-01T09:30Z', 'ab'],
  ['due:2031-02-29', ''],
  ['due:<2031-02-30T08:00:00Z', ''],
  ['Number:5', ''],
  ['stage:*', ''],
  [join('fair', '<implicit>', 'plan'), 'a'],
  [join('fair', 'NOT', 'plan'), 'b'],
  [join('plan', 'OR NOT', 'fair'), 'acef'],
  [{ left: join('plan', 'OR', 'print'), right: term('orphan') }, 'ac'],
])('%j finds "%s"', (query, found) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(uuidsOf(searchEntriesByTree(lists, typeof query === 'string' ? term(query) : query, 100))).toBe(found)
})

// No entry meets `nothing`, so `AND` would not ask its right side; the error comes while the tree
// is compiled. `constructor` is inherited by plain objects and is refused because only own keys
// count as operators.
test.each([
  [{ left: term('nothing'), operator: 'AND', right: join('a', 'constructor', 'b') }, 'Invalid operator: constructor'],
  [{ term: 'fair' }, 'Invalid query expression'],
])('a faulty tree is refused, also where no entry gets to the fault', (query, message) =>
  expect(() => searchEntriesByTree(lists, query, 1)).toThrow(message),
)

// Page `a` takes its time from `c`, 3 January, and so follows `d` with 5 January; `f` has no time
// and counts as 0. In `ca` the match of the left term comes first.
test.each<[string, Partial<Parameters<typeof searchPagesByTree>[1]>, string[]]>([
  ['the latest first, also below an archived or a missing top', {}, ['d: e', 'a: abc', 'f: f']],
  ['the limit counts pages', { limit: 2 }, ['d: e', 'a: abc']],
  ['terms are met by different entries', { query: join('print', 'AND', 'plan') }, ['a: ca']],
  ['one entry rules its page out', { query: join('plan', 'NOT', 'print') }, []],
  ['a part of a page', { restrictToEntryUUIDs: ['b'] }, ['a: bc']],
  ['no part at all', { restrictToEntryUUIDs: [] }, []],
])('pages: %s', (_case, question, found) => {
  const pages = searchPagesByTree(lists, { query: {}, limit: 100, ...question })
  expect(pages.map(({ rootEntry, matched }) => `${rootEntry.uuid}: ${uuidsOf(matched)}`)).toEqual(found)
})
