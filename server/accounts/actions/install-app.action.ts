import { findApp } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { changed } from '../change'
import { keepApps } from '../people'

export default defineAction('INSTALL_APP', ({ database, user, now, payload }) => {
  // Others read the whole record whenever they see this person: it must not grow by any text that somebody sends.
  if (!findApp(payload.appType)) throw new TavrikError('NOT_FOUND', 'There is no such app')
  return changed(database, user.id, now, () =>
    keepApps(database, user.id, [...(user.appInstances ?? []).map(({ appType }) => appType), payload.appType]),
  )
})
