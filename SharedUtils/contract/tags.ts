/** Marks that a person puts on entries of any list. Nobody else sees them. */
import { actions, carries, integer, loaders, requests, string, type } from '#contract/define'
import type { Stored } from '#contract/lists'
import type { UserTagAssignment } from '#shared/filters/context'

export interface UserTag extends Stored {
  userId?: number
  name: string
  colorHex: string
  /** From 1. */
  sortOrder?: number
  /** The tag of whoever works with one only. Everybody has it, and it can't be deleted. */
  isPrimary?: boolean
}

/** One for each entry that a person ever tagged. */
export interface TagAssignment extends UserTagAssignment, Partial<Stored> {
  userId?: number
}

export const isColorHex = (color: unknown): boolean => typeof color === 'string' && /^#[\da-f]{6}$/i.test(color)

const tagging = { listId: integer, listEntryId: integer, tagId: integer } as const

export const tagActions = actions({
  CREATE_USER_TAG: {
    resource: 'USER_TAGS',
    payload: { name: { ...string, max: 10_000 }, colorHex: { ...string, customCheck: isColorHex } },
    result: type<UserTag>(),
  },
  /** Merged by `uuid`: only `deprecated_at` takes one away. Answers with all that are left. */
  UPDATE_USER_TAGS: { resource: 'USER_TAGS', anyPayload: type<readonly UserTag[]>(), result: type<UserTag[]>() },
  ASSIGN_USER_TAG: { resource: 'USER_TAG_ASSIGNMENTS', payload: tagging, result: type<TagAssignment>() },
  REMOVE_USER_TAG: { resource: 'USER_TAG_ASSIGNMENTS', payload: tagging, result: type<TagAssignment>() },
})

export const tagRequests = requests({
  'GET users/me/tags-and-assignments': { answer: type<{ tags: UserTag[]; tagAssignments: TagAssignment[] }>() },
  'POST users/me/tags': carries(tagActions.CREATE_USER_TAG),
  'PUT users/me/tags': { anyBody: type<readonly UserTag[]>(), answer: type<UserTag[]>() },
  'POST users/me/tag-assignments': { body: tagging, answer: type<TagAssignment>() },
  'DELETE users/me/tag-assignments': { body: tagging, answer: type<TagAssignment>() },
})

export const tagLoaders = loaders({
  USER_TAGS: { load: { result: type<readonly UserTag[]>() } },
  USER_TAG_ASSIGNMENTS: { load: { result: type<readonly TagAssignment[]>() } },
})

declare module '#contract/define' {
  interface Resources {
    /** Those that are not deleted. */
    USER_TAGS: readonly UserTag[]
    USER_TAG_ASSIGNMENTS: readonly TagAssignment[]
  }
  interface Actions extends TagActions {}
  interface Requests extends TagRequests {}
  interface LoaderAreas {
    tags: typeof tagLoaders
  }
}
declare module '#contract/socket' {
  interface Pushes {
    /** A deleted one bears `deprecated_at`. */
    tags: { data: UserTag }
    tagAssignments: { data: TagAssignment[] }
  }
}
type TagActions = typeof tagActions
type TagRequests = typeof tagRequests
