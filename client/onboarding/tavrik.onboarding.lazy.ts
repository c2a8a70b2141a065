import { module } from '#client/core'
import type texts from '#localization/en/onboarding.json'
import { makeOnboardingService, onboardingNeeds } from './onboarding-service'
import { makeOpenStep, openStepNeeds } from './tour/open-step'

export default module('tavrik.onboarding')
  .factory('TavrikOnboardingService', onboardingNeeds, makeOnboardingService)
  .factory('openUserInterfaceOnboardingDialog', openStepNeeds, makeOpenStep)

declare module '#client/core' {
  interface Texts extends OnboardingTexts {}
}
type OnboardingTexts = typeof texts
