import { TavrikError } from '#shared/errors/errors'
import { answerGrantWindow } from '../../connections/grant-window'
import { defineHttp } from '../../routes'
import { keepGrant } from './grants'
import { calendarSyncSetup, requireCalendarSync } from './settings'

/** The window in which users let this server reach their calendars. Its page gets a name for the permission. */
export default defineHttp({
  'GET users/me/oauth/calendars/google'(call) {
    const { runtime, database, user } = call
    if (!user) throw new TavrikError('UNAUTHENTICATED')
    const { grant } = requireCalendarSync(calendarSyncSetup(runtime))
    return answerGrantWindow(call, {
      ...grant,
      choose: ({ refresh_token }) => refresh_token && keepGrant(database, user.id, refresh_token),
    })
  },
})
