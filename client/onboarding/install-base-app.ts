/** `installBaseApp`: runs before the first screen of somebody who has not used this app before. */
import type { Needs } from '#client/core'
import { findLazyService } from '#client/shell'
import type { List } from '#contract/lists'

declare module '#client/core' {
  interface Services {
    installBaseApp: () => Promise<null>
  }
}

export const installNeeds = [
  'BasePreAppSetupService',
  'BaseOnboardingFlow',
  'WorkspacesAndListsLiveCache',
  'TavrikRouter',
  'Injector',
] as const

export function makeInstallBaseApp({
  BasePreAppSetupService,
  BaseOnboardingFlow,
  WorkspacesAndListsLiveCache,
  TavrikRouter,
  Injector,
}: Needs<(typeof installNeeds)[number]>) {
  /** Nobody is led away from what they came for, such as a shared list or a question that waits for them. */
  async function findListToShow(first: List | undefined): Promise<List | undefined> {
    const { transition } = TavrikRouter.globals
    const name = transition?.to().name ?? 'index'
    if (['index', 'start'].includes(name)) return first
    const { listShortId } = transition?.params() ?? {}
    const lists = name === 'list' ? await WorkspacesAndListsLiveCache.getLists() : []
    return lists.find(({ shortId }) => shortId === listShortId)
  }

  return async (): Promise<null> => {
    // A template that was chosen before registering is the first project already.
    const templates = await findLazyService(Injector, 'TemplatesService')?.()
    await templates?.createCachedTemplates()
    const list = await findListToShow(await BasePreAppSetupService.startPreAppSetup())
    // The screen that waits for this opens meanwhile, and gives way to the list.
    if (list) BaseOnboardingFlow({ list }).catch(() => {})
    return null
  }
}
