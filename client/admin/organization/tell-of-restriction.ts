import { type Needs, text } from '#client/core'

/** Whoever misses their folders learns why: nothing else tells them apart from lost ones. */
export function tellOfRestriction({
  TavrikStore,
  AuthenticationService,
  ToastService,
  PageScope,
}: Needs<'TavrikStore' | 'AuthenticationService' | 'ToastService' | 'PageScope'>): void {
  const organizations = TavrikStore.organizations()
  const look = async () => {
    await AuthenticationService.checkAuthenticated().catch(() => false)
    // Guests are in no organization.
    if (AuthenticationService.getCurrentUserId() === undefined) return
    // Without an answer there is nothing to tell.
    const { isRestrictedHere } = await organizations.load().catch(() => ({ isRestrictedHere: false }))
    if (isRestrictedHere)
      ToastService.create({
        type: ToastService.WARNING,
        uniqueKey: 'restricted-addresses',
        title: text('RESTRICTED_HERE.TITLE'),
        message: text('RESTRICTED_HERE.TEXT'),
      })
  }
  PageScope.own(organizations.subscribe(() => void look()))
  void look()
}
