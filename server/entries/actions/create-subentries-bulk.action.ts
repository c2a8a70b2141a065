import type { NewEntry } from '#contract/entries'
import { createSubentries, type SubentryWrapper } from '#shared/entries/create'
import { subentryPathToDepth } from '#shared/entries/subentry-paths'
import type { ActionCall } from '../../action'
import { defineEntryAction, makeStepTest, refuseCopyingTooMany, runInList, type Work } from '../entry-action'
import { heldLists } from '../held-lists'

const name = 'CREATE_SUBENTRIES_BULK'
type Call = ActionCall<typeof name>

/** Consecutive entries that come below the same one, or below each other. */
interface Run {
  parentUuid: string
  beforeAnchorUuid?: string | null | undefined
  wrappers: readonly unknown[]
}

function create(work: Work, { identifiers: { listId, uuid }, payload }: Call, run: Run) {
  const { listElementUuid } = payload
  const subentryWrappers = (run.wrappers as (SubentryWrapper | null)[]).map(wrapper => ({
    entry: work.answers(wrapper?.entry),
    targetDepth: Number.isInteger(wrapper?.targetDepth) ? wrapper?.targetDepth : undefined,
  }))
  work.sight.getEntry(run.parentUuid)
  work.requireFields(listElementUuid)
  const { parentUuid, beforeAnchorUuid } = run
  const place = { listId, uuid: parentUuid, listElementUuid, beforeAnchorUuid }
  const { subentries } = createSubentries(work.step, { ...place, subentryWrappers })
  return { parentEntry: work.show(uuid), subentries: subentries.map(subentry => work.show(subentry.uuid)) }
}

/** `depth`: of those right below the parent. */
function divideRun({ parentUuid, beforeAnchorUuid, wrappers }: Run, depth: number): Run[] {
  const beginsStep = makeStepTest()
  const runs: (Run & { depth: number; wrappers: SubentryWrapper[] })[] = []
  /** Those that the next one may belong to, each deeper than the one before. */
  const above: { uuid: string; wanted: number }[] = []
  let lastChild = beforeAnchorUuid
  for (const wrapper of wrappers as readonly (SubentryWrapper | null)[]) {
    const entry = (wrapper?.entry ?? {}) as NewEntry
    const wanted =
      runs.length && Number.isInteger(wrapper?.targetDepth) ? Math.max(wrapper?.targetDepth ?? 0, depth) : depth
    while (above.length && (above.at(-1)?.wanted as number) >= wanted) above.pop()
    const targetDepth = depth + above.length
    const run = runs.at(-1)
    if (beginsStep([entry]) || !run || targetDepth < run.depth) {
      const parent = above.at(-1)?.uuid
      const place = parent ? { parentUuid: parent } : { parentUuid, beforeAnchorUuid: lastChild }
      runs.push({ ...place, depth: targetDepth, wrappers: [{ entry, targetDepth }] })
    } else run.wrappers.push({ entry, targetDepth })
    if (!above.length && beforeAnchorUuid !== undefined) lastChild = entry.uuid
    above.push({ uuid: entry.uuid ?? '', wanted })
  }
  return runs
}

const wholeRun = ({ identifiers: { uuid }, payload }: Call): Run => ({
  parentUuid: uuid,
  beforeAnchorUuid: payload.beforeAnchorUuid,
  wrappers: payload.subentryWrappers,
})

export default defineEntryAction(
  name,
  (work, call) => {
    refuseCopyingTooMany(call.payload.subentryWrappers.length)
    return create(work, call, wholeRun(call))
  },
  {
    divide(call) {
      const { database, user, identifiers, payload } = call
      refuseCopyingTooMany(payload.subentryWrappers.length)
      const list = heldLists(database).open(identifiers.listId)
      const field = list.elements.find(({ uuid }) => uuid === payload.listElementUuid)
      const parent = list.get(identifiers.uuid)
      if (!field || !parent) return []
      const runs = divideRun(wholeRun(call), subentryPathToDepth(parent[`${field.uuid}_path`]) + 1)
      /** What this person has made of them already, before the server was stopped in the middle. */
      const isMade = ({ wrappers }: Run) => {
        const { uuid = '' } = (wrappers[0] as SubentryWrapper).entry
        return user !== undefined && list.get(uuid)?.created_by === user.id
      }
      return runs.length > 1
        ? runs.filter(run => !isMade(run)).map(run => runInList(name, (work, part) => create(work, part, run)))
        : []
    },
    join: parts => ({
      parentEntry: parts.at(-1)?.parentEntry as (typeof parts)[number]['parentEntry'],
      subentries: parts.flatMap(({ subentries }) => subentries),
    }),
  },
)
