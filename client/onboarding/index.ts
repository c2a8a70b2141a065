/** The first minutes of a newcomer: a project of their own, and a tour of the controls around it. */
export type { BasePreAppSetupService } from './setup/pre-app-setup-service'
export type { BaseOnboardingFlow } from './tour/onboarding-flow'
