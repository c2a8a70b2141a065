import type { Background } from '#contract/backgrounds'
import type { BodyOf } from '#contract/define'
import { backgroundStyles, backgroundThemes, backgroundTypes } from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import { findReadable } from '../files/rights'
import { listOf } from '../lists/changing'
import { listTarget, requireRight } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import {
  addBackground,
  changeBackground,
  deleteBackground,
  getChangeableBackground,
  getSeenBackground,
  readBackgroundsOfList,
  readBackgroundsOfUser,
  readPlatformBackgrounds,
} from './backgrounds'

type Looks = Pick<Background, 'style' | 'theme'>

function takePicture(
  call: AnyCall,
  body: BodyOf<'POST backgrounds/lists/:listAllId'>,
  owner: { userId: number } | { listId: number },
): Promise<Background> {
  const { style = backgroundStyles.COVER, theme = backgroundThemes.LIGHT } = body as Partial<Looks>
  return call.write(({ now }) => {
    const picture = findReadable(call, body.fileId)
    if (!picture.metadata) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
    const type = 'listId' in owner ? backgroundTypes.LIST_IMAGE : backgroundTypes.USER_IMAGE
    const unused = {
      colorHex: null,
      previewFileShortId: null,
      role: null,
      resourceRole: null,
      userId: null,
      listId: null,
    }
    const fileId = picture.shortId
    return { result: addBackground({ ...call, now }, { ...unused, ...owner, type, style, theme, fileId }) }
  })
}

export default defineRoutes({
  'GET backgrounds': ({ database }) => readPlatformBackgrounds(database),
  'GET backgrounds/:backgroundId': call => getSeenBackground(call, Number(call.path.backgroundId) || 0),
  'GET backgrounds/users/me': ({ database, user }) => readBackgroundsOfUser(database, user.id),
  'GET backgrounds/lists/:listAllId'(call) {
    const { id } = listOf(call)
    requireRight(call, listTarget(id), 'getList')
    return readBackgroundsOfList(call.database, id)
  },
  'POST backgrounds/users/:userId'(call) {
    if (call.path.userId !== call.user.id) throw new TavrikError('FORBIDDEN')
    return takePicture(call, call.body, { userId: call.user.id })
  },
  'POST backgrounds/lists/:listAllId'(call) {
    const { id: listId } = listOf(call)
    requireRight(call, listTarget(listId), 'updateList')
    return takePicture(call, call.body, { listId })
  },
  'PUT backgrounds/:backgroundId': call =>
    call.write(({ now }) => {
      const { id } = getChangeableBackground(call, Number(call.path.backgroundId) || 0)
      const { style, theme } = call.body as Partial<Looks>
      return { result: changeBackground({ ...call, now }, id, { style, theme }) }
    }),
  'DELETE backgrounds/:backgroundId': call =>
    call.write(({ now }) => {
      const { id } = getChangeableBackground(call, Number(call.path.backgroundId) || 0)
      return { result: null, changes: deleteBackground({ ...call, now }, id) }
    }),
})
