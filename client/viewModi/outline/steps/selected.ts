/** What happens to several selected blocks at once. What lies below a selected block goes along with it. */
import type { ListEntry } from '#contract/entries'
import { depthOf, findTopmost } from '#shared/notebook/outline'
import { childrenOf, findEntryAbove, parentOf } from '../notes/tree'
import { makeActions, type OutlineStep, type StepContext } from './actions'

/** `selected`: in the order of the outline. */
export function makeSelectedSteps(context: StepContext) {
  const { notes } = context
  const { keys } = notes
  const actions = makeActions(context)

  /** Neighbours that stand side by side below one parent. */
  function runsOf(tops: readonly ListEntry[]): ListEntry[][] {
    const runs: ListEntry[][] = []
    for (const entry of tops) {
      const last = runs.at(-1)?.at(-1)
      const parent = parentOf(notes, entry)
      const siblings = parent ? childrenOf(notes, parent).map(({ uuid }) => uuid) : []
      const isNext =
        last && siblings.indexOf(entry.uuid) === siblings.indexOf(last.uuid) + 1 && siblings.includes(last.uuid)
      if (isNext) runs.at(-1)?.push(entry)
      else runs.push([entry])
    }
    return runs
  }

  return {
    archive: (selected: readonly ListEntry[]): OutlineStep => ({
      actions: [actions.archiveAll(findTopmost(selected, keys).map(({ uuid }) => uuid))],
    }),
    /** Each run of neighbours stays together, where it is. Those that can't go are left out. */
    changeDepth(root: ListEntry, selected: readonly ListEntry[], way: 1 | -1): OutlineStep {
      const moves = runsOf(findTopmost(selected, keys)).flatMap(run => {
        const above = run[0] && findEntryAbove(notes, run[0])
        const target = depthOf(run[0] as ListEntry, keys) + way
        if (!above || target <= depthOf(root, keys) || target > depthOf(above, keys) + 1) return []
        // All go behind the same one: the last of them first keeps their order.
        return run.toReversed().map(({ uuid }) => actions.move(uuid, above.uuid, target))
      })
      return { actions: moves }
    },
    /** Not the selection moves, but the neighbour that it passes. */
    move(root: ListEntry, selected: readonly ListEntry[], way: 1 | -1): OutlineStep | undefined {
      const moved = findTopmost(selected, keys).filter(entry => entry[keys.parents]?.includes(root.uuid))
      const first = moved[0]
      const last = moved.at(-1)
      const siblingOf = (entry: ListEntry, distance: 1 | -1) => {
        const parent = parentOf(notes, entry)
        const siblings = parent ? childrenOf(notes, parent) : []
        return siblings[siblings.findIndex(({ uuid }) => uuid === entry.uuid) + distance]
      }
      if (!first || !last) return undefined
      const above = siblingOf(first, -1)
      const below = siblingOf(last, 1)
      if (way < 0) return above && { actions: [actions.move(above.uuid, last.uuid, depthOf(above, keys))] }
      const anchor = above ?? parentOf(notes, first)
      return below && anchor && { actions: [actions.move(below.uuid, anchor.uuid, depthOf(below, keys))] }
    },
  }
}
