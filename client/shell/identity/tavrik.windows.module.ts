import { module } from '#client/core'
import { makeOtherWindows } from './other-windows'

export default module('tavrik.windows', { requires: ['mobrin.authentication'] })
  .factory('OtherWindowsService', ['TavrikStore'], makeOtherWindows)
  // Each has to hear of a sign-out in another one.
  .run(['OtherWindowsService'], () => {})
