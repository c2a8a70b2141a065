import { joinNames, type Scope, text } from '#client/core'
import { faceOf } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { textEllipsis } from '#shared/formats/entries'

const maxNames = 4

/** What colleagues have said among themselves goes along to the other list. Empty: nobody reads it who couldn't before. */
export async function explainNewReaders(
  scope: Scope,
  entries: readonly ListEntry[],
  source: List,
  target: List,
): Promise<string> {
  if (!entries.some(entry => entry.comment_count)) return ''
  const { listUsers } = scope.service('TavrikStore')
  // Not everybody may read who is in a list.
  const load = ({ id }: List) =>
    listUsers({ listId: id })
      .load({ includeParentAccesses: true })
      .catch(() => [])
  const [present, coming] = await Promise.all([load(source), load(target)])
  const known = new Set(present.map(({ id }) => id))
  const names = coming.filter(({ id }) => !known.has(id)).map(user => faceOf(user).name)
  if (!known.size || !names.length) return ''
  const shown = names.length > maxNames ? [...names.slice(0, maxNames - 1), textEllipsis] : names
  return text('MOVE_ENTRIES.COMMENTS_GO_ALONG', { names: joinNames(shown) })
}
