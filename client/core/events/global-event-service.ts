/**
 * `TavrikGlobalEventService`: what the whole page knows of pointer, keys, focus and visibility, held once for all.
 * Made at its first use, and there until the page goes.
 */
import type { UIRouter } from '@uirouter/core'
import type { Needs } from '../module'
import { Scope } from '../reactive/scope'
import { makeBackButton } from './back-button'
import { didUserIntentToOpenContentInANewTab, isEnterKey, isEscapeKey, isRightClick } from './input-events'
import { makeKeyAccess } from './key-access'
import { makeLeaving } from './leaving'
import { awaitTransitionEnd, onAnimationEnd, onTransitionEnd, userPrefersReducedMotion } from './motion'
import { makePageFocus } from './page-focus'
import { makePointer } from './pointer'

export type TavrikGlobalEventService = ReturnType<typeof makeGlobalEventService>

type Dependencies = Needs<'ApplicationEventBus' | 'DeviceShell' | 'mobileAppIsPaused$' | 'Injector'>

export function makeGlobalEventService({
  ApplicationEventBus,
  DeviceShell,
  mobileAppIsPaused$,
  Injector,
}: Dependencies) {
  const scope = new Scope('TavrikGlobalEventService')
  const router = (): UIRouter => Injector.get('TavrikRouter')
  const triggerResize = (event: Event | null = null) => ApplicationEventBus.emit('tavrik-resize', event)
  const isOwnDrag = followNativeDrags(scope)
  followResizes(scope, triggerResize)
  if (DeviceShell) preventZoom(scope)
  const { settle, ...keyAccess } = makeKeyAccess()
  scope.listen(window, 'keydown', settle, { capture: true })

  return {
    ...keyAccess,
    ...makeKeyState(scope),
    ...makePointer(scope),
    ...makePageFocus(scope, DeviceShell && mobileAppIsPaused$),
    ...makeBackButton(scope, DeviceShell, router),
    ...makeLeaving(scope),

    currentTabIsADuplicate: isDuplicatedTab(scope),
    get theUserIsDraggingAnElementFromOurOwnSite(): boolean {
      return isOwnDrag()
    },
    /** How long a turned phone takes to settle into its new size, in milliseconds. */
    debounceOrientationChange: 400,
    /** Call it after changing the layout: whoever depends on its size then measures anew. */
    triggerResize,
    destroy: () => scope.end(),

    isEnterKey,
    isEscapeKey,
    isRightClick,
    didUserIntentToOpenContentInANewTab,
    userPrefersReducedMotion,
    onTransitionEnd,
    onAnimationEnd,
    awaitTransitionEnd,
  }
}

function makeKeyState(scope: Scope) {
  let [isAltPressed, isShiftPressed] = [false, false]
  let currentKeyCode: number | null = null
  const note = (event: KeyboardEvent, keyCode: number | null) => {
    currentKeyCode = keyCode
    isAltPressed = event.altKey
    isShiftPressed = event.shiftKey
  }
  scope.listen<KeyboardEvent>(window, 'keydown', event => note(event, event.keyCode), { capture: true })
  scope.listen<KeyboardEvent>(window, 'keyup', event => note(event, null), { capture: true })
  // Whoever changes the window with Alt and Tab lets the keys go over there.
  scope.listen(window, 'blur', () => {
    isAltPressed = isShiftPressed = false
    currentKeyCode = null
  })
  return {
    isAltKeyPressed: () => isAltPressed,
    isShiftKeyPressed: () => isShiftPressed,
    getCurrentKeyCode: () => currentKeyCode,
  }
}

/** Told in the frame that shows the new size, once however many events there were. */
function followResizes(scope: Scope, triggerResize: (event: Event) => void): void {
  let frame = 0
  for (const type of ['resize', 'orientationchange']) {
    scope.listen(window, type, event => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => triggerResize(event))
    })
  }
  scope.own(() => cancelAnimationFrame(frame))
}

/** Says whether what is being dragged began on this page. A file that misses its target must not replace the page. */
function followNativeDrags(scope: Scope): () => boolean {
  let isOwn = false
  scope.listen(window, 'dragstart', () => (isOwn = true))
  scope.listen(window, 'dragend', () => (isOwn = false))
  for (const type of ['dragover', 'drop']) scope.listen(window, type, event => event.preventDefault())
  return () => isOwn
}

/** The phone app keeps its size: neither two fingers nor a double tap enlarge it. Each of two quick taps counts. */
function preventZoom(scope: Scope): void {
  const { style } = document.documentElement
  style.touchAction = 'manipulation'
  scope.own(() => (style.touchAction = ''))
  const options = { passive: false }
  scope.listen<TouchEvent>(document, 'touchstart', event => event.touches.length > 1 && event.preventDefault(), options)
}

/**
 * A browser gives a duplicated tab what stood in the fields of the first one, this hidden field of the start page
 * included.
 */
function isDuplicatedTab(scope: Scope): boolean {
  const field = document.querySelector<HTMLInputElement>('#tavrik-duplicate-tab-checker')
  if (!field) return false
  const isDuplicate = field.value !== ''
  field.value = 'loaded'
  scope.listen(window, 'beforeunload', () => (field.value = ''))
  return isDuplicate
}
