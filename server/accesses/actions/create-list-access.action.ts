/*
 * Creates an access to a list through the shared createAccess. If the payload has providerData,
 * prepare first counts the attempt for the caller, then awaits hashAhead.
 */
import type { PasswordData } from '#contract/accesses'
import { hashAhead } from '../../accounts/password-accesses'
import { limits } from '../../limits/limits'
import { createAccess, defineAccessAction } from '../sharing'

export default defineAccessAction('CREATE_LIST_ACCESS', createAccess, {
  async prepare({ runtime, caller, payload: { providerData } }) {
    if (!providerData) return
    limits(runtime).count('protectList', `#${caller.user?.id}`)
    await hashAhead(providerData as PasswordData)
  },
})
