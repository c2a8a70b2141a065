import { module } from '#client/core'
import { isGuestFrame } from '#shared/people/guest-frame'

export default module('tavrik.frame', { requires: ['mobrin.list'] }).run(['Injector'], ({ Injector }) => {
  if (isGuestFrame()) void import('./frame-bridge').then(({ openFrameBridge }) => openFrameBridge(Injector))
})
