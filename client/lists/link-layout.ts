/**
 * A published link says which parts of the screen are left out and which panels stand open. From list to list that
 * stays as people have it.
 */
import { peek, type Stop } from '#client/core'
import { type StateContext, tavrikIsInsideAnIframe } from '#client/shell'

const namesIn = (param: unknown): string[] => (typeof param === 'string' ? param.split(',').filter(Boolean) : [])
const hasLayout = ({ hide, dockLeft, dockRight }: StateContext['params']) => Boolean(hide || dockLeft || dockRight)

/** What the address of the next list has to say besides. */
export function carryLinkLayout({ service, params, transition }: StateContext): {
  hide?: string
  dockLeft?: string
  dockRight?: string
} {
  const urls = service('TavrikUrlService')
  const hide = service('UiVisibilityService').getHiddenUiElements().join()
  const isShownByLink = urls.isPublicSubdomain() || tavrikIsInsideAnIframe || hide !== ''
  if (!isShownByLink || !transition.from().name || hasLayout(params)) return {}
  const { dockLeft, dockRight } = urls.reduceToRelevantDockingForPublicListUrl(
    peek(service('TavrikUiDialogService').dockSettings$),
  )
  return { hide, dockLeft: dockLeft.join(), dockRight: dockRight.join() }
}

/**
 * Where people work with their accounts a link does not rearrange their screen, unless there is no other host for it to
 * lead to.
 */
export function applyLinkLayout({ service, params }: StateContext): Stop {
  const urls = service('TavrikUrlService')
  const visibility = service('UiVisibilityService')
  const dialogs = service('TavrikUiDialogService')
  const isPublished = urls.isPublicSubdomain()
  const isGuest = service('AuthenticationService').isGuest()
  if (!isPublished && !isGuest && !(hasLayout(params) && (params.iframesource || !urls.hasPublicHost())))
    return () => {}

  if (params.hide) visibility.setHiddenUiElements(namesIn(params.hide))
  const sides = [['innerLeft', namesIn(params.dockLeft)] as const, ['innerRight', namesIn(params.dockRight)] as const]
  const placeOf = (key: string) => {
    const [dockMode, keys] = sides.find(([, keys]) => keys.includes(key)) ?? (['none', []] as const)
    const sortOrder = Math.max((keys as readonly string[]).indexOf(key), 0)
    return { dockMode, isOpen: dockMode !== 'none', sortOrder, isSetByLink: true }
  }
  const own = peek(dialogs.dockSettings$)
  dialogs.setDockSettings({
    ...own,
    ...Object.fromEntries(urls.getKeysForDockableDialogsInPublicUrl().map(key => [key, placeOf(key)])),
  })
  return () => {
    if (isPublished) return
    visibility.setHiddenUiElements([])
    dialogs.setDockSettings(own)
  }
}
