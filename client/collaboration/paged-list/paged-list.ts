/**
 * `pagedList`: a part of a long list of records, the newest first, that grows at both ends and follows live changes.
 * Feeds, chats and the inbox show one each; what they load, and which live changes concern them, is their business.
 *
 * Always true: between two records that are held none is missing, and none is there twice. So every page that is added
 * overlaps the held ones by a record: positions alone shift whenever something new arrives.
 */
import { keyBy, uniqBy } from 'es-toolkit'
import { batch, carryOut, keepTrying, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { Load, Loading } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'

export interface PagedRecord {
  uuid: string
  /** Absent until the server has it. */
  id?: number
}

export interface PageQuestion {
  /** How many newer ones to pass over. */
  skip: number
  limit: number
  /** The page is to lie around this record, wherever it stands now; `skip` then says nothing. */
  targetUuid?: string
}

export interface RecordPage<T> {
  /** The newest first. */
  records: readonly T[]
  thereAreMoreResults: boolean
  /** How many newer ones were passed over. Absent: as many as asked for. */
  skipped?: number
}

export interface PagedListOptions<T> {
  load: (question: PageQuestion) => Promise<RecordPage<T>>
  /** What the device holds of the newest ones. It stands in while the first page can't be loaded. */
  loadPart?: (error: TavrikError) => Promise<readonly T[]>
  /** Puts records into their order, the newest first. */
  sort: (records: readonly T[]) => T[]
  /** How many the first page holds, and how many each further one. */
  firstPage?: number
  pageSize?: number
  /** So many are held at most: beyond, the far end is let go, and comes again when it is asked for. */
  mostHeld?: number
  /** False where `load` can't look for a record: a page that has moved away is then loaded from the newest on. */
  canTarget?: boolean
}

export type MoreState = { at: 'idle' } | { at: 'loading' | 'failed'; end: 'older' | 'newer' }

export interface PagedList<T> extends Load<readonly T[]> {
  /** For `<Loaded of={list}>`. The records that are held, the newest first. */
  state$: Observable<Loading<readonly T[]>>
  records$: Observable<readonly T[]>
  hasOlder$: Observable<boolean>
  /** There are newer ones than those that are held: the list was opened in its middle. */
  hasNewer$: Observable<boolean>
  more$: Observable<MoreState>
  /** Begins anew at the newest records, or around one. What is held stays until the answer is there. */
  reload(targetUuid?: string): Promise<void>
  /** Brings what is held up to date, for places that only tell that something happened. */
  refresh(): Promise<void>
  loadOlder(): Promise<void>
  loadNewer(): Promise<void>
  /** Takes records that have just come into being. They are shown where the list reaches to the newest. */
  add(records: readonly T[]): void
  /** Takes new versions of records. Those that are not held are ignored. */
  change(records: readonly T[]): void
  remove(uuids: readonly string[]): void
}

interface Window<T> {
  records: readonly T[]
  hasOlder: boolean
  /** How many newer records there are about; exact as long as nothing was missed. Zero: the newest are held. */
  newerCount: number
}

const isConfirmed = ({ id }: PagedRecord) => id !== undefined

export function pagedList<T extends PagedRecord>(scope: Scope, options: PagedListOptions<T>): PagedList<T> {
  const {
    load,
    loadPart,
    sort,
    firstPage = 50,
    pageSize = 100,
    mostHeld = Number.POSITIVE_INFINITY,
    canTarget = true,
  } = options
  const state$ = ObservableValue<Loading<readonly T[]>>({ at: 'loading' })
  const window$ = ObservableValue<Window<T>>({ records: [], hasOlder: false, newerCount: 0 })
  const more$ = ObservableValue<MoreState>({ at: 'idle' })
  let generation = 0
  /** What came into being while a question was under way: its answer may lack it. */
  let arrived: T[] = []
  /** And what went, which its answer may still hold. */
  let gone = new Set<string>()
  let questions = 0
  /** Why the first page is not there. What is shown meanwhile, if anything, is a part. */
  let loss: TavrikError | undefined

  function show(next: Window<T>): void {
    batch(() => {
      window$.setValue(next)
      state$.setValue({ at: 'loaded', value: next.records })
    })
  }

  /** Before the first page is there, what happens meanwhile is not all that there is. */
  function take(next: Window<T>): void {
    const { at } = peek(state$)
    if (at === 'loaded') show(next)
    // Nothing could be loaded: whoever writes all the same sees that it was taken, and asks for the others from there.
    else if (at === 'failed' && !next.records.every(isConfirmed)) show({ ...next, hasOlder: true })
    else window$.setValue(next)
  }

  async function ask(question: PageQuestion): Promise<RecordPage<T>> {
    if (questions++ === 0) {
      arrived = []
      gone = new Set()
    }
    try {
      const page = await load(question)
      return { ...page, records: page.records.filter(({ uuid }) => !gone.has(uuid)) }
    } finally {
      questions--
    }
  }

  /** The later ones win. */
  const merge = (...parts: (readonly T[])[]): T[] => sort(uniqBy(parts.toReversed().flat(), ({ uuid }) => uuid))

  /** What is still under way belongs to records that are no longer held. */
  function begin(): number {
    more$.setValue({ at: 'idle' })
    return ++generation
  }

  async function reload(targetUuid?: string): Promise<void> {
    const own = begin()
    if (peek(state$).at === 'failed') state$.setValue({ at: 'loading' })
    try {
      const page = await ask({ skip: 0, limit: firstPage, ...(targetUuid && { targetUuid }) })
      if (own !== generation || scope.isEnded) return
      begin()
      loss = undefined
      const newerCount = page.skipped ?? 0
      // A message that waits for a connection is not on the server yet, and stays in sight.
      const waiting = newerCount
        ? []
        : peek(window$).records.filter(record => !isConfirmed(record) && !gone.has(record.uuid))
      const records = newerCount ? page.records : merge(waiting, page.records, arrived)
      show({ records: sort(records), hasOlder: page.thereAreMoreResults, newerCount })
    } catch (error) {
      if (own !== generation || scope.isEnded) return
      if (peek(state$).at === 'loaded') throw error
      loss = TavrikError.from(error)
      mendLater(loss)
      const part = (await loadPart?.(loss)) ?? []
      if (own !== generation || scope.isEnded) return
      if (part.length) show({ records: merge(part, peek(window$).records), hasOlder: true, newerCount: 0 })
      else state$.setValue({ at: 'failed', error: loss })
    }
  }

  const mendLater = keepTrying(scope, async () => {
    if (loss) await reload()
  })

  async function refresh(): Promise<void> {
    const { records, newerCount } = peek(window$)
    const confirmed = records.filter(isConfirmed)
    const middle = confirmed[Math.floor(confirmed.length / 2)]
    if (peek(state$).at !== 'loaded' || !middle) return reload()
    const own = generation
    const page = await ask(
      newerCount && canTarget
        ? { skip: 0, limit: confirmed.length + 2, targetUuid: middle.uuid }
        : { skip: newerCount, limit: Math.max(confirmed.length + pageSize / 10, firstPage) },
    )
    if (own !== generation || scope.isEnded) return
    const held = peek(window$)
    const known = new Set(page.records.map(({ uuid }) => uuid))
    if (newerCount) {
      change(page.records)
      const at = page.records.findIndex(({ uuid }) => uuid === middle.uuid)
      const place = held.records.filter(isConfirmed).findIndex(({ uuid }) => uuid === middle.uuid)
      if (at >= 0 && place >= 0) show({ ...peek(window$), newerCount: Math.max((page.skipped ?? 0) + at - place, 1) })
      return
    }
    const joint = held.records.findLastIndex(({ uuid }) => known.has(uuid))
    // More has come than one page holds: what is held can't be joined to it.
    if (joint < 0) return reload()
    // A page that reaches farther back than what is held would make it longer each time.
    const end = page.records.findIndex(({ uuid }) => uuid === held.records[joint]?.uuid) + 1
    const reachesFarther = end < page.records.length
    const older = reachesFarther ? [] : held.records.slice(joint + 1)
    const waiting = held.records.filter(record => !isConfirmed(record) && !known.has(record.uuid))
    show({
      records: merge(older, waiting, arrived, page.records.slice(0, end)),
      hasOlder: older.length ? held.hasOlder : reachesFarther || page.thereAreMoreResults,
      newerCount: 0,
    })
  }

  /** A page that holds the anchor, so that it joins what is held. */
  async function askAround(anchor: T, question: PageQuestion): Promise<RecordPage<T>> {
    const holdsAnchor = ({ records }: RecordPage<T>) => records.some(({ uuid }) => uuid === anchor.uuid)
    const page = await ask(question)
    if (holdsAnchor(page)) return page
    return canTarget
      ? ask({ skip: 0, limit: 2 * pageSize, targetUuid: anchor.uuid })
      : ask({ skip: 0, limit: question.skip + question.limit + pageSize })
  }

  async function loadMore(end: 'older' | 'newer'): Promise<void> {
    // Others may be missing between those that are held.
    if (loss) return reload().catch(() => more$.setValue({ at: 'failed', end }))
    const { records, hasOlder, newerCount } = peek(window$)
    const confirmed = records.filter(isConfirmed)
    const anchor = end === 'older' ? confirmed.at(-1) : confirmed[0]
    if (peek(more$).at === 'loading' || !anchor || !(end === 'older' ? hasOlder : newerCount)) return
    const own = generation
    more$.setValue({ at: 'loading', end })
    const position = end === 'older' ? newerCount + confirmed.length - 1 : Math.max(newerCount - pageSize, 0)
    try {
      const page = await askAround(anchor, { skip: position, limit: pageSize + 1 })
      if (own !== generation || scope.isEnded) return
      batch(() => {
        more$.setValue({ at: 'idle' })
        join(end, anchor, page)
      })
    } catch (error) {
      if (own !== generation || scope.isEnded) return
      console.warn('More could not be loaded', TavrikError.from(error).key)
      more$.setValue({ at: 'failed', end })
    }
  }

  function join(end: 'older' | 'newer', anchor: T, page: RecordPage<T>): void {
    const held = peek(window$)
    const at = page.records.findIndex(({ uuid }) => uuid === anchor.uuid)
    // The anchor was deleted for good, or the list was made anew.
    if (at < 0) {
      carryOut(reload())
      return
    }
    const isBeyond = end === 'older' ? page.records.slice(at) : page.records.slice(0, at + 1)
    if (end === 'older') {
      const records = merge(isBeyond, held.records)
      const surplus = Math.max(records.length - mostHeld, 0)
      show({
        records: records.slice(surplus),
        hasOlder: page.thereAreMoreResults,
        newerCount: held.newerCount + records.slice(0, surplus).filter(isConfirmed).length,
      })
      return
    }
    const newerCount = page.skipped ?? 0
    const records = merge(isBeyond, held.records, newerCount ? [] : arrived)
    show({ records: records.slice(0, mostHeld), hasOlder: held.hasOlder || records.length > mostHeld, newerCount })
  }

  function add(records: readonly T[]): void {
    if (questions) arrived.push(...records)
    const held = peek(window$)
    if (!held.newerCount) {
      take({ ...held, records: merge(held.records, records) })
      return
    }
    const known = keyBy(held.records, ({ uuid }) => uuid)
    const fresh = records.filter(({ uuid }) => !known[uuid])
    if (fresh.length) window$.setValue({ ...held, newerCount: held.newerCount + fresh.filter(isConfirmed).length })
  }

  function change(records: readonly T[]): void {
    const changed = keyBy(records, ({ uuid }) => uuid)
    arrived = arrived.map(record => changed[record.uuid] ?? record)
    const held = peek(window$)
    if (held.records.some(({ uuid }) => changed[uuid]))
      take({ ...held, records: sort(held.records.map(record => changed[record.uuid] ?? record)) })
  }

  function remove(uuids: readonly string[]): void {
    for (const uuid of uuids) gone.add(uuid)
    arrived = arrived.filter(({ uuid }) => !uuids.includes(uuid))
    const held = peek(window$)
    const records = held.records.filter(({ uuid }) => !uuids.includes(uuid))
    if (records.length < held.records.length) take({ ...held, records })
  }

  void reload()
  return {
    state$: state$.readOnly(),
    records$: scope.ComputedObservableValue(() => window$.getValue().records),
    hasOlder$: scope.ComputedObservableValue(() => window$.getValue().hasOlder),
    hasNewer$: scope.ComputedObservableValue(() => window$.getValue().newerCount > 0),
    more$: more$.readOnly(),
    reload,
    refresh,
    setValue: records => show({ ...peek(window$), records }),
    loadOlder: () => loadMore('older'),
    loadNewer: () => loadMore('newer'),
    add,
    change,
    remove,
  }
}
