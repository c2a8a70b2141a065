import { defineAction } from '../../action'
import { changed } from '../change'
import { keepApps } from '../people'

export default defineAction('INSTALL_APP', ({ database, user, now, payload }) =>
  changed(database, user.id, now, () =>
    keepApps(database, user.id, [...(user.appInstances ?? []).map(({ appType }) => appType), payload.appType]),
  ),
)
