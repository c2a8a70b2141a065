/**
 * How a form changes while several people design it at once.
 * Always true: a change names the pages, questions and rules that it is about, and all others keep what they have. So nobody
 * takes away what a colleague has added meanwhile.
 */
import { isEqual, keyBy, maxBy, omit, omitBy, pick, pickBy, union, uniq } from 'es-toolkit'
import { joinParts } from '../utils/join-parts'
import type { FormChange, FormEdit } from './form-change'
import type { FormPage } from './pages'

type Values = Readonly<Record<string, unknown>>
interface Row {
  key: string
}
const parts = ['controls', 'conditionalLogic'] as const
type Part = (typeof parts)[number]
const rowsOf = (page: FormPage, part: Part): readonly Row[] => page[part] ?? []
const has = (rows: readonly Row[], key: string) => rows.some(row => row.key === key)

/** `behind`: the key of its neighbour; null: it comes first. Behind one that is gone it comes last. */
export function placeBehind<Item extends Row>(
  rows: readonly Item[],
  row: Item,
  behind: string | null,
): readonly Item[] {
  // Cut and put, as a filter would take several times as long: a change can hold thousands of moves.
  const placed = [...rows]
  const former = rows.findIndex(({ key }) => key === row.key)
  if (former >= 0) placed.splice(former, 1)
  const place = behind === null ? 0 : placed.findIndex(({ key }) => key === behind) + 1 || placed.length
  placed.splice(place, 0, row)
  return placed
}
function putRow<Item extends Row>(rows: readonly Item[], row: Item, behind: string | null | undefined) {
  if (behind !== undefined) return placeBehind(rows, row, behind)
  return has(rows, row.key) ? rows.map(other => (other.key === row.key ? row : other)) : [...rows, row]
}

function editPage(
  pages: readonly FormPage[],
  { page: key, values, behind, seen }: FormEdit,
  isUndo: boolean,
): readonly FormPage[] {
  const known = pages.find(page => page.key === key)
  // A colleague may have put a question there.
  if (values === null) return pages.filter(page => page.key !== key || page.controls.length > 0)
  if (!known && behind === undefined) return pages
  // Its questions and rules change one by one.
  const given = omit({ ...values } as Partial<FormPage>, ['key', ...parts])
  const own = known && seen ? joinParts(pick(known, Object.keys(given) as never[]), seen, given, isUndo) : given
  return putRow(pages, { title: '', text: null, submitButtonText: null, controls: [], ...known, ...own, key }, behind)
}

/** Decided on one by one. All else of a question goes together, such as its type and its field. */
const ownParts = ['title', 'description', 'required']
function joinRow(held: object, values: object, changed: readonly string[]): object {
  const isWhole = changed.some(name => !ownParts.includes(name))
  const isMine = (_: unknown, name: string) => (ownParts.includes(name) ? changed.includes(name) : isWhole)
  return { ...omitBy(held as Values, isMine), ...pickBy(values as Values, isMine) }
}

function editRow(pages: readonly FormPage[], edit: FormEdit, part: Part): readonly FormPage[] {
  const { key = '', values, behind, changed } = edit
  const without = () =>
    pages.map(page =>
      has(rowsOf(page, part), key) ? { ...page, [part]: rowsOf(page, part).filter(row => row.key !== key) } : page,
    )
  if (values === null) return without()
  const holder = pages.find(page => has(rowsOf(page, part), key))
  const held = holder && rowsOf(holder, part).find(other => other.key === key)
  const row = values ? { ...(held && changed ? joinRow(held, values, changed) : values), key } : held
  // What a colleague has deleted comes back with what was typed since, and stays with a page that is left.
  const target =
    (behind === undefined && holder) || pages.find(page => page.key === edit.page) || holder || pages.at(-1)
  if (!row || !target) return pages
  const from = target === holder ? pages : without()
  const place = target.key === edit.page ? behind : undefined
  return from.map(page =>
    page.key === target.key ? { ...page, [part]: putRow(rowsOf(page, part), row, place) } : page,
  )
}

/** The stored pages after a change. */
export const changeForm = (
  stored: readonly FormPage[] | undefined,
  { start, edits }: FormChange,
  isUndo = false,
): readonly FormPage[] =>
  edits.reduce<readonly FormPage[]>(
    (pages, edit) => (edit.part ? editRow(pages, edit, edit.part) : editPage(pages, edit, isUndo)),
    stored?.length ? stored : (start ?? []),
  )

/** As many as possible, so that few have to be moved. */
function findStaying(before: readonly string[], after: readonly string[]): ReadonlySet<string> {
  const chains: { place: number; keys: string[] }[] = []
  for (const key of after) {
    const place = before.indexOf(key)
    if (place < 0) continue
    const longest = maxBy(
      chains.filter(chain => chain.place < place),
      ({ keys }) => keys.length,
    )
    chains.push({ place, keys: [...(longest?.keys ?? []), key] })
  }
  return new Set(maxBy(chains, ({ keys }) => keys.length)?.keys)
}

/** Of those that are new, elsewhere or say something else. `changesOf` answers nothing where all is the same. */
function editsOf<Item extends Row>(
  before: readonly Item[],
  after: readonly Item[],
  changesOf: (row: Item) => Values | undefined,
): Pick<FormEdit, 'key' | 'values' | 'behind'>[] {
  const staying = findStaying(
    before.map(({ key }) => key),
    after.map(({ key }) => key),
  )
  return after.flatMap((row, index) => {
    const values = changesOf(row)
    const isMoved = !staying.has(row.key)
    const place = isMoved && { behind: after[index - 1]?.key ?? null }
    return values || isMoved ? [{ key: row.key, ...(values && { values }), ...place }] : []
  })
}

/** Empty, absent and off are the same. */
const isSame = (one: unknown, other: unknown) => isEqual(one || null, other || null)
function changesOfPage(before: FormPage | undefined, after: FormPage): Values | undefined {
  const [known, own] = [before, after].map(page => omit({ ...page }, ['key', ...parts]) as Values) as [Values, Values]
  const names = uniq([...Object.keys(known), ...Object.keys(own)])
  const changed = Object.fromEntries(names.map(name => [name, own[name] ?? null]))
  const values = pickBy(changed, (value, name) => !before || !isSame(value, known[name]))
  return before && Object.keys(values).length === 0 ? undefined : values
}

function findChanged({ values }: Pick<FormEdit, 'values'>, before: Row | undefined): Pick<FormEdit, 'changed'> {
  if (!values || !before) return {}
  const [was, is] = [omit(before, ['key']) as Values, values as Values]
  return { changed: union(Object.keys(was), Object.keys(is)).filter(name => !isEqual(was[name], is[name])) }
}

/** What leads from one state of a form to another. */
export function findFormEdits(before: readonly FormPage[], after: readonly FormPage[]): FormEdit[] {
  const pages = keyBy(before, ({ key }) => key)
  const ofRows = parts.map(part => {
    const [former, present] = [before, after].map(all => all.flatMap(page => rowsOf(page, part))) as [Row[], Row[]]
    const known = keyBy(former, ({ key }) => key)
    const changesOf = (row: Row) => (isEqual(row, known[row.key]) ? undefined : (omit(row, ['key']) as Values))
    return {
      gone: before.flatMap(page =>
        rowsOf(page, part).flatMap(({ key }) =>
          has(present, key) ? [] : [{ page: page.key, part, key, values: null }],
        ),
      ),
      changed: after.flatMap(page => {
        const formerPage = pages[page.key]
        const edits = editsOf(formerPage ? rowsOf(formerPage, part) : [], rowsOf(page, part), changesOf)
        return edits.map(edit => ({ page: page.key, part, ...edit, ...findChanged(edit, known[edit.key ?? '']) }))
      }),
    }
  })
  return [
    ...ofRows.flatMap(({ gone }) => gone),
    ...editsOf(before, after, page => changesOfPage(pages[page.key], page)).map(({ key = '', ...edit }) => ({
      page: key,
      ...edit,
      ...(edit.values && pages[key] && { seen: pick(pages[key], Object.keys(edit.values) as never[]) }),
    })),
    ...ofRows.flatMap(({ changed }) => changed),
    ...before.flatMap(({ key }) => (has(after, key) ? [] : [{ page: key, values: null }])),
  ]
}

/** Takes a change back, and nothing that others have done since. */
export function undoOfFormChange(stored: readonly FormPage[] | undefined, change: FormChange): FormChange {
  const before = stored?.length ? stored : (change.start ?? [])
  return { edits: findFormEdits(changeForm(stored, change), before) }
}

/** The same change, with all that it made of each part. */
export const repeatFormChange = (stored: readonly FormPage[] | undefined, change: FormChange): FormChange => ({
  edits: findFormEdits(stored?.length ? stored : (change.start ?? []), changeForm(stored, change)),
})

/** Of an undo what is left when others have gone on: what they have changed, removed or put back since stays so. */
export function leaveFormToOthers(
  stored: readonly FormPage[] | undefined,
  undo: FormChange,
  { edits: made }: FormChange,
): FormChange {
  const nameOf = ({ page, part, key = page }: FormEdit) => `${part ?? ''} ${key}`
  const madeByName = keyBy(made, nameOf)
  const edits = undo.edits.flatMap((edit): FormEdit[] => {
    const { page, part, key, values, changed } = edit
    const own = madeByName[nameOf(edit)]?.values
    const rows: readonly Row[] = part ? (stored ?? []).flatMap(each => rowsOf(each, part)) : (stored ?? [])
    const held = rows.find(row => row.key === (key ?? page)) as (Row & Values) | undefined
    // It was only moved, or came back with its page.
    if (values === undefined || own === undefined) return [edit]
    if (own === null) return held ? [] : [edit]
    if (!held) return []
    const isOwn = (name: string) => isSame(held[name], (own as Values)[name])
    if (values === null) return Object.keys(own).every(isOwn) ? [edit] : []
    if (!part) return edit.seen ? [edit] : [{ ...edit, values: pickBy(values as Values, (_, name) => isOwn(name)) }]
    const others = Object.keys({ ...held, ...own }).filter(name => name !== 'key' && !ownParts.includes(name))
    const left = changed?.filter(name => (ownParts.includes(name) ? isOwn(name) : others.every(isOwn)))
    return [{ ...edit, ...(left && { changed: left }) }]
  })
  return { ...undo, edits }
}
