/*
 * Builds the accessors for user tags and for their assignments, each with a loader, a subscription
 * and two actions. Both subscriptions go through one helper, which is given the same loader that
 * the accessor offers.
 */
import type { Resources } from '#contract/define'
import type { Blocks } from './building-blocks'

function makeTagAccessors({ makeLoader, makeSubscribe, makeActionBuilder }: Blocks) {
  /** The callback gets all of them each time. */
  const makeSubscribeToAll = <Name extends 'USER_TAGS' | 'USER_TAG_ASSIGNMENTS'>(
    resource: Name,
    load: () => Promise<Resources[Name]>,
  ) =>
    makeSubscribe({
      resource,
      identifiers: {},
      // A change that asks for a reload has the whole list loaded again. Otherwise the changed
      // records are passed on as they are, and where there are none the callback gets an empty
      // list.
      transform: ({ changes }) => (changes.reloadNeeded ? load() : ((changes.changed ?? []) as Resources[Name])),
    })
  const loadTags = makeLoader('load', 'USER_TAGS', {})
  const loadAssignments = makeLoader('load', 'USER_TAG_ASSIGNMENTS', {})

  return {
    userTags: () => ({
      load: loadTags,
      subscribe: makeSubscribeToAll('USER_TAGS', loadTags),
      create: makeActionBuilder({}, 'CREATE_USER_TAG'),
      update: makeActionBuilder({}, 'UPDATE_USER_TAGS'),
    }),
    userTagAssignments: () => ({
      load: loadAssignments,
      subscribe: makeSubscribeToAll('USER_TAG_ASSIGNMENTS', loadAssignments),
      assign: makeActionBuilder({}, 'ASSIGN_USER_TAG'),
      remove: makeActionBuilder({}, 'REMOVE_USER_TAG'),
    }),
  }
}
export default makeTagAccessors

declare module '#client/store' {
  interface AccessorAreas {
    tags: ReturnType<typeof makeTagAccessors>
  }
}
