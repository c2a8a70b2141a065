import { defineRoutes } from '../routes'
import { changeTags, readTagAssignments, readTags } from './tags'

export default defineRoutes({
  async 'GET users/me/tags-and-assignments'({ database, user, write }) {
    // Whoever asks for the first time gets their primary tag.
    if (!readTags(database, user.id).length) await write(({ now }) => changeTags({ database, user, now }, () => null))
    return { tags: readTags(database, user.id), tagAssignments: readTagAssignments(database, user.id) }
  },
  'POST users/me/tags': ({ act, body }) => act('CREATE_USER_TAG', {}, body),
  'PUT users/me/tags': ({ act, body }) => act('UPDATE_USER_TAGS', {}, body),
  'POST users/me/tag-assignments': ({ act, body }) => act('ASSIGN_USER_TAG', {}, body),
  'DELETE users/me/tag-assignments': ({ act, body }) => act('REMOVE_USER_TAG', {}, body),
})
