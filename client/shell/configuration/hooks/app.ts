/** What every product answers about itself, unless it says otherwise. */
import type { Transition } from '@uirouter/core'
import { device, tavrikIsOnMobile } from '#client/core'
import { viewTypes } from '#shared/views/view-types'
import type { AppConfig, AppConfigProvider } from '../app-config'
import type { Flags } from '../flags'

declare module '#client/shell' {
  interface Hooks {
    supportedWorkspaceTypes: () => string[]
    supportedListTypes: () => string[]
    'ListSettingsDialog.showFormViewSelection': () => boolean
    getAnimationParamsForStateTransitionOnMobilePhone: () => (
      transition: Pick<Transition, 'from' | 'to'>,
    ) => { slide: 'in' | 'out' } | null
    'BackgroundsService.transparentByDefault': () => boolean
    /** For whoever is signed in and has not used this app before. No screen opens until it has settled. */
    installApp: () => () => Promise<unknown>

    // These have no answer until an area gives one.
    canChatsBeDocked: () => boolean
    goToResourceStateForNotification: () => (notification: object) => Promise<unknown>
    restartOnboardingFlow: () => (() => Promise<unknown>) | null
    debugPreAppSetup: () => () => Promise<unknown>
  }
}

type Kinds = Readonly<Record<string, keyof Flags>>
const workspaceTypes: Kinds = {
  folder: 'supportsFolders',
  viewContainer: 'supportsViewContainers',
  document: 'supportsDocuments',
  chat: 'supportsChats',
  notebook: 'supportsNotebooks',
}
const listTypes: Kinds = {
  project: 'supportsProjects',
  taskList: 'supportsTaskLists',
  database: 'supportsDatabases',
  notesList: 'supportsNotebooks',
}
const switchedOn = (kinds: Kinds, appConfig: AppConfig) =>
  Object.entries(kinds).flatMap(([type, flag]) => (appConfig.get(flag) ? type : []))

const isOpenedFromHome = (name = '') => /^(list|workspace|userView|inbox|userDashboard)(\.|$)/.test(name)

export function answerForApp({ setInContext }: AppConfigProvider): void {
  setInContext('supportedWorkspaceTypes', ['appConfig'], ({ appConfig }) => switchedOn(workspaceTypes, appConfig))
  setInContext('supportedListTypes', ['appConfig'], ({ appConfig }) => switchedOn(listTypes, appConfig))
  setInContext('ListSettingsDialog.showFormViewSelection', ['appConfig'], ({ appConfig }) =>
    appConfig.get('isListViewTypeSupported')(viewTypes.FORM),
  )
  setInContext('BackgroundsService.transparentByDefault', [], () => tavrikIsOnMobile && device.isIOS)

  setInContext('getAnimationParamsForStateTransitionOnMobilePhone', [], () => transition => {
    const from = transition.from().name
    const to = transition.to().name
    if (from === 'index' && isOpenedFromHome(to)) return { slide: 'in' }
    return to === 'index' && isOpenedFromHome(from) ? { slide: 'out' } : null
  })

  setInContext('installApp', ['TavrikStore', 'tavrikLazyLoad'], ({ TavrikStore, tavrikLazyLoad }) => async () => {
    // What lies on the device opens all the same; the next screen with a connection asks again.
    if (!TavrikStore.isOnline()) return null
    return (await tavrikLazyLoad.load('tavrik.base.onboarding', ['installBaseApp'])).installBaseApp()
  })
}
