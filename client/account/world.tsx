import './world.css'
import { mount, type Scope } from '#client/core'
import { Desk } from './account-sheet'

/** In milliseconds. A screen that can't be opened says so by itself. */
const maxWaitMs = 5000

/** Lies behind a dialog that comes before the first screen, and until the first screen is there: else the one before would show for a moment. */
export function showWorld(scope: Scope): void {
  const life = scope.service('PageScope').child('world')
  const world = document.createElement('div')
  world.className = 'tavrik-world'
  document.body.append(world)
  life.own(() => world.remove())
  mount(life, world, <Desk />)

  const router = scope.service('TavrikRouter')
  scope.own(() => {
    if (!router.globals.transition) return life.end()
    const stop = router.transitionService.onSuccess({}, () => void requestAnimationFrame(() => life.end()))
    life.own(() => void stop())
    life.after(maxWaitMs, () => life.end())
  })
}
