import type { Activity } from '#contract/activities'
import type { ComposerState } from '../composer'
import type { ChatPlace } from './chat'
import type { ChatMessages } from './messages'

/** What the messages of one open chat share. */
export interface ChatContext {
  place: ChatPlace
  state: ComposerState
  messages: ChatMessages
  currentUserId: number | undefined
  /** Scrolls to a message, which may have to be loaded, and highlights it. */
  show(uuid: string): Promise<void>
  /** Asks which chats it is to go to. */
  forward(activity: Activity): Promise<void>
  saveRecording(activity: Activity): Promise<void>
  /** Of a message from further down: the entry or list in which it was written. */
  openPlaceOf(activity: Activity): void
  /** How that is called. */
  getPrefix(activity: Activity): string
  /** Absent where an app has no tasks. */
  convertCommentToTaskLogic: {
    isDisabledForComment(activity?: Activity): boolean
    isHiddenForComment(activity?: Activity): boolean
    convertComment(activity?: Activity): Promise<unknown> | undefined
  } | null
}
