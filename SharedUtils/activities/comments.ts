/** What becomes of a comment, alike for the person who sees it at once and for the server. */
import { partition } from 'es-toolkit'
import type { Activity, Enrichment, Reaction } from '#contract/activities'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { enrichmentTypes } from '../constants/data-model/activities'
import { toValue, typeNameOf } from '../entries/rules'
import { parseMentionUsernames } from '../formats/usernames'
import { hasPermissions } from '../people/roles'

type Author = Pick<User, 'id' | 'initials' | 'username' | 'fullname' | 'displayname' | 'imageLink' | 'isImagePreferred'>

export const authorFieldsOf = (user: Author) =>
  ({
    userId: user.id,
    userInitials: user.initials,
    userUsername: user.username,
    userFullname: user.fullname,
    userDisplayname: user.displayname,
    userImagelink: user.imageLink,
    userIsImagePreferred: user.isImagePreferred,
  }) satisfies Partial<Activity>

/**
 * Whether somebody with this role in the place may take other people's comments away. Of the two people of a private
 * chat neither stands above the other.
 */
export const mayModerateComments = (
  roleId: string | undefined,
  { isInList, isPrivateChat }: { isInList: boolean; isPrivateChat: boolean },
): boolean => !isPrivateChat && hasPermissions(roleId, [isInList ? 'updateList' : 'updateWorkspace'])

export const isFileEnrichment = ({ type }: Enrichment): boolean => type === enrichmentTypes.FILE

const isSameAs = (one: Reaction) => (other: Reaction) => one.userId === other.userId && one.emoji === other.emoji
export const findReaction = ({ reactions }: Activity, reaction: Reaction): Reaction | undefined =>
  reactions?.find(isSameAs(reaction))

/** Each gives what changes; nothing where all stays as it is. */
export type CommentChange = Partial<Pick<Activity, 'message' | 'enrichments' | 'reactions' | 'deprecated_at'>>

export const addReaction = (comment: Activity, reaction: Reaction): CommentChange | undefined =>
  comment.deprecated_at || findReaction(comment, reaction)
    ? undefined
    : { reactions: [...(comment.reactions ?? []), reaction] }

export const removeReaction = (comment: Activity, reaction: Reaction): CommentChange | undefined =>
  findReaction(comment, reaction) && { reactions: comment.reactions?.filter(other => !isSameAs(reaction)(other)) }

/** Its place in the chat stays; what it said is nobody's to read any more. */
export const archiveComment = (comment: Activity, now: string): CommentChange | undefined =>
  comment.deprecated_at ? undefined : { deprecated_at: now, message: '', enrichments: [], reactions: [] }

interface Conversion {
  comment: Activity
  /** The fields of the list in which the entry is made, in their order. */
  elements: readonly ListElement[]
  findUserId(username: string): number | undefined
}

/** The text becomes the title, files and mentioned people go into the first fields for such. */
export function planConversion({ comment, elements, findUserId }: Conversion): {
  values: EntryValues
  staying: Enrichment[]
} {
  const { message, enrichments = [] } = comment
  const title = elements.find(({ isPrimary }) => isPrimary)
  const [files, persons] = ['Files', 'Persons'].map(name => elements.find(element => typeNameOf(element) === name))
  const [moving, staying] = partition(
    enrichments,
    enrichment => Boolean(files) && isFileEnrichment(enrichment) && enrichment.fileId !== undefined,
  )
  const fileIds = moving.map(({ fileId }) => fileId as number)
  const userIds = parseMentionUsernames(message ?? '').flatMap(name => findUserId(name) ?? [])
  const values = {
    ...(title && message ? toValue(`${title.uuid}_text`, message) : {}),
    ...(files && toValue(`${files.uuid}_files`, fileIds)),
    ...(persons && userIds.length > 0 && toValue(`${persons.uuid}_persons`, userIds)),
  }
  return { values, staying }
}
