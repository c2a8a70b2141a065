/** How the screens of a phone move. Only phones load it. */
import './phone-motion.css'
import { type Needs, Scope } from '#client/core'
import { whenFirstScreenIsThere } from '../page/loading-screen'
import { slideBetweenStates } from './slides'
import { swipeBackHome } from './swipe-back'

type Dependencies = Needs<
  'TavrikRouter' | 'MobileStateTransitionService' | 'appConfig' | 'TavrikUiDialogService' | 'TavrikGlobalEventService'
>

const findContainer = () => document.querySelector<HTMLElement>('.tavrik-mobile-transition-container')

export async function movePhoneScreens(needed: Dependencies): Promise<void> {
  // This file may be there before the page stands, which waits for the account.
  if (!findContainer()) await whenFirstScreenIsThere(needed.TavrikRouter)
  const container = findContainer()
  if (!container) {
    console.error('Container for transition could not be not found. There will be no transition between states.')
    return
  }
  const scope = new Scope('phone motion')
  const { isTransitionInProgress, isSwipeGestureInProgress } = needed.MobileStateTransitionService
  scope.createEffect(() =>
    document.body.classList.toggle(
      'tavrik-mobile-transition-in-progress',
      isTransitionInProgress() || isSwipeGestureInProgress(),
    ),
  )
  slideBetweenStates(scope, container, needed)
  swipeBackHome(scope, container, needed)
  // From now on a pull from the edge is ours, not the browser's way back.
  document.documentElement.style.overscrollBehaviorX = 'none'
}
