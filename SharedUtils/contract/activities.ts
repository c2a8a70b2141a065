/** What happened in a workspace, list or entry, comments among it. */
import type { Stored } from '#contract/lists'
import type { ActivityCreatedIn, ActivityType } from '#shared/constants/data-model/activities'

/** What a comment carries besides its text. Each type adds a part of its own. */
export interface Enrichment {
  type: string
  file?: { mimetype?: string | null } | null
}

/** Names lie in it as they were then: the reader may not see the records. */
export interface Activity extends Stored {
  type: ActivityType
  created_in: ActivityCreatedIn
  organizationId?: number | null
  workspaceId?: number | null
  workspaceShortId?: string
  workspaceName?: string
  workspaceType?: string
  listId?: number | null
  listShortId?: string
  listName?: string
  listType?: string
  listEntryId?: number | null
  listEntryUUID?: string
  listEntryShortId?: string
  listEntryDisplayString?: string | null
  listEntryDeprecated_at?: string | null
  elementName?: string
  elementData?: object | null
  /** Null for an author without an account. */
  userId: number | null
  userDisplayname?: string
  userUsername?: string
  userFullname?: string
  userInitials?: string
  userImagelink?: string | null
  userIsImagePreferred?: boolean
  userEmail?: string
  /** Where no user did it. */
  originProvider?: string | null
  originData?: { accessUUID?: string; accessName?: string } | null
  /** The text of a comment, and the comment that it answers. */
  message?: string | null
  parentUUID?: string | null
  enrichments?: readonly Enrichment[]
  /** One a person and emoji. */
  reactions?: readonly { userId: number; emoji: string }[]
  changedData?: object | null
  /** It stands for a change of so many entries at once. */
  isBulk?: boolean
  bulk_rowcount?: number
  /** When it happened, for what came here later. */
  origin_created_at?: string | null
}
