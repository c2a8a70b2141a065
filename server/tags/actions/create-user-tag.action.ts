import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { addTag, changeTags, userTags } from '../tags'

export default defineAction(
  'CREATE_USER_TAG',
  call => changeTags(call, () => addTag(call, { name: call.payload.name, colorHex: call.payload.colorHex })),
  {
    onRepeat({ database, user, payload }) {
      const [newest] = userTags.findAll(database, 'userId = ? AND name = ? ORDER BY id DESC', user.id, payload.name)
      if (!newest) throw new TavrikError('NOT_FOUND')
      return newest
    },
  },
)
