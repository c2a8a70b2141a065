/**
 * `tavrikApi`: the page as scripts see it that are none of its own, such as those typed into the browser's console.
 * Nothing of ours reads it. It speaks to services of all areas, which it looks up by name when they are asked for.
 */
import type { UIRouter } from '@uirouter/core'
import { subentryPathToDepth } from '#shared/entries/subentry-paths'
import { validateParameters } from '#shared/utils/validate'
import type { Injector } from './reactive/scope'

type Operation = (...given: unknown[]) => unknown
type Service = Readonly<Record<string, unknown>>

/** What a pure function of ours does, scripts can have done too. Files with a second ending are tests. */
const shared = import.meta.glob<Service>(['/SharedUtils/**/*.ts', '!/SharedUtils/contract/**', '!**/*.*.ts'], {
  eager: true,
})
const ofPages = import.meta.glob<Service>(['./utils/*.ts', '!**/*.*.ts'], { eager: true })
const joined: Service = Object.assign(
  {},
  ...Object.values(shared),
  { getSubentriesPathDepth: subentryPathToDepth },
  ...Object.values(ofPages),
)

const stateChangeStart = {
  callback: { type: 'function' },
  preventStateChange: { type: 'boolean', default: false },
} as const

export function makeScriptInterface(injector: Injector) {
  const service = (name: string) => injector.get(name as never) as Service
  const router = (): UIRouter => injector.get('TavrikRouter')
  const operationOf =
    (name: string, operation: string): Operation =>
    (...given) =>
      (service(name)[operation] as Operation)(...given)

  return {
    ui: {
      openProfileDialog: operationOf('AuthenticationService', 'openProfileDialog'),
      openGlobalAddEntryDialog: operationOf('GlobalAddEntryService', 'openDialog'),
      horizontalLine: (offset = 0) => drawLine({ top: `${offset}px`, left: '0', width: '100%', height: '1px' }),
      verticalLine: (offset = 0) => drawLine({ top: '0', left: `${offset}px`, width: '1px', height: '100%' }),
      clearLines: () => {
        for (const line of document.querySelectorAll(`.${lineClass}`)) line.remove()
      },
    },
    store: { getSharedLists: async () => [], ...service('TavrikStore') },
    /**
     * Where a page knows more than the shared function of the same name, such as the language or its own app, the page
     * answers.
     */
    utils: { ...joined, ...service('AppRules') },
    auth: {
      getCurrentUser: () => service('AuthenticationService').currentUser,
      requestCurrentUser: operationOf('AuthenticationService', 'requestCurrentUser'),
      onCurrentUserChanged: operationOf('AuthenticationService', 'onChange'),
      logout: () => void router().stateService.go('logout'),
    },
    router: {
      openHomescreen: () => void router().stateService.go('index'),
      openList: ({ shortId }: { shortId: string }) =>
        operationOf('TavrikUrlService', 'goToListState')({ listShortId: shortId }),
      /** Whatever host it names, only the path counts, and leads to a place in this page. */
      openUrl: (url: string) => void router().urlService.url(new URL(url, location.href).pathname),
      goToState: (stateName: string, params?: object) => void router().stateService.go(stateName, params),
      onStateChangeStart(params: unknown) {
        const { callback, preventStateChange } = validateParameters(params, stateChangeStart)
        return router().transitionService.onStart({}, transition => {
          const event = new Event('stateChangeStart', { cancelable: true })
          if (preventStateChange) event.preventDefault()
          callback(
            event,
            transition.to(),
            transition.params('to'),
            transition.from(),
            transition.params('from'),
            transition.options(),
          )
          return !event.defaultPrevented
        })
      },
    },
    get notifications() {
      return service('NotificationService')
    },
  }
}

const lineClass = 'tavrik-debug-ui-line'

function drawLine(place: Partial<CSSStyleDeclaration>): HTMLElement {
  const line = document.createElement('div')
  line.className = lineClass
  Object.assign(line.style, { position: 'fixed', background: 'blue', zIndex: '99999999' }, place)
  document.body.append(line)
  return line
}
