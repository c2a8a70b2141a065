import { missingFileEvent, module, type Needs, text } from '#client/core'
import type texts from '#localization/en/shell.updates.json'
import { apps } from '#shared/apps/apps'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import { noSpaceLeft } from '../errors/error-words'
import { whenFirstScreenIsThere } from '../page/loading-screen'
import { readToken } from '../sign-in'
import { followBuilds, isBuildReplaced } from './follow-builds'
import { watchForReload } from './reload-watch'
import { canReload, noteTyping } from './unsaved-text'

const greetingKey = 'tavrik-show-new-version-toast'
const longRest = 6 * 3_600_000

const needs = [
  'globals',
  'TavrikRouter',
  'TavrikStore',
  'TavrikGlobalEventService',
  'LocalStorageService',
  'TavrikLanguageService',
  'Injector',
  'PageScope',
] as const
type Dependencies = Needs<(typeof needs)[number]>

async function greetNewVersion({
  globals,
  LocalStorageService,
  TavrikLanguageService,
  Injector,
}: Dependencies): Promise<void> {
  if (LocalStorageService.getItem(greetingKey) !== 'yes') return
  // A page that was loaded anew too soon is still of the old build. The next one greets.
  if (await isBuildReplaced().catch(() => true)) return
  LocalStorageService.removeItem(greetingKey)
  await TavrikLanguageService.isReady()
  Injector.get('ToastService').create({
    type: 'success',
    title: text('TAVRIK_VERSION.UPDATE_COMPLETE'),
    message: text('TAVRIK_VERSION.RUNNING_LATEST_VERSION', { app: apps[globals.appType].name }),
    timeout: 10_000,
    uniqueKey: 'tavrik-new-version-toast',
    showCustomButton: Boolean(globals.changelogUrl),
    customButtonText: globals.version,
    customButtonIcon: 'ti ti-git-branch',
    onCustomButtonClicked: () => Injector.get('TavrikUrlService').openInNewTab(globals.changelogUrl),
  })
}

function keepPageFresh({
  TavrikRouter,
  TavrikStore,
  TavrikGlobalEventService,
  LocalStorageService,
  TavrikLanguageService,
  Injector,
  PageScope,
}: Dependencies): void {
  // The queue outlives the page; a form that waits for its answer, and a transaction that is still open, do not.
  const isWaitedFor = () =>
    TavrikStore.getQueue().some(action => action.waitForServerResponse || (action.transactionId && !action.committed))
  const reloadOnNextStep = watchForReload(TavrikRouter, () => !isWaitedFor() && TavrikStore.isOnline() && canReload())

  let hiddenAt: number | undefined
  TavrikGlobalEventService.documentIsVisible$.onChange(isVisible => {
    if (isVisible && hiddenAt !== undefined && Date.now() - hiddenAt >= longRest) reloadOnNextStep('long rest')
    hiddenAt = isVisible ? undefined : Date.now()
  })

  const onNewerBuild = () => {
    // Whoever only fills in a form doesn't know the product.
    if (readToken()) LocalStorageService.setItem(greetingKey, 'yes')
    // In a page that nobody has touched yet there is nothing to lose, and it shows the new build at once. Not every way to
    // type counts as a touch.
    if (navigator.userActivation?.hasBeenActive === false && canReload()) location.reload()
    else reloadOnNextStep('new version')
  }
  if (!import.meta.env.PROD) return
  // Where no service worker keeps them, as in private windows, an update of the server takes the files of this page away.
  const lookForBuild = async () => void ((await isBuildReplaced()) && onNewerBuild())
  PageScope.listen(window, missingFileEvent as keyof WindowEventMap, () => void lookForBuild().catch(() => {}))
  const onRefused = (error: unknown) => {
    if (isQuotaExceededError(error)) Injector.get('ToastService').create(noSpaceLeft())
    console.error('Could not install the newest version of Tavrik.', error)
  }
  void whenFirstScreenIsThere(TavrikRouter).then(() =>
    followBuilds(PageScope, TavrikStore, TavrikLanguageService, onNewerBuild, onRefused),
  )
}

/** The phone app gets its new versions from its store. */
export default module('tavrik.updates', { requires: ['tavrik.localization', 'tavrik.ui'] }).run(needs, needed => {
  // Editors make their changes themselves, before there is any input.
  for (const type of ['beforeinput', 'input']) addEventListener(type, noteTyping, { capture: true })
  if (needed.globals.isMobileApp) return
  void greetNewVersion(needed)
  keepPageFresh(needed)
})

declare module '#client/core' {
  interface Texts extends UpdateTexts {}
}
type UpdateTexts = typeof texts
