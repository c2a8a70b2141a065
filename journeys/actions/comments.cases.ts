/*
 * Builds the cases for writing, copying, changing and archiving comments, for reactions, and for
 * turning a comment into an entry. `addComments` prepares the same three comments for each case
 * and also returns identifiers for a comment not yet written. `acting` turns one of these targets,
 * a payload function and the allowed roles into a complete case. A common `look` covers both feeds
 * and the entries, so side effects on an entry are compared too.
 */
import type { Activity } from '#contract/activities'
import type { ActionName, PayloadOf } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { isComment, newestFirst } from '#shared/activities/feed'
import { createUUID } from '#shared/utils/random'
import { admins, type Case, defineCases, listMembers, members, owner } from './cases'
import type { Device } from './device'
import type { ActionRole, ActionWorld } from './world'

const inWorkspace: readonly ActionRole[] = [...members, 'commentOnly']
const inList: readonly ActionRole[] = [...listMembers, 'commentOnly']
/** The entry is assigned to nobody. */
const inEntry = inList.filter(role => role !== 'ownEntries')

/**
 * Leaves out ids and times of the comment itself. An enrichment is named by its file name, else
 * its url, else its type: the prepared file becomes 'order.txt'. Missing enrichments and reactions
 * count as empty.
 */
const inShort = ({
  message,
  enrichments = [],
  reactions = [],
  deprecated_at,
  listEntryUUID,
  userDisplayname,
}: Activity) => ({
  message,
  carries: enrichments.map(({ type, file, data }) => file?.fileName ?? data?.url ?? type),
  reactions: reactions.map(({ emoji }) => emoji),
  isArchived: Boolean(deprecated_at),
  listEntryUUID,
  userDisplayname,
})

/** The list, its entry and the workspace each have a comment of the owner with a file and a heart. */
async function addComments(world: ActionWorld) {
  const { act, listId, workspaceId, field } = world
  const entry = await world.addEntry('Milk')
  // Uploads a new file on each call, so no two comments share one. The path decides whether it
  // belongs to the list or the workspace.
  const written = async (path: string) => {
    const { id: fileId } = await world.upload<StoredFile>(`${path}/files`, new File(['2 litres'], 'order.txt'))
    return { message: 'Ask @mara', enrichments: [{ type: 'File', fileId }] }
  }
  const list = { listId, uuid: createUUID() }
  const workspace = { workspaceId, uuid: createUUID() }
  // The entry is named only when the comment is created; afterwards list and uuid suffice to
  // address it.
  const ofEntry = { listId, uuid: createUUID() }
  await act('CREATE_LIST_COMMENT', list, await written(`lists/${listId}`))
  await act('CREATE_LIST_ENTRY_COMMENT', { ...ofEntry, listEntryUuid: entry.uuid }, await written(`lists/${listId}`))
  await act('CREATE_WORKSPACE_COMMENT', workspace, await written(`workspaces/${workspaceId}`))
  // Only the comments of list and workspace get a heart, for the cases that remove one. The
  // entry's comment has no reaction until a case adds the thumb.
  await act('ADD_LIST_COMMENT_REACTION', list, { emoji: '❤️' })
  await act('ADD_WORKSPACE_COMMENT_REACTION', workspace, { emoji: '❤️' })

  // Entries are sorted because their order is not what is compared. Name, comment count, assigned
  // persons and file names show what an action did to them.
  const look = ({ get }: Device) => ({
    comments: [get('ACTIVITIES', { listId }), get('ACTIVITIES_PER_WORKSPACE', { workspaceId })].map(held =>
      newestFirst(Object.values(held ?? {}).filter(isComment)).map(inShort),
    ),
    entries: [...(get('LIST_ENTRIES', { listId })?.values() ?? [])]
      .map(each => [
        each.displayString,
        each.comment_count ?? 0,
        each[`${field('assignments').uuid}_persons`],
        (each[`${field('files').uuid}_filesData`] as StoredFile[] | undefined)?.map(({ fileName }) => fileName),
      ])
      .sort(),
  })
  // One uuid serves all three new targets, since a case uses just one of them.
  const uuid = createUUID()
  const fresh = {
    newInList: { listId, uuid },
    newInEntry: { listId, listEntryUuid: entry.uuid, uuid },
    newInWorkspace: { workspaceId, uuid },
  }
  return { list, workspace, ofEntry, ...fresh, look }
}
type Comments = Awaited<ReturnType<typeof addComments>>

/**
 * `on` picks the identifiers by key. The cast to `never` below switches off the check that they
 * fit `Name`, so whoever adds a case must match the two by hand.
 */
const acting = <Name extends ActionName>(
  on: Exclude<keyof Comments, 'look'>,
  payload: (comments: Comments) => PayloadOf<Name>,
  allowed: readonly ActionRole[],
  canBeUndone = false,
): Case<Name> => ({
  allowed,
  canBeUndone,
  offline: 'shown',
  async prepare(world) {
    // Identifiers, payload and `look` must come from the same call, as each call makes new
    // comments.
    const comments = await addComments(world)
    return { identifiers: comments[on] as never, payload: payload(comments), look: comments.look }
  },
})

const hello = () => ({
  message: 'Hello',
  enrichments: [{ type: 'Link', data: { url: 'https://example.org', title: 'Example' } }],
})
/**
 * The outer call picks the source, the inner one receives the prepared comments:
 * `from('workspace')` yields the `workspaceId` and uuid of the workspace's comment.
 */
const from = (source: 'list' | 'workspace') => (comments: Comments) => ({ sourceActivityIdentifiers: comments[source] })
const corrected = () => ({ message: 'Ask nobody' })
const nothing = () => ({})
const thumb = () => ({ uuid: createUUID(), emoji: '👍' })
/**
 * Must be the emoji that `addComments` reacted with, or there is nothing to remove.
 */
const heart = () => ({ emoji: '❤️' })

/**
 * Copying needs access to the source too: 'twoFields' and 'ownEntries' may comment on the list but
 * not copy there from the workspace.
 */
export default defineCases({
  CREATE_LIST_COMMENT: acting('newInList', hello, [...inList, 'passwordGuest']),
  CREATE_LIST_ENTRY_COMMENT: acting('newInEntry', hello, [...inEntry, 'passwordGuest']),
  CREATE_WORKSPACE_COMMENT: acting('newInWorkspace', hello, inWorkspace),
  COPY_LIST_COMMENT_FROM_ACTIVITY: acting('newInList', from('workspace'), inWorkspace),
  COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY: acting('newInEntry', from('list'), inEntry),
  COPY_WORKSPACE_COMMENT_FROM_ACTIVITY: acting('newInWorkspace', from('list'), inWorkspace),
  UPDATE_LIST_COMMENT: acting('list', corrected, owner, true),
  UPDATE_WORKSPACE_COMMENT: acting('workspace', corrected, owner, true),
  DEPRECATE_LIST_COMMENT: acting('ofEntry', nothing, admins),
  DEPRECATE_WORKSPACE_COMMENT: acting('workspace', nothing, admins),
  ADD_LIST_COMMENT_REACTION: acting('ofEntry', thumb, inEntry, true),
  ADD_WORKSPACE_COMMENT_REACTION: acting('workspace', thumb, inWorkspace, true),
  DEPRECATE_LIST_COMMENT_REACTION: acting('list', heart, owner, true),
  DEPRECATE_WORKSPACE_COMMENT_REACTION: acting('workspace', heart, owner, true),
  CONVERT_COMMENT_TO_ENTRY: acting('newInList', ({ workspace }) => ({ activityIdentifiers: workspace }), members),
})
