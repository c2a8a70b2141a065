import { defineSocketHandlers } from '../interfaces'
import { takeAssignment, takeTags } from '../storage/take-tags'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb }) => ({
  'socket::push::tags': ({ data }) => inBackground(() => inMemoryDb.update(step => takeTags(step, [data]))),
  'socket::push::tagAssignments': ({ data }) =>
    inBackground(() =>
      inMemoryDb.update(step => {
        for (const assignment of data) takeAssignment(step, assignment)
      }),
    ),
}))
