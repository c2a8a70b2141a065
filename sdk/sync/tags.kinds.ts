import { isEqual } from 'es-toolkit'
import { takeTags } from '../storage/tags.take'
import { defineKinds } from './kinds'

export default defineKinds({
  person: {
    tags: {
      times: ['userTags', 'userTagAssignments'],
      async update({ tavrikFetch }, write) {
        const { tags, tagAssignments } = await tavrikFetch('GET users/me/tags-and-assignments')
        await write(step => {
          takeTags(step, tags, [])
          if (!isEqual(tagAssignments, step.get('USER_TAG_ASSIGNMENTS', {}))) step.set('USER_TAG_ASSIGNMENTS', {}, tagAssignments)
        })
      },
    },
  },
})
