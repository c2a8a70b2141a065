import type { Activity } from '#contract/activities'
import type { ActivityMode } from '#shared/constants/data-model/activities'
import type { EnrichmentContext } from '../chats/chat-enrichment'

/** What both kinds of rows take. */
export interface FeedRowProps {
  activity: Activity
  modus: ActivityMode
  hidesTime: boolean
  /** The user has not seen it yet, or came for it. */
  isNew: boolean
  canReply: boolean
  onReply?: (activity: Activity) => void
  /** The comment that this one answers, as far as it is shown too. */
  parent?: Activity | undefined
  attachments: EnrichmentContext
  /** In which container its dialogs open, as pages. */
  dialogContainerKey?: string | undefined
}
