import { defineStates } from '#client/shell'
import { states } from '#contract/define'

const debugStates = states({ debug: { url: '/debug' } })

export default defineStates(debugStates, {
  debug: { module: 'tavrik.debug', view: () => import('./catalogue-page').then(page => page.CataloguePage) },
})

declare module '#contract/define' {
  interface States extends DebugStates {}
}
type DebugStates = typeof debugStates
