/** The next date of a task stands where the last one stood, with its subtasks, which are open again. */
import type { ListEntry } from '#contract/entries'
import { dayLength, getZone, readMoment } from '#shared/dates/zones'
import { createSubentries, type SubentryWrapper } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { moveInTree } from '#shared/entries/move-in-tree'
import { findEntries, getEntry, readRules, typeNameOf } from '#shared/entries/rules'
import { moveByDays } from '#shared/entries/schedule'
import { subentryPathToDepth } from '#shared/entries/subentry-paths'
import { createUUID } from '#shared/utils/random'
import { makeTemplate } from './occurrences'
import type { StoredRule } from './rules'

/** `from`, `to`: when the two are due. */
export function placeInTree(
  step: EntryStep,
  rule: StoredRule,
  done: ListEntry,
  next: ListEntry,
  { from, to }: { from: number; to: number },
): void {
  const { listId } = rule
  const { tree, elements } = readRules(step, listId)
  if (!tree) return
  // As many parents, as deep: a task with two of them gives 2. At 0 the next one stands at the top
  // and needs no move.
  const depth = done[tree.parents]?.length ?? 0
  if (depth)
    moveInTree(step, {
      listId,
      uuid: next.uuid,
      elementAllId: tree.element.uuid,
      beforeAnchorAllId: done.uuid,
      targetDepth: depth,
    })

  const zone = getZone(rule.timezone)
  // Rounded, since a clock change makes days shorter or longer: a week with a skipped hour has 167
  // hours, or 6.96 days, and must count as 7.
  const days = Math.round((to - from) / dayLength)
  const dates = elements.filter(element => typeNameOf(element) === 'Date')
  /** One that repeats by itself brings its own next one. */
  const findBelow = (parent: ListEntry): SubentryWrapper[] =>
    findEntries(step, listId, parent[tree.references] ?? [])
      .filter(({ deprecated_at, occurrence }) => !deprecated_at && !occurrence)
      .flatMap(child => {
        // A date field that is empty or can't be read adds nothing; the others move by the same
        // number of days as the task.
        const moved = dates.map(element =>
          readMoment(child[`${element.uuid}_date`] ?? '', zone) === null ? {} : moveByDays(child, element, days, zone),
        )
        // The order counts: the moved dates have to come after the template, which may hold the
        // old ones.
        const entry = { ...makeTemplate(step, child), ...Object.assign({}, ...moved), uuid: createUUID() }
        // Each subtask comes right before those below it, with the depth it had. One that the
        // filter leaves out takes its whole branch along, as nothing looks below it.
        return [{ entry, targetDepth: subentryPathToDepth(child[tree.path]) }, ...findBelow(child)]
      })
  // Read from the step again, since `done` is what the caller read earlier and the entry may have
  // been written since.
  const subentryWrappers = findBelow(getEntry(step, listId, done.uuid))
  if (subentryWrappers.length)
    createSubentries(step, { listId, uuid: next.uuid, listElementUuid: tree.element.uuid, subentryWrappers })
}
