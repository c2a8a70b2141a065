import { TavrikError } from '#shared/errors/errors'
import { receiveFile } from '../files/receive'
import { organizationTarget, requireRight } from '../rights/rights'
import { defineHttp, type HttpCall } from '../routes'
import { changeOrganization, readOrganization } from './organizations'

const takePicture =
  (field: 'imageId' | 'coverImageId') => async (call: HttpCall<'POST organizations/:organizationId'>) => {
    if (!call.user) throw new TavrikError('UNAUTHENTICATED')
    const id = Number(call.path.organizationId)
    requireRight(call, organizationTarget(id), 'updateOrganization')
    const file = await receiveFile(call, { mustBePicture: true })
    const onRepeat = () => readOrganization(call, id)
    return Response.json(
      await call.write(({ now }) => changeOrganization({ ...call, now }, id, { [field]: file.id }), { onRepeat }),
    )
  }

export default defineHttp({
  'POST organizations/:organizationId/image': takePicture('imageId'),
  'POST organizations/:organizationId/cover-image': takePicture('coverImageId'),
})
