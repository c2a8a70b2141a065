/**
 * The pages and blocks of a notebook as the page shows them.
 *
 * What the user does or takes back is in here at once, worked out by the rules that store and server apply as well. So
 * whoever types on without a pause finds every block where the last key has put it.
 * Always true: while changes are on their way to the store, or it still has what they took away or lacks what they
 * brought, what it tells waits. Older news never undoes a newer key.
 */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ActionName, ActionObject } from '#contract/define'
import type { EntryMap, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { archiveEntries, restoreEntries } from '#shared/entries/archive'
import { createEntry, createSubentries, createSubentry } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { moveInTree } from '#shared/entries/move-in-tree'
import { updateEntry } from '#shared/entries/update'
import { type NotebookElements, type NotebookKeys, notebookKeysOf } from '#shared/notebook/fields'
import { isConnected, isPage } from '#shared/notebook/outline'
import { foldTitle } from '#shared/notebook/titles'
import type { OutlineAction } from '../steps/actions'

/** What decisions about blocks are made from. */
export interface NotesReader {
  readonly listId: number
  readonly elements: NotebookElements
  readonly keys: NotebookKeys
  get(uuid: string | undefined): ListEntry | undefined
  /** Whether it was archived since this page is open, so that it can come back. */
  isArchived(uuid: string): boolean
  /** Titles are compared without case and blanks around them. */
  findPageByTitle(title: string): ListEntry | undefined
}

/** Those that are known here; others, such as a new task, only travel along. */
const rules: { readonly [Name in ActionName]?: (step: EntryStep, action: ActionObject<Name>) => unknown } = {
  CREATE_LIST_ENTRY: (step, { identifiers, payload }) =>
    createEntry(step, { ...identifiers, values: payload as never }),
  CREATE_SUBENTRY: (step, { identifiers, payload }) => createSubentry(step, { ...identifiers, ...payload } as never),
  CREATE_SUBENTRIES_BULK: (step, { identifiers, payload }) =>
    createSubentries(step, { ...identifiers, ...payload } as never),
  UPDATE_LIST_ENTRY: (step, { identifiers, payload }) =>
    updateEntry(step, { ...identifiers, values: payload as never }),
  UPDATE_PATH_OF_LIST_ENTRY: (step, { identifiers, payload }) => moveInTree(step, { ...identifiers, ...payload }),
  DEPRECATE_LIST_ENTRIES: (step, { identifiers: { listId }, payload }) =>
    archiveEntries(step, { listId, listEntryUuids: (payload.listEntryUuids ?? []) as string[] }),
  DEPRECATE_LIST_ENTRY: (step, { identifiers: { listId, uuid } }) =>
    archiveEntries(step, { listId, listEntryUuids: [uuid] }),
  RESTORE_LIST_ENTRIES: (step, { identifiers: { listId }, payload }) =>
    restoreEntries(step, { listId, listEntryUuids: (payload.listEntryUuids ?? []) as string[] }),
}

/** As they were, or are to be. Undefined: not there. */
type EntryStates = ReadonlyMap<string, ListEntry | undefined>
const isThere = (entry: ListEntry | undefined) => entry !== undefined && !entry.deprecated_at

interface Input {
  list: List
  elements$: Observable<NotebookElements>
  currentUser$: Observable<User | null>
  /** As the store has them. */
  entries$: Observable<ReadonlyMap<string, ListEntry>>
  /** Archived before it was opened: the store has them no more. */
  archived: ReadonlyMap<string, ListEntry>
}

/** The entries themselves, without store and screen. */
export class NotesCopy implements NotesReader {
  readonly listId: number
  #elements!: NotebookElements
  #keys!: NotebookKeys
  readonly #list: List
  readonly #user: () => User | null
  #elementsByUuid: Record<string, ListElement> = {}
  readonly #entries = new Map<string, ListEntry>()
  readonly #pagesByTitle = new Map<string, Set<string>>()
  /** What was archived here: the store has it no more, and it may come back. */
  readonly archived: Map<string, ListEntry>

  constructor(
    list: List,
    elements: NotebookElements,
    user: () => User | null = () => null,
    archived: ReadonlyMap<string, ListEntry> = new Map(),
  ) {
    this.archived = new Map(archived)
    this.listId = list.id
    this.#list = list
    this.#user = user
    this.setElements(elements)
  }

  get elements(): NotebookElements {
    return this.#elements
  }
  get keys(): NotebookKeys {
    return this.#keys
  }
  setElements(elements: NotebookElements): void {
    const present = Object.values(elements).filter(element => element !== undefined)
    this.#elementsByUuid = Object.fromEntries(present.map(element => [element.uuid, element]))
    this.#elements = elements
    this.#keys = notebookKeysOf(elements)
    this.#pagesByTitle.clear()
    for (const entry of this.#entries.values()) this.#index(entry, undefined)
  }

  get(uuid: string | undefined): ListEntry | undefined {
    const entry = uuid === undefined ? undefined : this.#entries.get(uuid)
    return isThere(entry) ? entry : undefined
  }
  isArchived(uuid: string): boolean {
    return this.archived.has(uuid) && !this.get(uuid)
  }
  values(): IterableIterator<ListEntry> {
    return this.#entries.values()
  }
  findPageByTitle(title: string): ListEntry | undefined {
    const [uuid] = this.#pagesByTitle.get(foldTitle(title)) ?? []
    return this.get(uuid)
  }

  /** Answers with what it has changed, as that was. When a rule refuses one of the actions, nothing has changed. */
  apply(actions: readonly OutlineAction[]): EntryStates {
    const before = new Map<string, ListEntry | undefined>()
    const step = this.#openStep(before)
    if (actions.some(({ action }) => action === 'RESTORE_LIST_ENTRIES'))
      for (const [uuid, entry] of this.archived) if (!this.#entries.has(uuid)) this.#put(uuid, entry)
    try {
      for (const action of actions) {
        const { listId } = action.identifiers as { listId?: number }
        if (listId === this.listId)
          (rules[action.action] as ((step: EntryStep, action: object) => unknown) | undefined)?.(step, action)
      }
    } catch (error) {
      this.exchange(before)
      throw error
    }
    for (const uuid of before.keys()) {
      const entry = this.#entries.get(uuid)
      if (entry?.deprecated_at) this.archived.set(uuid, entry)
    }
    return before
  }

  /** Puts these in the place of what is there, and answers with that. */
  exchange(entries: EntryStates): EntryStates {
    const before = new Map([...entries.keys()].map(uuid => [uuid, this.#entries.get(uuid)]))
    for (const [uuid, entry] of entries) this.#put(uuid, entry)
    return before
  }

  /** Takes over what the store has. False: that is the same. */
  replace(entries: ReadonlyMap<string, ListEntry>): boolean {
    const changed = new Map<string, ListEntry | undefined>()
    for (const [uuid, entry] of entries) if (this.#entries.get(uuid) !== entry) changed.set(uuid, entry)
    for (const uuid of this.#entries.keys()) if (!entries.has(uuid)) changed.set(uuid, undefined)
    this.exchange(changed)
    return changed.size > 0
  }

  #openStep(before: Map<string, ListEntry | undefined>): EntryStep {
    const { listId } = this
    const entries: EntryMap = this.#entries
    const user = this.#user()
    return {
      now: new Date().toISOString(),
      user,
      list: id => (id === listId ? this.#list : undefined),
      elements: id => (id === listId ? this.#elementsByUuid : undefined),
      entries: id => (id === listId ? entries : undefined),
      person: id => (user?.id === id ? (user as never) : undefined),
      file: () => undefined,
      put: entry => {
        if (!before.has(entry.uuid)) before.set(entry.uuid, this.#entries.get(entry.uuid))
        this.#put(entry.uuid, entry)
        return entry
      },
      remove: () => {},
    }
  }

  #put(uuid: string, entry: ListEntry | undefined): void {
    this.#index(entry, this.#entries.get(uuid))
    if (entry) this.#entries.set(uuid, entry)
    else this.#entries.delete(uuid)
  }

  #index(entry: ListEntry | undefined, before: ListEntry | undefined): void {
    const titleOf = (each: ListEntry | undefined) =>
      each && !each.deprecated_at && isConnected(each, this.keys) && isPage(each, this.keys)
        ? foldTitle(each[this.keys.text])
        : ''
    const old = titleOf(before)
    const title = titleOf(entry)
    if (old === title) return
    const uuid = (entry ?? before)?.uuid as string
    if (old) this.#pagesByTitle.get(old)?.delete(uuid)
    if (title) this.#pagesByTitle.set(title, (this.#pagesByTitle.get(title) ?? new Set()).add(uuid))
  }
}

interface Sending {
  /** What the server refuses leaves the others alone. Otherwise all of them are saved, or none. */
  isDivisible?: boolean | undefined
}
export interface Notes extends NotesReader {
  /** Counts the changes: a render or a computed value that reads it follows all entries. */
  readonly version$: Observable<number>
  /** Shows the changes at once and sends them after all earlier ones, as one step to undo. */
  carryOut(actions: readonly OutlineAction[], options?: Sending): Promise<unknown>
  /** Takes the last step back, or brings it again, as `carryOut` does it. */
  revert(way: 'undo' | 'redo'): Promise<unknown>
  /** When all of them have reached the store. */
  whenSent(): Promise<unknown>
  readonly archived: ReadonlyMap<string, ListEntry>
}

/** In milliseconds: then what the store has counts, whatever should be in there. */
const maxWaitMs = 5000

/** What can be taken back, or brought again: the entries as they are to be then. */
interface Step {
  /** By these the store knows it. */
  identifiers: readonly unknown[]
  entries: EntryStates
}
const maxSteps = 1000

export function openNotes(scope: Scope, { list, elements$, currentUser$, entries$, archived }: Input): Notes {
  const store = scope.service('TavrikStore')
  const copy = new NotesCopy(list, peek(elements$), () => peek(currentUser$), archived)
  const version$ = ObservableValue(0)
  const tellChange = () => version$.setValue(peek(version$) + 1)
  let lastSent: Promise<unknown> = Promise.resolve()
  /** The next change may leave. */
  let turn: Promise<unknown> = lastSent
  let onTheirWay = 0
  /** Behind those: the store has not heard of them, and could not keep them. */
  let waitingHere = 0
  /** Whether the store is to have them, where it has not said so yet. */
  const expected = new Map<string, boolean>()
  let steps: Record<'undo' | 'redo', Step[]> = { undo: [], redo: [] }
  let late: ReadonlyMap<string, ListEntry> | undefined
  let stopWaiting = () => {}

  function take(entries: ReadonlyMap<string, ListEntry>): void {
    late = entries
    settle()
  }
  function settle(isForced = false): void {
    if (!late || onTheirWay > 0) return
    if (expected.size && !isForced) {
      for (const [uuid, isExpected] of expected) if (late.has(uuid) === isExpected) expected.delete(uuid)
      if (expected.size) {
        stopWaiting()
        stopWaiting = scope.after(maxWaitMs, () => settle(true))
        return
      }
    }
    stopWaiting()
    expected.clear()
    const entries = late
    late = undefined
    if (copy.replace(entries)) tellChange()
  }

  async function dispatch(actions: readonly OutlineAction[], { isDivisible }: Sending = {}): Promise<void> {
    const [only] = actions
    if (only && actions.length === 1) await store.dispatch(only as ActionObject)
    else await store.dispatchTogether(actions, { isDivisible: isDivisible === true })
  }

  /**
   * Behind all that was sent before. The copy has it already. What is a single action enters the store right behind the one
   * before: what somebody writes after a large paste is not to wait on this page, where it would be lost.
   */
  async function send(before: EntryStates, change: () => Promise<unknown>, isSingle = false): Promise<void> {
    const turned = [...before].flatMap(([uuid, entry]) => (isThere(entry) === isThere(copy.get(uuid)) ? [] : uuid))
    for (const uuid of turned) expected.set(uuid, isThere(copy.get(uuid)))
    tellChange()
    onTheirWay++
    waitingHere++
    const sent = turn.then(() => {
      waitingHere--
      return change()
    })
    const isOver = sent.catch(() => {
      // The store never had it: what it has counts again.
      for (const uuid of turned) expected.delete(uuid)
      late ??= peek(entries$)
    })
    if (!isSingle) turn = isOver
    lastSent = Promise.all([lastSent, isOver])
    try {
      await sent
    } finally {
      onTheirWay--
      await isOver
      settle()
    }
  }

  scope.own(
    elements$.onChange(elements => {
      copy.setElements(elements)
      tellChange()
    }),
  )
  scope.own(entries$.stream(take))
  const events = scope.service('TavrikGlobalEventService')
  scope.own(events.confirmUnsavedChangesBeforeUnload(() => waitingHere > 0))

  return {
    listId: copy.listId,
    get elements() {
      return copy.elements
    },
    get keys() {
      return copy.keys
    },
    get: uuid => copy.get(uuid),
    isArchived: uuid => copy.isArchived(uuid),
    archived: copy.archived,
    findPageByTitle: title => copy.findPageByTitle(title),
    version$: version$.readOnly(),
    whenSent: () => lastSent,
    async carryOut(actions, options) {
      if (!actions.length) return
      const before = copy.apply(actions)
      const step = { identifiers: actions.map(({ identifiers }) => identifiers), entries: before }
      steps = { undo: [...steps.undo, step].slice(-maxSteps), redo: [] }
      await send(before, () => dispatch(actions, options), actions.length === 1)
    },
    async revert(way) {
      // While changes are on their way, the last one of them is meant. Else it may be one that was made elsewhere.
      const next = onTheirWay === 0 && store.getNextChange(way)?.identifiers
      const last = steps[way].at(-1)
      const step = last && (next === false || last.identifiers.includes(next)) ? steps[way].pop() : undefined
      const before = copy.exchange(step?.entries ?? new Map())
      if (step) steps[way === 'undo' ? 'redo' : 'undo'].push({ ...step, entries: before })
      const earlier = lastSent
      await send(before, async () => {
        await earlier
        await store.whenChangesAreNoted()
        await store[way]()
      })
    },
  }
}

/** One for all outlines of the page: a notebook can have thousands of blocks. */
export function shareNotes(scope: Scope, list: List): Notes {
  const entries = scope.service('QuillbrookEntriesService')
  const ofNotebooks = shared.get(entries) ?? new Map<number, Shared>()
  shared.set(entries, ofNotebooks)
  const found: Shared = ofNotebooks.get(list.id) ?? { users: 0, archived: new Map() }
  ofNotebooks.set(list.id, found)
  if (!found.open) {
    const life = scope.service('PageScope').child('notes')
    const notes = openNotes(life, {
      list,
      elements$: entries.elements$,
      currentUser$: scope.service('AuthenticationService').currentUser$,
      entries$: entries.connectedListEntriesByUuid$,
      archived: found.archived,
    })
    found.open = { notes, life }
  }
  const { notes, life } = found.open
  found.users++
  scope.own(() => {
    if (--found.users > 0) return
    found.open = undefined
    found.archived = notes.archived
    // What was typed last may still be on its way.
    void notes.whenSent().then(() => life.end())
  })
  return notes
}
interface Shared {
  open?: { notes: Notes; life: Scope } | undefined
  users: number
  /** Blocks are cut on one page and pasted on another, which opens the notes anew. */
  archived: ReadonlyMap<string, ListEntry>
}
const shared = new WeakMap<object, Map<number, Shared>>()
