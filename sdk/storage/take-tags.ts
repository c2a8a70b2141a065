/*
 * Merges tags and tag assignments into a step. Both ways compare with what is held first and set
 * nothing when the outcome is equal, so a repeated answer notes no change.
 */
import { isEqual, sortBy, unionBy } from 'es-toolkit'
import type { TagAssignment, UserTag } from '#contract/tags'
import type { DataStep } from '../interfaces'
import { isOutdated } from './merge'

/**
 * Tags without a sortOrder come last, and equal orders are settled by id.
 */
export const inTagOrder = (tags: readonly UserTag[]): UserTag[] =>
  sortBy(tags, [({ sortOrder }) => sortOrder ?? Number.MAX_SAFE_INTEGER, 'id'])

/** These take the places of the held ones; deleted ones go. */
export function takeTags(step: DataStep, tags: readonly UserTag[], others = step.get('USER_TAGS', {}) ?? []): void {
  // The first of each uuid wins, so arriving tags replace held ones. With an empty list as others,
  // tags count as the full set.
  const taken = inTagOrder(unionBy(tags, others, ({ uuid }) => uuid).filter(({ deprecated_at }) => !deprecated_at))
  if (!isEqual(taken, step.get('USER_TAGS', {}))) step.set('USER_TAGS', {}, taken)
}

export const isOfSameEntry = (one: Pick<TagAssignment, 'listId' | 'listEntryId'>) => (other: TagAssignment) =>
  one.listId === other.listId && one.listEntryId === other.listEntryId

/** By its entry, since one that is only shown has no uuid yet. */
export function takeAssignment(step: DataStep, assignment: TagAssignment): void {
  const all = step.get('USER_TAG_ASSIGNMENTS', {}) ?? []
  const place = all.findIndex(isOfSameEntry(assignment))
  if (isOutdated(assignment, all[place]) || isEqual(assignment, all[place])) return
  // A place of -1 means that the entry has no assignment yet, so it is appended. Both branches
  // build a new array and leave the held one alone.
  step.set('USER_TAG_ASSIGNMENTS', {}, place < 0 ? [...all, assignment] : all.with(place, assignment))
}
