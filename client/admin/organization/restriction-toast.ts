import { keepTrying, type Needs, text } from '#client/core'

/** Whoever misses their folders learns why: nothing else tells them apart from lost ones. */
export function showRestrictionToast({
  TavrikStore,
  AuthenticationService,
  ToastService,
  PageScope,
}: Needs<'TavrikStore' | 'AuthenticationService' | 'ToastService' | 'PageScope'>): void {
  const organizations = TavrikStore.organizations()
  const look = keepTrying(TavrikStore, async () => {
    await AuthenticationService.checkAuthenticated()
    // Guests are in no organization.
    if (AuthenticationService.getCurrentUserId() === undefined) return
    const { isRestrictedHere } = await organizations.load()
    if (isRestrictedHere)
      ToastService.create({
        type: ToastService.WARNING,
        uniqueKey: 'restricted-addresses',
        title: text('RESTRICTED_HERE.TITLE'),
        message: text('RESTRICTED_HERE.TEXT'),
      })
  })
  PageScope.own(organizations.subscribe(look))
  look()
}
