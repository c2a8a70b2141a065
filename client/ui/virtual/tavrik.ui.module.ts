import { module } from '#client/core'
import { VirtualScrollerLogic } from './virtual-scroller-logic'

export default module('tavrik.ui').factory('VirtualScrollerLogic', [], () => VirtualScrollerLogic)

declare module '#client/core' {
  interface Services {
    /** Makes the model of a virtually scrolled area; whoever asks for one ends it with `destroy`. */
    VirtualScrollerLogic: typeof VirtualScrollerLogic
  }
}
