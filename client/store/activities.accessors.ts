import type { Activity, ActivityIdentifiers } from '#contract/activities'
import type { IdentifiersFor, PayloadOf } from '#contract/define'
import { createUUID } from '#shared/utils/random'
import type { Blocks } from './building-blocks'

type NewReaction = PayloadOf<'ADD_LIST_COMMENT_REACTION'>
const withUuid = ({ uuid = createUUID(), emoji }: NewReaction): NewReaction => ({ uuid, emoji })
/** When the person wrote it, unless it says so itself: it may wait offline for long. */
const withTime = (comment: PayloadOf<'CREATE_LIST_COMMENT'>) => ({ created_at: new Date().toISOString(), ...comment })

function makeActivityAccessors({ makeLoader, makeLoaders, makeActionBuilder, makeCommands }: Blocks) {
  const converting =
    (activityIdentifiers: ActivityIdentifiers) =>
    ({ entryIdentifiers: { listId, uuid } }: { entryIdentifiers: IdentifiersFor<'LIST_ENTRY'> }) =>
      makeActionBuilder({ listId, uuid }, 'CONVERT_COMMENT_TO_ENTRY')({ activityIdentifiers })

  return {
    ...makeCommands('handlePushNotificationData'),
    /** A comment of a list or of one of its entries. */
    activity({ listId, uuid }: IdentifiersFor<'LIST_ACTIVITY'>) {
      const identifiers = { listId, uuid }
      return {
        create: makeActionBuilder(identifiers, 'CREATE_LIST_COMMENT', withTime),
        update: makeActionBuilder(identifiers, 'UPDATE_LIST_COMMENT'),
        addReaction: makeActionBuilder(identifiers, 'ADD_LIST_COMMENT_REACTION', withUuid),
        deprecateReaction: makeActionBuilder(identifiers, 'DEPRECATE_LIST_COMMENT_REACTION'),
        deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_COMMENT'),
        copyFrom: makeActionBuilder(identifiers, 'COPY_LIST_COMMENT_FROM_ACTIVITY'),
        convertToEntry: converting(identifiers),
      }
    },
    workspaceActivity({ workspaceId, uuid }: IdentifiersFor<'WORKSPACE_ACTIVITY'>) {
      const identifiers = { workspaceId, uuid }
      return {
        create: makeActionBuilder(identifiers, 'CREATE_WORKSPACE_COMMENT', withTime),
        update: makeActionBuilder(identifiers, 'UPDATE_WORKSPACE_COMMENT'),
        addReaction: makeActionBuilder(identifiers, 'ADD_WORKSPACE_COMMENT_REACTION', withUuid),
        deprecateReaction: makeActionBuilder(identifiers, 'DEPRECATE_WORKSPACE_COMMENT_REACTION'),
        deprecate: makeActionBuilder(identifiers, 'DEPRECATE_WORKSPACE_COMMENT'),
        copyFrom: makeActionBuilder(identifiers, 'COPY_WORKSPACE_COMMENT_FROM_ACTIVITY'),
        convertToEntry: converting(identifiers),
      }
    },
    /** A comment that is to come into an entry. */
    entryActivity: ({ listId, listEntryUuid, uuid }: IdentifiersFor<'LIST_ENTRY_ACTIVITY'>) => ({
      create: makeActionBuilder({ listId, listEntryUuid, uuid }, 'CREATE_LIST_ENTRY_COMMENT', withTime),
      copyFrom: makeActionBuilder({ listId, listEntryUuid, uuid }, 'COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY'),
    }),

    entry: ({ listId, uuid }: IdentifiersFor<'LIST_ENTRY'>) => ({
      loadActivities: makeLoader('loadActivities', 'LIST_ENTRY', { listId, uuid }),
    }),
    list: ({ id }: IdentifiersFor<'LIST'>) => makeLoaders('LIST', { id }, ['loadActivities', 'loadCommentUsingAllId']),
    workspace: ({ id }: IdentifiersFor<'WORKSPACE'>) => ({
      loadActivities: makeLoader('loadActivities', 'WORKSPACE', { id }),
    }),
    organization: ({ id }: { id: number }) => ({
      loadActivities: makeLoader('loadActivities', 'ORGANIZATION', { id }),
    }),
    currentUser: () =>
      makeLoaders('CURRENT_USER', {}, [
        'loadActivities',
        'loadActivityEnrichments',
        'loadLatestActivities',
        'luceneSearchComments',
      ]),
  }
}
export default makeActivityAccessors

declare module '#client/store' {
  interface AccessorAreas {
    activities: ReturnType<typeof makeActivityAccessors>
  }
}
declare module '#client/core' {
  interface ApplicationEvents {
    'tavrik-activities-added': [readonly Activity[]]
    'tavrik-activities-changed': [readonly Activity[]]
    'tavrik-activities-removed': [readonly Activity[]]
    'tavrik-activities-might-be-outdated': [{ listId: number } | { workspaceId: number }]
    /** The connection was lost, however short a time: nobody told of what was done meanwhile. */
    'tavrik-activities-might-be-missing': []
  }
}
