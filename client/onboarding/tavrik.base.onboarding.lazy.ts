import { module } from '#client/core'
import { installNeeds, makeInstallBaseApp } from './install-base-app'
import { makePreAppSetupService, preAppSetupNeeds } from './setup/pre-app-setup-service'
import { flowNeeds, makeOnboardingFlow } from './tour/onboarding-flow'
import { makeRestartFlow, restartNeeds } from './tour/restart-flow'

export default module('tavrik.base.onboarding', { requires: ['tavrik.onboarding'] })
  .factory('BasePreAppSetupService', preAppSetupNeeds, makePreAppSetupService)
  .factory('BaseOnboardingFlow', flowNeeds, makeOnboardingFlow)
  .factory('restartBaseOnboardingFlow', restartNeeds, makeRestartFlow)
  .factory('installBaseApp', installNeeds, makeInstallBaseApp)
