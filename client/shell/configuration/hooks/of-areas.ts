/** The usual answers about lists and dashboards. They come with the areas: signing in asks for none of them. */
import { tavrikIsOnMobile } from '#client/core'
import { type Configuration, configure } from '../app-config'
import { answerForLists } from './lists'
import { answerWithWidgets, firstDashboardWidgets } from './widgets'

export const answersOfAreas: readonly Configuration[] = [
  configure(answerForLists),
  configure(answerWithWidgets),
  configure('base', config => {
    config.setInContext('defaultUserDashboardWidgets', [], (_, { view }) =>
      firstDashboardWidgets(typeof view.workspaceId === 'number'),
    )
    const module = 'tavrik.base.onboarding'
    config.setInContext('restartOnboardingFlow', ['tavrikLazyLoad'], ({ tavrikLazyLoad: { load } }) =>
      tavrikIsOnMobile
        ? null
        : async () => (await load(module, ['restartBaseOnboardingFlow'])).restartBaseOnboardingFlow(),
    )
    config.setInContext('debugPreAppSetup', ['tavrikLazyLoad'], ({ tavrikLazyLoad: { load } }) => async () => {
      const inputs = await (await load(module, ['BasePreAppSetupService'])).BasePreAppSetupService.debugPreAppSetup()
      alert(`Success! Would have created a list with the following inputs:\n${JSON.stringify(inputs, null, 2)}`)
    })
  }),
]
