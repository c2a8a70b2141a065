import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { heldLists } from '../entries/held-lists'
import type { Colleague } from '../sample/content'
import { defineSample } from '../sample/define-sample'
import type { TextKey } from '../texts'
import { createComment } from './comments'

// biome-ignore format: a record a row
const comments: { task: TextKey; by: Colleague; hoursAgo: number; message: TextKey }[] = [
  { task: 'SAMPLES.LABEL_SYSTEM_FOR_250_G_BAGS', by: 'tomasz', hoursAgo: 26, message: 'SAMPLES.THE_HAND_STAMP_NEEDS_18_MM' },
  { task: 'SAMPLES.WORDMARK_ROUND_THREE', by: 'jonas', hoursAgo: 22, message: 'SAMPLES.THEY_CHOSE_THE_SECOND_ONE' },
  { task: 'SAMPLES.LABEL_SYSTEM_FOR_250_G_BAGS', by: 'amira', hoursAgo: 3, message: 'SAMPLES.THE_NEW_PROOF_IS_ABOVE' },
]

/** What the colleagues say about the client's tasks. One of them asks the user something. */
export default defineSample(({ call, database, now, user, people, translate, lists }) => {
  const { listId } = lists.rebrand
  const entries = [...heldLists(database).open(listId).values()]
  return comments.flatMap(({ task, by, hoursAgo, message }) => {
    const entry = entries.find(({ displayString }) => displayString === translate(task))
    if (!entry) return []
    const created_at = new Date(Date.parse(now) - hoursAgo * 3_600_000).toISOString()
    return createComment({
      ...call,
      now,
      caller: { user: readAccount(database, people[by]) },
      identifiers: { listId, listEntryUuid: entry.uuid, uuid: createUUID() },
      payload: { message: translate(message, { me: user.username ?? '' }), created_at },
    }).changes
  })
})
