import { TavrikError } from '#shared/errors/errors'
import { changeAccount } from '../accounts/change'
import { defineHttp, type HttpCall } from '../routes'
import { findSide, isScalable, scale } from './pictures'
import { pathOf, receiveFile } from './receive'
import { findReadable } from './rights'
import { sendFile } from './send'

/** A file that lies here. Whoever opens a link goes to its address themselves. */
function findStored(call: HttpCall<'GET files/:fileAllId'>) {
  const file = findReadable(call, call.path.fileAllId)
  if (file.provider) throw new TavrikError('NOT_FOUND')
  return { ...file, path: pathOf(call.runtime, file.uuid) }
}

const sendScaled = async (
  { request }: HttpCall,
  file: ReturnType<typeof findStored>,
  box: Parameters<typeof scale>[1],
) => sendFile(request, { ...file, mimetype: 'image/webp', path: await scale(file.path, box) })

const queryOf = ({ request }: HttpCall) => new URL(request.url).searchParams

export default defineHttp({
  'POST files': async call => {
    if (!call.user) throw new TavrikError('UNAUTHENTICATED')
    return Response.json(await receiveFile(call))
  },
  'POST users/me/image': async call => {
    const { user, database } = call
    if (!user) throw new TavrikError('UNAUTHENTICATED')
    const { shortId } = await receiveFile(call, { mustBePicture: true })
    const change = () =>
      database.prepare('UPDATE users SET imageLink = ?, isImagePreferred = 1 WHERE id = ?').run(shortId, user.id)
    return Response.json(await changeAccount(call, user.id, change))
  },

  'GET files/:fileAllId': call =>
    sendFile(call.request, { ...findStored(call), isDownload: queryOf(call).get('dl') === 'true' }),
  'GET files/:fileAllId/convert': async call => {
    const file = findStored(call)
    const [width, height] = ['w', 'h'].map(side => findSide(Number(queryOf(call).get(side))))
    // Drawings scale by themselves, and browsers play the recordings that they make: both are sent as they are.
    if (!isScalable(file.mimetype) || !(width || height)) return sendFile(call.request, file)
    return sendScaled(call, file, { width, height, fit: 'cover' })
  },
  'GET files/:fileAllId/thumbnail': async call => {
    const file = findStored(call)
    if (!isScalable(file.mimetype)) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
    return sendScaled(call, file, { width: 400, height: 400, fit: 'inside' })
  },
})
