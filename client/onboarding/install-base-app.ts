/** `installBaseApp`: runs before the first screen of somebody who has not used this app before. */
import type { Needs } from '#client/core'
import { findLazyService } from '#client/shell'

declare module '#client/core' {
  interface Services {
    installBaseApp: () => Promise<null>
  }
}

export const installNeeds = ['BasePreAppSetupService', 'BaseOnboardingFlow', 'Injector'] as const

export const makeInstallBaseApp =
  ({ BasePreAppSetupService, BaseOnboardingFlow, Injector }: Needs<(typeof installNeeds)[number]>) =>
  async (): Promise<null> => {
    // A template that was chosen before registering is the first project already.
    const templates = await findLazyService(Injector, 'TemplatesService')?.()
    await templates?.createCachedTemplates()
    const list = await BasePreAppSetupService.startPreAppSetup()
    // The screen that waits for this opens meanwhile, and gives way to the list.
    if (list) BaseOnboardingFlow({ list }).catch(() => {})
    return null
  }
