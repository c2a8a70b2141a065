/**
 * Copies entries, or moves them to another list. Thousands are copied in parts, and others are answered in between. Each
 * part leaves both lists sound, so that colleagues can go on there at any moment.
 */
import { groupBy, memoize, sortBy } from 'es-toolkit'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { CopyUuids } from '#shared/entries/copy'
import type { EntryData } from '#shared/entries/data'
import { orderAwaitedFirst } from '#shared/entries/dependencies'
import { referenceKeysOf } from '#shared/entries/references'
import { findEntries, findEntry, readRules, type SubentryTree, uuidsOf } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import type { Action, ActionCall } from '../action'
import { uuidFrom } from '../core/uuid-from'
import { defineEntryAction, divideGroups, listIdOf, maxEntriesPerStep, runInList, Work, weigh } from './entry-action'
import { changeEntries } from './step'

type CopyingName = 'COPY_LIST_ENTRIES' | 'MOVE_LIST_ENTRIES_TO_LIST'

interface CopyingAction<Name extends CopyingName> {
  targetListIdOf(call: ActionCall<Name>): number
  isMove?(call: ActionCall<Name>): boolean
  /** Of all entries that are meant, also below them. `makeUuid` is given where they may be copied in parts. */
  nameCopies(work: Work, call: ActionCall<Name>, makeUuid?: (original: string) => string): CopyUuids
  /** Without `part` all of them. `leaving`: see `moveNamed`. */
  copy(
    work: Work,
    call: ActionCall<Name>,
    uuids: CopyUuids,
    part?: readonly string[],
    leaving?: readonly ListEntry[],
  ): ListEntry[]
}

interface Part {
  copied: string[]
  /** Of what moves. */
  leaving: string[]
}

/** Each is written here and there. */
const maxMovedPerStep = maxEntriesPerStep / 2

/** Together with other actions they hold up everybody for a second. What is more goes by itself. */
const maxStepsAtOnce = 4

/** They go along to another list, and each takes as long as so many letters. */
const lettersPerComment = 800
const weighWithComments = (entry: NewEntry) => weigh(entry) + lettersPerComment * (entry.comment_count ?? 0)

export function defineCopyingAction<Name extends CopyingName>(
  name: Name,
  { targetListIdOf, isMove = () => false, nameCopies, copy }: CopyingAction<Name>,
): Action<Name> {
  const run = (...given: Parameters<typeof copy>) => {
    const [work, call] = given
    return copy(...given).map(({ uuid }) => work.show(uuid, targetListIdOf(call)))
  }
  return defineEntryAction(name, (work, call) => run(work, call, nameCopies(work, call)), {
    divide(call, requestUuid = createUUID()) {
      // When the request arrives again, because the server was stopped in the middle of it, they are the same.
      const makeUuid = memoize((original: string) => uuidFrom('copy', requestUuid, original))
      const listId = listIdOf(call)
      const targetListId = targetListIdOf(call)
      const { result } = changeEntries(call, step => {
        const uuids = nameCopies(new Work(call, step, listId), call, makeUuid)
        return { uuids, parts: divideCopies(step, { listId, targetListId, uuids, isMove: isMove(call) }) }
      })
      const asCopied = new Map<string, ListEntry>()
      return result.parts.map(({ copied, leaving }) =>
        runInList(name, (work, callOfPart) => {
          const { list, sees } = work.sight
          const findLeft = (uuids: readonly string[]) =>
            uuids.flatMap(uuid => {
              const entry = list.get(uuid)
              return entry && !entry.deprecated_at && sees(entry) ? entry : []
            })
          const part = findLeft(copied)
          for (const entry of part) asCopied.set(entry.uuid, entry)
          const gone = findLeft(leaving).map(entry => asCopied.get(entry.uuid) ?? entry)
          return run(work, callOfPart, result.uuids, uuidsOf(part), gone)
        }),
      )
    },
    maxStepsAtOnce,
    join: copies => copies.flat(),
  })
}

interface Copies {
  listId: number
  targetListId: number
  uuids: CopyUuids
  isMove: boolean
}

/** The originals of each part that this person has not copied already. None where all fit into one step. */
function divideCopies(data: EntryData, { listId, targetListId, uuids, isMove }: Copies): Part[] {
  const { tree } = readRules(data, listId)
  const groups = groupEntries(data, { listId, uuids, isMove })
  const parts = isMove
    ? divideGroups(
        groups.flatMap(group => (tree && isDivisible(group) ? divideTree(tree, group) : [group])),
        maxMovedPerStep,
        weighWithComments,
      )
    : divideGroups(
        groups.flat().map(entry => [entry]),
        maxEntriesPerStep,
        listId === targetListId ? weigh : weighWithComments,
      )
  if (parts.length < 2) return []
  const isMade = ({ uuid }: ListEntry) => {
    const copy = findEntry(data, targetListId, uuids.get(uuid))
    return copy !== undefined && data.user?.id !== undefined && copy.created_by === data.user.id
  }
  const leaving = isMove ? findLeaving(parts, tree, uuids) : []
  return parts
    .map((part, number) => ({
      copied: uuidsOf(part.filter(entry => !isMade(entry))),
      leaving: leaving[number] ?? [],
    }))
    .filter(part => part.copied.length + part.leaving.length > 0)
}

/** A tree that is too large for one step, unless a series goes on in it: that does so in one list only. */
const isDivisible = (group: readonly ListEntry[]) =>
  !group.some(({ occurrence }) => occurrence) &&
  divideGroups(
    group.map(entry => [entry]),
    maxMovedPerStep,
    weighWithComments,
  ).length > 1

/** Branch after branch, so that few wait for what lies below them. */
const divideTree = (tree: SubentryTree, group: readonly ListEntry[]): ListEntry[][] =>
  sortBy(group, [tree.path]).map(entry => [entry])

/**
 * Who leaves with which part. An entry stays until all that lies below it has gone: so whatever happens in between, the
 * rest of a tree still hangs together.
 */
function findLeaving(
  parts: readonly (readonly ListEntry[])[],
  tree: SubentryTree | undefined,
  uuids: CopyUuids,
): string[][] {
  const last = new Map<string, number>()
  for (const [number, part] of parts.entries())
    for (const entry of part)
      for (const uuid of [...((tree && entry[tree.parents]) ?? []), entry.uuid])
        if (uuids.has(uuid)) last.set(uuid, number)
  const leaving: string[][] = parts.map(() => [])
  for (const [uuid, number] of last) leaving[number]?.push(uuid)
  return leaving
}

/** Trees, the upper levels first. A series moves as a whole: it goes on in one list only. */
function groupEntries(data: EntryData, { listId, uuids, isMove }: Omit<Copies, 'targetListId'>): ListEntry[][] {
  const { tree, dependencies } = readRules(data, listId)
  const originals = findEntries(data, listId, [...uuids.keys()])
  /** From the top of a tree to that of the one with which it goes. */
  const joined = new Map<string, string>()
  const findGroup = (entry: ListEntry): string => {
    let top = (tree && entry[tree.parents]?.find(uuid => uuids.has(uuid))) ?? entry.uuid
    for (let next = joined.get(top); next; next = joined.get(top)) top = next
    return top
  }
  const series = new Map<number, ListEntry>()
  for (const entry of isMove ? originals : []) {
    if (!entry.occurrence) continue
    const other = series.get(entry.occurrence.ruleId) ?? entry
    series.set(entry.occurrence.ruleId, other)
    if (findGroup(entry) !== findGroup(other)) joined.set(findGroup(entry), findGroup(other))
  }
  const upperFirst = tree ? sortBy(originals, [entry => entry[tree.parents]?.length ?? 0]) : originals
  const groups = groupBy(upperFirst, findGroup)
  if (!dependencies) return Object.values(groups)
  // Whoever waits for others is copied after them, and need not be written twice.
  const { references } = referenceKeysOf(dependencies)
  const findAwaited = (group: string) => {
    const awaited = groups[group]?.flatMap(entry => entry[references] ?? []).filter(uuid => uuids.has(uuid)) ?? []
    return awaited.length ? findEntries(data, listId, awaited).map(findGroup) : []
  }
  return orderAwaitedFirst(Object.keys(groups), findAwaited).map(group => groups[group] as ListEntry[])
}
