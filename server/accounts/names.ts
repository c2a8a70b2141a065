/** Names that come from directories and files, made into such as accounts may have. */
import { fullnameMaximumLength } from '#contract/users'
import { validateFullname } from '#shared/text/names'

/** As `validateFullname` has it. */
const maxWords = 5

/** "Weber, Anna" is Anna Weber, as lists of people have it, and "R&D Office" loses its sign. */
function withoutSigns(name: string): string {
  const [last = '', first, ...more] = name.split(',')
  const inOrder = first?.trim() && !more.length ? `${first} ${last}` : name
  const words = inOrder.match(/[\p{L}\p{M}\p{N}'’()-]+/gu) ?? []
  return words.slice(0, maxWords).join(' ')
}

/** A name that can't be one is no reason to turn somebody away. */
export function nameFrom(candidates: readonly (string | undefined)[], email: string): string {
  const isName = (name?: string): name is string =>
    Boolean(name && name.length <= fullnameMaximumLength && !validateFullname(name))
  const known = [...candidates.map(name => name?.trim()), ...candidates.map(name => withoutSigns(name ?? ''))].find(
    isName,
  )
  const fromAddress = (email.split('@')[0] ?? '').replace(/[^\p{L}\p{N}]+/gu, ' ').trim()
  return known ?? (isName(fromAddress) ? fromAddress : 'New member')
}
