import type { OnboardingEvent } from '#contract/onboarding'
import { defineRoutes } from '../routes'

export default defineRoutes({
  'POST users/me/onboarding/events': ({ write, database, user, body }) => {
    const { name, viewType = null, count = null } = body.event as OnboardingEvent
    return write(({ now }) => {
      database
        .prepare('INSERT INTO onboardingEvents VALUES (?, ?, ?, ?, ?)')
        .run(user.id, name, Number.isInteger(viewType) ? viewType : null, Number.isInteger(count) ? count : null, now)
      return { result: null }
    })
  },
})
