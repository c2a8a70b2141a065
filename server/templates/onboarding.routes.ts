import type { OnboardingEvent } from '#contract/onboarding'
import { limits } from '../limits/limits'
import { defineRoutes } from '../routes'

const keepWhole = (number: number | null) => (Number.isSafeInteger(number) ? number : null)

export default defineRoutes({
  'POST users/me/onboarding/events': ({ runtime, write, database, user, body }) => {
    limits(runtime).count('onboardingEvent', `#${user.id}`)
    const { name, viewType = null, count = null } = body.event as OnboardingEvent
    return write(({ now }) => {
      database
        .prepare('INSERT INTO onboardingEvents VALUES (?, ?, ?, ?, ?)')
        .run(user.id, name, keepWhole(viewType), keepWhole(count), now)
      return { result: null }
    })
  },
})
