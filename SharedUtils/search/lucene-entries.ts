/** Searches in the lucene style over entries: each by itself, or a top entry with all below it as one page. */
import { memoize, unionBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeName, type ValueKey } from '../elements/element-categories'
import {
  compileLuceneTest,
  compileLuceneTree,
  getLuceneBooleanFilter,
  getLuceneDateFilter,
  getLuceneNumberFilter,
  getLuceneStringFilter,
  LUCENE_IMPLICIT_KEYWORD,
  type LuceneFieldNode,
  type LuceneNode,
  type LuceneQuery,
  readInstant,
  type ValueTest,
} from './lucene'

const LUCENE_FILTER_BY_ELEMENTCATEGORY: {
  readonly [Name in FieldTypeName]?: readonly [ValueKey, (node: LuceneNode) => ValueTest]
} = {
  Textfield: ['searchText', getLuceneStringFilter],
  Link: ['link', getLuceneStringFilter],
  Checkbox: ['checked', getLuceneBooleanFilter],
  Number: ['number', getLuceneNumberFilter],
  Formula: ['value', getLuceneNumberFilter],
  Date: ['date', getLuceneDateFilter],
}

interface Question {
  query: LuceneQuery
  elements: readonly ListElement[]
}

/** A query names fields by their roles, never by what people call them. */
function makeTermCompiler(elements: readonly ListElement[]): (node: LuceneFieldNode) => (entry: ListEntry) => boolean {
  const resolve = memoize((field: string) => {
    const element = elements.find(({ isPrimary, resourceRole }) =>
      field === LUCENE_IMPLICIT_KEYWORD ? isPrimary : resourceRole === field,
    )
    if (!element) return void console.warn(`Did not find any element for field: ${field}`)
    const { name } = elementcategoriesById[element.elementcategory]
    const [valueKey, compile] = LUCENE_FILTER_BY_ELEMENTCATEGORY[name] ?? []
    if (!compile) return void console.warn(`Unsupported elementcategory: ${name}`)
    return { key: `${element.uuid}_${valueKey}` as keyof ListEntry, compile }
  })
  return node => {
    const field = resolve(node.field)
    if (!field) return () => false
    const meets = field.compile(node)
    return entry => meets(entry[field.key])
  }
}

export const makeLuceneFilterForElements = ({ query, elements }: Question): ((entry: ListEntry) => boolean) =>
  compileLuceneTest(query, { field: makeTermCompiler(elements), isEmptyMet: true })

type PageTest = (entries: ListEntry[]) => ListEntry[]
/**
 * Each term may be met by another entry of the page. Gives those that met one, or none when the page as a whole does
 * not match.
 */
export function makeLuceneMultiFilterForElements({ query, elements }: Question): PageTest {
  const compileTerm = makeTermCompiler(elements)
  return compileLuceneTree<PageTest>(query, {
    empty: entries => entries,
    field(node) {
      const meets = compileTerm(node)
      return entries => entries.filter(meets)
    },
    join:
      (left, { compare, earlyReturn }, right) =>
      entries => {
        const ofLeft = left(entries)
        if (!ofLeft.length && earlyReturn) return []
        const ofRight = right(entries)
        return compare(ofLeft.length > 0, ofRight.length > 0) ? unionBy(ofLeft, ofRight, ({ uuid }) => uuid) : []
      },
  })
}

export interface SearchedList {
  elements: readonly ListElement[]
  /** Those that are not archived, as they are held. */
  getEntries(): readonly ListEntry[]
  /** Also an archived one. */
  findEntry(uuid: string): ListEntry | undefined
}

/** In the order in which they are met; nothing is looked at once there are enough. */
export function searchEntriesByTree(lists: readonly SearchedList[], query: LuceneQuery, limit: number): ListEntry[] {
  const found: ListEntry[] = []
  for (const { elements, getEntries } of lists) {
    const entries = found.length < limit ? getEntries() : []
    if (!entries.length) continue
    const matches = makeLuceneFilterForElements({ query, elements })
    for (const entry of entries) if (matches(entry) && found.push(entry) >= limit) break
  }
  return found
}

interface Page {
  rootEntry: ListEntry
  entries: ListEntry[]
  updated_at_unix: number
  test: PageTest
}
const timeOf = ({ updated_at }: ListEntry) => readInstant(updated_at) || 0

function gatherPages(
  { elements, getEntries, findEntry }: SearchedList,
  query: LuceneQuery,
  within: ReadonlySet<unknown> | undefined,
): Page[] {
  const entries = getEntries()
  if (!entries.length) return []
  const test = makeLuceneMultiFilterForElements({ query, elements })
  const tree = elements.find(({ elementcategory }) => elementcategoriesById[elementcategory].name === 'Subentries')
  const pages = new Map<string, Page>()
  for (const entry of entries) {
    const path = [...((tree && entry[`${tree.uuid}_parents`]) ?? []), entry.uuid]
    if (within && !path.some(uuid => within.has(uuid))) continue
    // Where the top entry is not at hand, the highest one that is takes its place.
    const rootEntry = findEntry(path.find(findEntry) as string) as ListEntry
    const page = pages.get(rootEntry.uuid) ?? { rootEntry, entries: [], updated_at_unix: timeOf(rootEntry), test }
    pages.set(rootEntry.uuid, page)
    page.entries.push(entry)
    page.updated_at_unix = Math.max(page.updated_at_unix, timeOf(entry))
  }
  return [...pages.values()]
}

/** The pages that changed last come first. `restrictToEntryUUIDs`: only these entries and what lies below them. */
export function searchPagesByTree(
  lists: readonly SearchedList[],
  {
    query,
    limit,
    restrictToEntryUUIDs,
  }: { query: LuceneQuery; limit: number; restrictToEntryUUIDs?: readonly unknown[] | null },
): { rootEntry: ListEntry; matched: ListEntry[] }[] {
  const within = restrictToEntryUUIDs ? new Set(restrictToEntryUUIDs) : undefined
  const pages = lists.flatMap(list => gatherPages(list, query, within))
  pages.sort(
    (page, other) =>
      other.updated_at_unix - page.updated_at_unix || (page.rootEntry.uuid < other.rootEntry.uuid ? -1 : 1),
  )
  const found = []
  for (const { rootEntry, entries, test } of pages) {
    if (found.length >= limit) break
    const matched = test(entries)
    if (matched.length) found.push({ rootEntry, matched })
  }
  return found
}
