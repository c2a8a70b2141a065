import { defineStates } from '#client/shell'
import { states } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'

/** Everything else of the console, its addresses too, loads only for those who may see it. */
const staffEntrance = states({ 'admin.**': { url: '/admin' } })

export default defineStates(staffEntrance, {
  'admin.**': {
    async later({ service }) {
      const user = await service('AuthenticationService').requestCurrentUser()
      if (user?.isSuperAdmin !== true) throw new TavrikError('FORBIDDEN')
      return (await import('./console-states')).default
    },
  },
})

declare module '#contract/define' {
  interface States extends StaffEntrance {}
}
type StaffEntrance = typeof staffEntrance
