/**
 * The page for tests of screens: every service that it has for its users, over a store in memory. Only what works in the
 * background of a real page is missing, such as looking for new versions.
 */
import { memoryLocationPlugin } from '@uirouter/core'
import type { ComponentChildren } from 'preact'
import { onTestFinished } from 'vitest'
import { Application, applicationScope, createRouter, ObservableValue, RouterContext, setTexts } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { show } from '../core/testing'
import { makeAppConfig } from '../shell/configuration/app-config'
import { answersOfAreas } from '../shell/configuration/hooks/of-areas'
import { makeErrorDialogService } from '../shell/errors/error-dialog-service'
import { lazyModules } from '../shell/loading/lazy-files'
import { makeLazyLoad } from '../shell/loading/lazy-load'
import { found } from '../shell/modules'
import { readGlobals } from '../shell/platform/globals'
import { openTestStore, type StoreContents } from '../store/testing'
import '../ui/styles/layers.css'
import { englishTexts, modules } from './found'

const inBackground = ['tavrik.updates', 'tavrik.api', 'tavrik.synchronization', 'tavrik.typing']

export async function openTestPage(contents: StoreContents = {}) {
  setTexts(englishTexts)
  const opened = await openTestStore(contents)
  const application = new Application()
  const router = createRouter(memoryLocationPlugin)
  const appConfig = makeAppConfig('base', found.configurations, application)
  appConfig.addUsualAnswers(answersOfAreas)
  application
    .provide('globals', readGlobals())
    .provide('DesktopShell', {})
    .provide('TavrikRouter', router)
    .provide('TavrikStore', opened.store)
    .provide('Elements', found.elements)
    .provide('Areas', {
      isHomeThere$: ObservableValue(true),
      isBeyondEntrance$: ObservableValue(true),
      isAllThere$: ObservableValue(true),
      addForm: () => undefined,
      addHome: () => undefined,
      add: () => undefined,
      addAfterHome: () => undefined,
    })
    .provide('appConfig', appConfig)
    .provide('tavrikLazyLoad', makeLazyLoad(application, lazyModules))
    .provide('ErrorDialogService', makeErrorDialogService(application))
    .provide('HttpService', {
      ask: opened.server.ask,
      fetch: () => Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE')),
    })
  const scope = applicationScope(application)
  scope.offer(RouterContext, router)
  application.provide('PageScope', scope).add(modules.filter(({ name }) => !inBackground.includes(name)))
  await application.get('AuthenticationService').requestCurrentUser()
  await application.get('WorkspacesAndListsLiveCache').whenLoaded()
  onTestFinished(() => {
    for (const { controller } of application.get('TavrikUiDialogService').openDialogContainers$.getValue())
      controller.scope.end()
  })
  /** The details of an entry of the first list. They are closed at the end of the test. */
  function openEntry(listEntry: ListEntry): void {
    const [list] = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())
    void application
      .get('EntryService')
      .openEntryModal({ list: list as List, listEntry })
      .catch(() => {})
  }
  return { ...opened, application, scope, show: (tsx: ComponentChildren) => show(tsx, scope), openEntry }
}
