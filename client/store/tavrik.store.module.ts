import { module } from '#client/core'

/** Everybody on the page hears what changes in the store, without knowing the store. */
export default module('tavrik.store', { requires: ['tavgular'] }).run(
  ['TavrikStore', 'ApplicationEventBus'],
  ({ TavrikStore, ApplicationEventBus }) => {
    TavrikStore.onApplicationEvent(([name, ...values]) => ApplicationEventBus.emit(name, ...(values as never)))
  },
)
