import type { Background } from '#contract/backgrounds'
import type { BodyOf } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { backgroundStyles, backgroundThemes, backgroundTypes } from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import { copyFile } from '../files/copy'
import { archiveFile, findFile } from '../files/records'
import { findReadable } from '../files/rights'
import { changeList, listOf } from '../lists/changing'
import { findRecords } from '../lists/records'
import { listTarget, requireRight } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import {
  backgrounds,
  getChangeableBackground,
  getSeenBackground,
  readBackgroundsOfList,
  readBackgroundsOfUser,
  readPlatformBackgrounds,
} from './backgrounds'

type Looks = Pick<Background, 'style' | 'theme'>

/** The background gets a copy of the picture, which those may open who see it. */
function addBackground(
  call: AnyCall,
  body: BodyOf<'POST backgrounds/lists/:listAllId'>,
  owner: { userId: number } | { listId: number },
): Promise<Background> {
  const { style = backgroundStyles.COVER, theme = backgroundThemes.LIGHT } = body as Partial<Looks>
  return call.write(({ now }) => {
    const picture = findReadable(call, body.fileId)
    if (!picture.metadata) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
    const isOfList = 'listId' in owner
    const { shortId } = copyFile(
      { ...call, now },
      picture.id,
      isOfList ? { ...owner, isOrnament: true } : {},
    ) as StoredFile
    const type = isOfList ? backgroundTypes.LIST_IMAGE : backgroundTypes.USER_IMAGE
    const unused = {
      colorHex: null,
      previewFileShortId: null,
      role: null,
      resourceRole: null,
      userId: null,
      listId: null,
    }
    return { result: backgrounds.add(call.database, { ...unused, ...owner, type, style, theme, fileId: shortId }) }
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
    return addBackground(call, call.body, { userId: call.user.id })
  },
  'POST backgrounds/lists/:listAllId'(call) {
    const { id: listId } = listOf(call)
    requireRight(call, listTarget(listId), 'updateList')
    return addBackground(call, call.body, { listId })
  },
  'PUT backgrounds/:backgroundId': call =>
    call.write(() => {
      const { id } = getChangeableBackground(call, Number(call.path.backgroundId) || 0)
      const { style, theme } = call.body as Partial<Looks>
      return { result: backgrounds.change(call.database, id, { style, theme }) }
    }),
  'DELETE backgrounds/:backgroundId': call =>
    call.write(({ now }) => {
      const { database } = call
      const { id, fileId } = getChangeableBackground(call, Number(call.path.backgroundId) || 0)
      const picture = fileId && findFile(database, fileId)
      if (picture) archiveFile(database, picture.file.id, now)
      database.prepare('DELETE FROM backgrounds WHERE id = ?').run(id)
      const lists = findRecords(database, 'lists', 'backgroundId = ?', id)
      return {
        result: null,
        changes: lists.flatMap(list => changeList({ ...call, now }, list.id, { backgroundId: null }).changes),
      }
    }),
})
