import type { Resources } from '#contract/define'
import type { Blocks } from './building-blocks'

function makeTagAccessors({ makeLoader, makeSubscribe, makeActionBuilder }: Blocks) {
  /** The callback gets all of them each time. */
  const makeSubscribeToAll = <Name extends 'USER_TAGS' | 'USER_TAG_ASSIGNMENTS'>(resource: Name) =>
    makeSubscribe({ resource, identifiers: {}, transform: ({ changes }) => (changes.changed ?? []) as Resources[Name] })

  return {
    userTags: () => ({
      load: makeLoader('load', 'USER_TAGS', {}),
      subscribe: makeSubscribeToAll('USER_TAGS'),
      create: makeActionBuilder({}, 'CREATE_USER_TAG'),
      update: makeActionBuilder({}, 'UPDATE_USER_TAGS'),
    }),
    userTagAssignments: () => ({
      load: makeLoader('load', 'USER_TAG_ASSIGNMENTS', {}),
      subscribe: makeSubscribeToAll('USER_TAG_ASSIGNMENTS'),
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
