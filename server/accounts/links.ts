/** Addresses of the screens that people reach from a mail or from the console. */
import { accountStates } from '#contract/states'
import { installation } from '../mail/installation'
import type { AnyCall } from '../routes'

export function pathTo(state: keyof typeof accountStates, values: Record<string, string | number>): string {
  const [path = ''] = accountStates[state].url.split('?')
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(values)) if (!path.includes(`:${name}`)) query.set(name, String(value))
  const written = path.replace(/:(\w+)/g, (_, name) => encodeURIComponent(String(values[name])))
  // The page's router reads a plus as a plus, and nobody is called “Lea+Fournier”.
  return query.size ? `${written}?${String(query).replaceAll('+', '%20')}` : written
}

/** The address of the request comes last: whoever asks can make it up. */
export const originOf = ({ runtime, request }: AnyCall): string =>
  installation(runtime).address ?? runtime.settings.origin ?? new URL(request.url).origin

export const linkTo = (call: AnyCall, ...screen: Parameters<typeof pathTo>): string =>
  originOf(call) + pathTo(...screen)

/** Where a request wants to go on to within this site. Anything else leads to the start. */
export function readNextPath({ request }: AnyCall): string {
  const next = new URL(request.url).searchParams.get('next') ?? ''
  // Browsers take two slashes for another site, and overlook blanks between them.
  return /^\/(?![/\\])[\x21-\x7e]*$/.test(next) ? next : '/'
}
