/**
 * What all changes of entries have in common: who may make them, which entries they may name, what they answer with.
 */

import { chunk, omit, pick, sortBy, sumBy } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { AllId, PayloadOf, ResultOf } from '#contract/define'
import { type ListEntry, type NewEntry, serverFieldsOfEntries, type UpdatedEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { type GuardedAction, permitsAction } from '#contract/rights'
import { checkEntryValues } from '#shared/entries/check-values'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAffectedListEntryUuids, makeIsKnown } from '#shared/entries/selection'
import { TavrikError } from '#shared/errors/errors'
import { isFilterTree } from '#shared/filters/check-tree'
import { asksForTags, type FilterTree } from '#shared/filters/filter-tree'
import { countLetters } from '#shared/text/count-letters'
import { type Action, type ActionCall, defineAction, type RunAction } from '../action'
import { readArchivedElements } from '../elements/elements'
import { testWithinLimits } from '../forms/patterns'
import { findFilled, pickFilled, refuseAnswersWithoutField, takeAnswers } from '../forms/public-forms'
import { maxCopiedEntries } from '../limits/limits'
import { permits, type WriteContext } from '../rights/rights'
import { readTagAssignments } from '../tags/tags'
import { readListAhead } from './answers'
import { takeBackFromRules } from './done-by-rules'
import { takeBackOutOfReadScope } from './followed-out-of-sight'
import { fillForReadScope, keepInReadScope } from './in-sight'
import { hasMovedOutOfReadScope } from './put-out-of-sight'
import { countsMoreThan } from './rows'
import { changeEntries, type EntryWriteStep } from './step'
import { findVisibleList, getVisibleList, seesSomeOnly, type VisibleList } from './visible-list'

/** When more change, they are not named one by one: whoever has the list loads what is new. */
const maxNamed = 1000

export interface SelectionPayload extends Based {
  listEntryUuids: readonly unknown[]
  filter?: object | null
  selectAll?: boolean
  shouldRestoreAll?: boolean
}

/** A form refers to fewer entries of its sub-forms. More are refused before they cost work. */
const maxOfForm = 100

/** What an action has at hand: the rules' step, and the list as its person sees it. */
export class Work {
  readonly step: EntryWriteStep
  readonly sight: VisibleList
  readonly #writing: WriteContext
  readonly #sights: Map<number, VisibleList | undefined>
  readonly #testPattern = testWithinLimits()
  #answers = 0
  /** What somebody sends with a form is for those who look after the list. */
  #isHandedIn = false

  constructor(writing: WriteContext, step: EntryWriteStep, listId: number) {
    this.#writing = writing
    this.step = step
    this.sight = getVisibleList(writing, listId)
    this.#sights = new Map([[listId, this.sight]])
  }

  /**
   * Values that came from outside. A field may have been archived since somebody filled it in: that must not hold up
   * the rest. Of people who may only write a list with a public form takes what its questions fill; `formId` names the
   * form that was sent.
   */
  values(sent: object | undefined, formId?: AllId): NewEntry {
    const isRecord = typeof sent === 'object' && sent !== null && !Array.isArray(sent)
    const isFilled = findFilled(this.#writing, this.sight.right, this.sight.list.listId, formId)
    const taken = isRecord ? omit(sent as NewEntry, serverFieldsOfEntries) : sent
    const given = isRecord && isFilled ? pickFilled(taken as object, this.sight.elements, isFilled) : taken
    const wrong = isRecord ? checkEntryValues(given as object, this.sight.elementsByUuid) : ['values']
    const archived = wrong.length
      ? readArchivedElements(this.#writing.database, this.sight.list.listId).map(({ uuid }) => uuid)
      : []
    const left = wrong.filter(name => !archived.includes(name.slice(0, name.indexOf('_'))))
    if (left.length)
      throw new TavrikError(
        'API_VALIDATION_FAILED',
        `Not of the form that the field has: ${left.slice(0, 10).join(', ')}`,
      )
    return given as NewEntry
  }

  /**
   * Values of a new entry, or of one that is changed: what a public form demands holds for whoever may only write, and
   * whoever sees only some entries goes on with a new one.
   */
  answers(sent: object | undefined, { formId, before }: { formId?: AllId; before?: ListEntry } = {}): NewEntry {
    const values = this.values(sent, formId)
    const { right, list } = this.sight
    if (formId !== undefined) refuseAnswersWithoutField(this.#writing, list.listId, formId, sent as NewEntry)
    const comesByForm = right.provider && !permits(right, 'getListEntries')
    if (comesByForm && ++this.#answers > maxOfForm) throw new TavrikError('FORBIDDEN', 'Forms are sent one by one')
    this.#isHandedIn ||= formId !== undefined
    const taken = takeAnswers(this.#writing, right, list.listId, values, { formId, before, test: this.#testPattern })
    return before || this.#isHandedIn ? taken : fillForReadScope(this.sight, this.#writing, taken)
  }

  /** Nobody changes what a field holds that is hidden from them, or that no form lets them fill. */
  requireFields(...allIds: (AllId | null | undefined)[]): void {
    const isFilled = findFilled(this.#writing, this.sight.right, this.sight.list.listId)
    const isSeen = (allId: AllId) =>
      this.sight.elements.some(element => hasAllId(element, allId) && (isFilled?.(element) ?? true))
    if (!allIds.every(allId => allId == null || isSeen(allId))) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  }

  /** Nothing that somebody adds is lost to them. */
  keepInSight(): void {
    if (this.#isHandedIn) return
    for (const { before, after } of this.step.changes()) {
      const sight = !before && after && !after.deprecated_at && this.#sightOf(after.listId)
      if (sight) keepInReadScope(this.step, sight, this.#writing, after.uuid)
    }
  }

  /** For what belongs to no field, such as checklists: whoever fills in forms has no business there. */
  refuseFillingIn(): void {
    if (findFilled(this.#writing, this.sight.right, this.sight.list.listId)) throw new TavrikError('FORBIDDEN')
  }

  /**
   * What lies below an entry is ticked, archived and restored with it: so nobody puts there what is hidden from them.
   */
  refuseAdoptingHidden(): void {
    const { right, list, knows } = this.sight
    const tree = seesSomeOnly(right) && readRules(this.step, list.listId).tree
    if (!tree) return
    for (const { before, after } of this.step.changes()) {
      const parent = after?.[tree.parents]?.at(-1)
      const isAdopted =
        before?.listId === list.listId && parent !== undefined && parent !== before[tree.parents]?.at(-1)
      if (isAdopted && !knows(before)) throw new TavrikError('NOT_FOUND', 'There is no such entry')
    }
  }

  /** The entries that are meant: those named, or all that match the filter but those. */
  select(
    { listEntryUuids, filter, ...given }: SelectionPayload,
    invert: boolean,
    isCandidate: (entry: ListEntry) => boolean = () => true,
  ): string[] {
    const { sees, right, elementsByUuid, list } = this.sight
    if (filter && !isFilterTree(filter)) throw new TavrikError('API_VALIDATION_FAILED', 'filter has no known form')
    const isKnown = invert || filter ? makeIsKnown(baseOf(given), this.step.user?.id) : () => true
    const isThere = (entry: ListEntry) =>
      sees(entry) || (!invert && !filter && hasMovedOutOfReadScope(this.#writing, right, entry))
    const isMeant = (entry: ListEntry | undefined) =>
      entry !== undefined && isThere(entry) && isCandidate(entry) && isKnown(entry)
    const selection = {
      listId: list.listId,
      listEntryUuids: listEntryUuids as string[],
      filter: filter as FilterTree | null,
      invert,
      isCandidate: isMeant,
    }
    const userTagAssignments = asksForTags(selection.filter)
      ? readTagAssignments(this.#writing.database, this.#writing.caller.user?.id, list.listId)
      : []
    if (invert || filter) this.#writing.countSearched?.(list.size)
    const uuids =
      getAffectedListEntryUuids(
        { ...this.step, elements: () => elementsByUuid },
        { ...selection, userTagAssignments },
      ) ?? []
    return uuids.filter(uuid => isMeant(list.get(uuid)))
  }

  /** What this person sees of another list that has to do with it, too. */
  #sightOf(listId: number): VisibleList | undefined {
    this.step.save()
    if (!this.#sights.has(listId)) this.#sights.set(listId, findVisibleList(this.#writing, listId))
    return this.#sights.get(listId)
  }

  /** Everything that changed so far, as this person sees it. */
  changed(): ListEntry[] {
    this.step.save()
    return this.step.changes().flatMap(({ after }) => {
      const sight = after && this.#sightOf(after.listId)
      return after && sight?.sees(after) ? sight.show(after) : []
    })
  }

  /** Whoever changes an entry is told of it also when they do not see it any more. */
  updated(uuid: string): UpdatedEntry {
    const entries = this.changed().filter(entry => entry.uuid !== uuid)
    return { entry: this.show(uuid), entries: entries.length > maxNamed ? null : entries }
  }
  /** What changed in the list itself, as far as one names it. */
  changedHere(): ListEntry[] {
    const { list, sees, show } = this.sight
    this.step.save()
    const changed = this.step
      .changes()
      .flatMap(({ after }) => (after && after.listId === list.listId && sees(after) ? [after] : []))
    return changed.slice(0, maxNamed).map(show)
  }
  show(uuid: string, listId = this.sight.list.listId): ListEntry {
    const sight = this.#sightOf(listId) as VisibleList
    if (!this.#isHandedIn) keepInReadScope(this.step, sight, this.#writing, uuid)
    const entry = sight.list.get(uuid) as ListEntry
    // Who may only write does not read what others have made of their entry since.
    const isRead = permits(sight.right, 'getListEntries') || this.step.isNew(entry)
    return isRead
      ? sight.show(entry)
      : pick(entry, ['id', 'uuid', 'shortId', 'listId', 'sortOrder', 'created_at', 'updated_at', 'deprecated_at'])
  }
}

type EntryActionName = {
  [Name in GuardedAction]: ActionCall<Name>['identifiers'] extends { listId: number } ? Name : never
}[GuardedAction]

export const listIdOf = ({ identifiers }: { identifiers: unknown }) => (identifiers as { listId: number }).listId

function namedIn({ identifiers, payload }: { identifiers: unknown; payload: unknown }): string[] {
  const { uuid } = identifiers as { uuid?: string }
  const { listEntryUuids = [] } = (payload ?? {}) as { listEntryUuids?: string[] }
  return uuid ? [uuid] : listEntryUuids
}

type RunInList<Name extends EntryActionName> = (work: Work, call: ActionCall<Name>) => ResultOf<Name>

export function requireAction({ sight: { right, list } }: Work, name: GuardedAction): void {
  if (!permitsAction(right?.roleId, name, { listId: list.listId }, Boolean(right?.entryRestrictions)))
    throw new TavrikError('FORBIDDEN')
}

/** A change of one list's entries, for whoever has the right there that the contract names. */
export const runInList =
  <Name extends EntryActionName>(name: Name, run: RunInList<Name>): RunAction<Name> =>
  call =>
    changeEntries(call, step => {
      const work = new Work(call, step, listIdOf(call))
      requireAction(work, name)
      const isUndo = baseOf(call.payload ?? {}).undoes === 'step'
      if (isUndo && !/^(DEPRECATE|RESTORE)_/.test(name))
        takeBackFromRules(call, step, work.sight, namedIn(call), call.payload ?? {})
      const result = run(work, call)
      if (isUndo) takeBackOutOfReadScope(call, step, work.sight)
      work.refuseAdoptingHidden()
      work.keepInSight()
      return result
    })

export const defineEntryAction = <Name extends EntryActionName>(
  name: Name,
  run: RunInList<Name>,
  options?: Pick<Action<Name>, 'divide' | 'maxStepsAtOnce' | 'join' | 'onRepeat'>,
): Action<Name> =>
  defineAction(name, runInList(name, run), {
    // Others may wait for an entry that changes, and a new one stands behind the last.
    async readAhead({ identifiers, payload, ...from }) {
      const { listId } = (identifiers ?? {}) as { listId?: unknown }
      const { targetListId } = (payload ?? {}) as { targetListId?: unknown }
      for (const each of [listId, targetListId]) if (typeof each === 'number') await readListAhead(from, each)
    },
    ...options,
  })

/** So many entries are changed in about a fifth of a second. */
export const maxEntriesPerStep = 1250

/** In letters. Long texts take as long as many entries, and so do long lists of references, people and files. */
const maxLengthPerStep = 1_000_000
const lettersPerMember = 300
export const weigh = (entry: NewEntry): number =>
  countLetters(entry) +
  lettersPerMember * sumBy(Object.values(entry), value => (Array.isArray(value) ? value.length : 0))

/** Asked of one group of entries after the other: does it begin a new step, so that none holds others up? */
export function makeStepTest(
  maxEntries = maxEntriesPerStep,
  weighEntry = weigh,
): (group: readonly NewEntry[]) => boolean {
  let count = maxEntries
  let length = 0
  return group => {
    const added = sumBy(group, weighEntry)
    const isNew = count + group.length > maxEntries || length + added > maxLengthPerStep
    count = group.length + (isNew ? 0 : count)
    length = added + (isNew ? 0 : length)
    return isNew
  }
}

/** The history would tell of one entry that is left over by itself. */
const minBeforeLast = 100
function withoutSingleLast<Item>(parts: Item[][]): Item[][] {
  const [before = [], last = []] = parts.slice(-2)
  return last.length === 1 && before.length >= minBeforeLast ? [...parts.slice(0, -2), [...before, ...last]] : parts
}

/** No group comes into two parts. */
export function divideGroups<Entry extends NewEntry>(
  groups: readonly (readonly Entry[])[],
  ...bounds: Parameters<typeof makeStepTest>
): Entry[][] {
  const beginsStep = makeStepTest(...bounds)
  const parts: Entry[][] = []
  for (const group of groups) {
    if (beginsStep(group)) parts.push([...group])
    else parts.at(-1)?.push(...group)
  }
  return withoutSingleLast(parts)
}
export const divideEntries = (entries: readonly NewEntry[]): NewEntry[][] => divideGroups(entries.map(entry => [entry]))

export function refuseCopyingTooMany(count: number, max = maxCopiedEntries): void {
  if (count > max) throw new TavrikError('API_LIMIT_EXCEEDED', `At most ${max} entries are copied at once`)
}

/** Names the entries that are meant, a part of them in each step. `all` is the flag for all but the named ones. */
export const divideSelection =
  (all: string, isCandidate: (entry: ListEntry, payload: SelectionPayload) => boolean) =>
  <Name extends EntryActionName>(call: ActionCall<Name>): PayloadOf<Name>[] => {
    const payload = call.payload as unknown as SelectionPayload & Record<string, unknown>
    const listId = listIdOf(call)
    const isAll = payload[all] === true
    const isSmall =
      isAll || payload.filter
        ? !countsMoreThan(call.database, maxEntriesPerStep, [listId])
        : payload.listEntryUuids.length <= maxEntriesPerStep
    if (isSmall) return []
    const { result } = changeEntries(call, step => {
      const uuids = new Work(call, step, listId).select(payload, isAll, entry => isCandidate(entry, payload))
      const { tree } = readRules(step, listId)
      // Parents before what lies below them, so that it finds its place there again.
      return tree ? uuidsOf(sortBy(findEntries(step, listId, uuids), [tree.path])) : uuids
    })
    return withoutSingleLast(chunk(result, maxEntriesPerStep)).map(
      listEntryUuids =>
        ({
          ...payload,
          listEntryUuids,
          filter: null,
          [all]: false,
        }) as unknown as PayloadOf<Name>,
    )
  }
