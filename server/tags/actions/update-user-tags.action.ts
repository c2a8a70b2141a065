import { isEqual, pick } from 'es-toolkit'
import { checked } from '#contract/check'
import { string } from '#contract/define'
import { tagActions, type UserTag } from '#contract/tags'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { addTag, changeTags, readTags, type TagContext, userTags } from '../tags'

const described = {
  ...tagActions.CREATE_USER_TAG.payload,
  uuid: string,
  sortOrder: { type: ['number', 'absent'] },
} as const

function writeTag(tagging: TagContext, given: UserTag | null): void {
  const { database, user, now } = tagging
  const values = checked(given && pick(given, ['uuid', 'name', 'colorHex', 'sortOrder']), described)
  const [held] = userTags.findAll(database, 'userId = ? AND uuid = ?', user.id, values.uuid)
  if (!held) {
    if (!given?.deprecated_at) addTag(tagging, values)
    return
  }
  // Whoever has not heard that a tag was deleted does not bring it back.
  const deprecated_at = held.deprecated_at ?? (given?.deprecated_at && !held.isPrimary ? now : null)
  const changed = { ...values, sortOrder: values.sortOrder ?? held.sortOrder, deprecated_at }
  if (!isEqual({ ...held, ...changed }, { ...held }))
    userTags.change(database, held.id as number, { ...changed, updated_at: now })
}

export default defineAction(
  'UPDATE_USER_TAGS',
  call => {
    if (!Array.isArray(call.payload)) throw new TavrikError('API_VALIDATION_FAILED', 'The tags are no list')
    return changeTags(call, () => {
      for (const tag of call.payload) writeTag(call, tag)
      return readTags(call.database, call.user.id)
    })
  },
  { onRepeat: ({ database, user }) => readTags(database, user.id) },
)
