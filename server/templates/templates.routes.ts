import { defineRoutes } from '../routes'
import { templates } from './templates'

export default defineRoutes({
  async 'GET templates'({ runtime, query, user, request }) {
    const { templateErrors, ...shown } = await templates(runtime).read(
      query.language ?? request.headers.get('accept-language'),
    )
    return user?.isSuperAdmin ? { ...shown, templateErrors } : shown
  },
})
