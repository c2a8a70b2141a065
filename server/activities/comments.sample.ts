import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { heldLists } from '../entries/held-lists'
import type { Colleague } from '../sample/content'
import { rebrand } from '../sample/content'
import { defineSample } from '../sample/define-sample'
import type { Text } from '../sample/texts'
import { createComment } from './comments'

// biome-ignore format: a record a row
const comments: { task: string; by: Colleague; hoursAgo: number; message: (me: string) => Text }[] = [
  { task: 'Label system for 250 g bags', by: 'tomasz', hoursAgo: 26, message: () => ['The hand stamp needs 18 mm, the field has 15.', 'Der Handstempel braucht 18 mm, das Feld hat 15.'] },
  { task: 'Wordmark, round three', by: 'jonas', hoursAgo: 22, message: () => ['They chose the second one. The K keeps its beak, everything else gets calmer.', 'Es wird die zweite. Das K behält seinen Schnabel, alles andere wird ruhiger.'] },
  { task: 'Label system for 250 g bags', by: 'amira', hoursAgo: 3, message: me => [`@${me} I widened it, the new proof is above. Can you get it signed today?`, `@${me} Ich habe es verbreitert, der neue Abzug steht oben. Lässt du ihn heute unterschreiben?`] },
]

/** What the colleagues say about the client's tasks. One of them asks the user something. */
export default defineSample(({ call, database, now, user, people, words, lists }) => {
  const { listId } = lists.rebrand
  const entries = [...heldLists(database).open(listId).values()]
  return comments.flatMap(({ task, by, hoursAgo, message }) => {
    const title = rebrand.tasks.find(({ title: [name] }) => name === task)?.title
    const entry = entries.find(({ displayString }) => title && displayString === words(title))
    if (!entry) return []
    const created_at = new Date(Date.parse(now) - hoursAgo * 3_600_000).toISOString()
    return createComment({
      ...call,
      now,
      caller: { user: readAccount(database, people[by]) },
      identifiers: { listId, listEntryUuid: entry.uuid, uuid: createUUID() },
      payload: { message: words(message(user.username ?? '')), created_at },
    }).changes
  })
})
