/** `TavrikOnboardingService`: tells the server how far people come, and celebrates those who have come to the end. */
import type { Needs } from '#client/core'
import type { OnboardingEvent } from '#contract/onboarding'
import { type Confetti, throwConfetti } from './confetti'

export interface TavrikOnboardingService {
  /** Nobody waits for it, and whatever is celebrated or set up does not depend on it. */
  trackEvent(event: OnboardingEvent, options?: { debugMode?: boolean }): Promise<unknown>
  /** Nothing where people want less motion. */
  runConfettiAnimation(): Promise<Confetti> | undefined
}

declare module '#client/core' {
  interface Services {
    TavrikOnboardingService: TavrikOnboardingService
  }
}

export const onboardingNeeds = ['appConfig', 'HttpService', 'TavrikGlobalEventService'] as const

export function makeOnboardingService({
  appConfig,
  HttpService,
  TavrikGlobalEventService,
}: Needs<(typeof onboardingNeeds)[number]>): TavrikOnboardingService {
  return {
    async trackEvent(event, { debugMode = false } = {}) {
      if (debugMode) return console.debug(event)
      if (!appConfig.get('trackEventsAPIUrlPath')) throw new Error('url path for event tacking is not defined')
      return HttpService.ask('POST users/me/onboarding/events', { event })
    },
    runConfettiAnimation: () =>
      TavrikGlobalEventService.userPrefersReducedMotion() ? undefined : Promise.resolve(throwConfetti()),
  }
}
