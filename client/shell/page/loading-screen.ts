/** The loading screen stands in the page itself. It goes when the first screen is there, or has failed to come. */
import type { UIRouter } from '@uirouter/core'

export async function endLoadingScreen({ transitionService }: UIRouter): Promise<void> {
  await new Promise<void>(resolve => {
    const stops = [transitionService.onSuccess({}, end), transitionService.onError({}, end)]
    function end() {
      for (const stop of stops) stop()
      resolve()
    }
  })
  requestAnimationFrame(() => document.getElementById('tavrik-loading-screen')?.remove())
}
