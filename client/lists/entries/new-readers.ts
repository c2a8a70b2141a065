import { joinNames, type Scope, text } from '#client/core'
import { faceOf } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { textEllipsis } from '#shared/formats/entries'

const maxNames = 4

/** Names those who will read the entries only there, with all that colleagues have said about them. Empty: nobody new. */
export async function explainNewReaders(
  scope: Scope,
  entries: readonly ListEntry[],
  source: List,
  target: List,
): Promise<string> {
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
  const hasComments = entries.some(entry => entry.comment_count)
  return text(`MOVE_ENTRIES.${hasComments ? 'COMMENTS_GO_ALONG' : 'NEW_READERS'}`, { names: joinNames(shown) })
}
