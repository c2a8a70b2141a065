import { staffRequests } from '#contract/staff'
import { TavrikError } from '#shared/errors/errors'
import { makeRefusal } from '../connections/delegates'
import { defineGuard } from '../routes'

/** Before anything of such a request is read. No key and no outside application does this in somebody's place. */
export default defineGuard(({ name, caller: { user, delegate } }) => {
  if (!Object.hasOwn(staffRequests, name)) return
  if (!user) throw new TavrikError('UNAUTHENTICATED')
  if (!user.isSuperAdmin) throw new TavrikError('FORBIDDEN')
  if (delegate) throw makeRefusal()
})
