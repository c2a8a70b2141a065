import { afterContent, module } from '#client/core'

export default module('tavrik.typing', { requires: ['mobrin.authentication', 'tavrik.ui'] }).run(
  ['AuthenticationService', 'TavrikGlobalEventService', 'ToastService', 'Areas', 'PageScope'],
  needed =>
    void afterContent(needed.PageScope, () => {
      // A browser that keeps nothing has no copies either.
      import('./typed-copies').then(({ keepTypedCopies }) => keepTypedCopies(needed)).catch(console.warn)
    }),
)
