/**
 * A user's own records of chats: which there are, how they change, and what they say about a chat.
 * Changes are sent by chat, so that two devices of a user don't overwrite each other.
 */
import type { WidgetChanges } from '../views/changed-widgets'
import type { ChatSettings, StoredSettings } from './settings'

/** What changes of one chat's record; the record is made where there is none. */
export type ChatSettingsChange = Partial<ChatSettings> & Pick<ChatSettings, 'uuid'> & { isRemoved?: boolean }
export type SettingsChange = Omit<StoredSettings, 'chats'> & {
  readonly chats?: readonly ChatSettingsChange[]
  /** Of the widgets on home those that change, by their uuids; null removes one. All others stay. */
  readonly changedWidgets?: WidgetChanges
  /** What home shows as long as no widgets are stored: these are changed then. */
  readonly usualWidgets?: readonly object[]
}

/** So many chats can a user keep records of. */
export const maxChats = 5000

interface ChatPlace {
  workspaceId?: number | null
  listId?: number | null
  listEntryUuid?: string | null
}

/** The same on all devices and at every start, also before anything of the chat is stored. */
export const chatUuidOf = ({ workspaceId, listId, listEntryUuid }: ChatPlace): string => {
  if (listEntryUuid) return `entry-${listId}-${listEntryUuid}`
  return listId ? `list-${listId}` : `workspace-${workspaceId}`
}

const isRecord = (given: unknown): boolean =>
  typeof given === 'object' && given !== null && typeof (given as ChatSettings).uuid === 'string'

/** In the order of the changes, so that changes that follow each other may be sent as one. */
export function mergeChats(
  stored: readonly ChatSettings[] | undefined,
  changes: readonly ChatSettingsChange[],
): readonly ChatSettings[] {
  const held: readonly ChatSettings[] = Array.isArray(stored) ? stored.filter(isRecord) : []
  const chats = new Map(held.map(chat => [chat.uuid, chat]))
  for (const { isRemoved, ...change } of changes.filter(isRecord)) {
    if (isRemoved) chats.delete(change.uuid)
    else chats.set(change.uuid, { ...chats.get(change.uuid), ...change } as ChatSettings)
  }
  return [...chats.values()].slice(-maxChats)
}

/** What a change of settings comes to: each key replaces the stored one, only chats are merged. */
export function mergeSettings(stored: StoredSettings | undefined, change: SettingsChange): StoredSettings {
  const { chats, ...others } = change
  return Array.isArray(chats) ? { ...others, chats: mergeChats(stored?.chats, chats) } : (others as StoredSettings)
}

/** Two changes of settings as one. */
export const joinSettingsChanges = (earlier: SettingsChange, later: SettingsChange): SettingsChange => ({
  ...earlier,
  ...later,
  ...(Array.isArray(earlier.chats) && Array.isArray(later.chats) && { chats: [...earlier.chats, ...later.chats] }),
  ...(earlier.changedWidgets && { changedWidgets: { ...earlier.changedWidgets, ...later.changedWidgets } }),
})
