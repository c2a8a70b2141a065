import { isEqual } from 'es-toolkit'
import { askUntilCurrent } from '../storage/overtaken'
import { takeTags } from '../storage/take-tags'
import { defineReplicas } from './replicas'

export default defineReplicas({
  person: {
    tags: {
      times: ['userTags', 'userTagAssignments'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        const { tags, tagAssignments } = await askUntilCurrent(inMemoryDb, ['USER_TAGS', 'USER_TAG_ASSIGNMENTS'], () =>
          tavrikFetch('GET users/me/tags-and-assignments'),
        )
        await write(step => {
          takeTags(step, tags, [])
          if (!isEqual(tagAssignments, step.get('USER_TAG_ASSIGNMENTS', {})))
            step.set('USER_TAG_ASSIGNMENTS', {}, tagAssignments)
        })
      },
    },
  },
})
