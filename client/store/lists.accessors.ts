import type { IdentifiersFor } from '#contract/define'
import type { List } from '#contract/lists'
import type { Blocks } from './building-blocks'
import { oneOf } from './find-record'

const makeListAccessors = ({ makeLoader, makeSubscribe, makeActionBuilder, makeBroadcast }: Blocks) => ({
  list({ id }: IdentifiersFor<'LIST'>) {
    const identifiers = { id }
    return {
      load: makeLoader('load', 'LIST', identifiers, 'long'),
      subscribe: makeSubscribe({ resource: 'LIST', identifiers, transform: ({ changes }) => oneOf<List>(changes) }),
      update: makeActionBuilder(identifiers, 'UPDATE_LIST'),
      ...makeBroadcast({ resource: 'LIST', identifiers }),
    }
  },
})
export default makeListAccessors

declare module '#client/store' {
  interface AccessorAreas {
    lists: ReturnType<typeof makeListAccessors>
  }
}
