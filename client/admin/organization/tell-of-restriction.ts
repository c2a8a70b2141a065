import { type Needs, text } from '#client/core'

/** Whoever misses their folders learns why: nothing else tells them apart from lost ones. */
export function tellOfRestriction({
  TavrikStore,
  ToastService,
  PageScope,
}: Needs<'TavrikStore' | 'ToastService' | 'PageScope'>): void {
  const organizations = TavrikStore.organizations()
  const look = async () => {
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
