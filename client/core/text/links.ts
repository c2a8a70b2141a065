/** Addresses that come from data. The one place that decides what may become a link. */

/** Such an address would run or show, inside this page, what somebody else wrote, or start a program from somewhere. */
const runsHere = /^(?:\w*script|data|blob|file):/i

/** Browsers overlook blanks and characters that nobody sees, so whoever looks for a scheme has to as well. */
const overlooked = /[\s\p{Cc}\p{Cf}]/gu

/** Any other scheme passes: other apps have their own. */
export const isSafeAddress = (address: string): boolean => !runsHere.test(address.replace(overlooked, ''))

/**
 * `<a {...linkTo(website)}>`: a link whose target learns nothing of this page, or no link if the address is not safe.
 */
export function linkTo(address: string): { href?: string; target?: string; rel?: string } {
  if (!isSafeAddress(address)) return {}
  // Only web pages need a tab of their own: for a mail or a call it would stay empty.
  return { href: address, target: /^\s*https?:/i.test(address) ? '_blank' : undefined, rel: 'noopener' }
}
