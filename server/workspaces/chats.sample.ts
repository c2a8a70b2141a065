import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { createComment } from '../activities/comments'
import type { Colleague } from '../sample/content'
import { defineSample } from '../sample/define-sample'
import type { Text } from '../sample/texts'
import { openPrivateChat } from './private-chats'

interface Said {
  by: Colleague
  message: Text
}

// biome-ignore format: a message a row
const inRebrand: Said[] = [
  { by: 'tomasz', message: ['The printer has the paper: 300 g, uncoated.', 'Die Druckerei hat das Papier: 300 g, ungestrichen.'] },
  { by: 'me', message: ['Good. Then we can print the test this week.', 'Gut. Dann können wir diese Woche den Test drucken.'] },
  { by: 'amira', message: ['The new proof of the label is in its task.', 'Der neue Abzug des Etiketts steht in seiner Aufgabe.'] },
]
// biome-ignore format: a message a row
const withJonas: Said[] = [
  { by: 'jonas', message: ['Do you have ten minutes for the wordmark today?', 'Hast du heute zehn Minuten für die Wortmarke?'] },
  { by: 'me', message: ['After lunch, at two.', 'Nach dem Mittag, um zwei.'] },
  { by: 'jonas', message: ['Perfect, I’ll bring the drafts.', 'Perfekt, ich bringe die Entwürfe mit.'] },
]

/** A chat of two, and one of all who work on a list. */
export default defineSample(({ call, act, database, now, user, people, words, lists }) => {
  // Else they would stand before the news that there is a chat.
  const afterwards = new Date(Date.parse(now) + 1).toISOString()
  const write = (place: { listId: number } | { workspaceId: number }, said: readonly Said[]) =>
    said.flatMap(
      ({ by, message }) =>
        createComment({
          ...call,
          now: afterwards,
          caller: { user: readAccount(database, people[by]) },
          identifiers: { ...place, uuid: createUUID() },
          payload: { message: words(message) },
        }).changes,
    )
  const chat = openPrivateChat({ database, caller: { user }, user, now, act }, people.jonas)
  return [
    ...chat.changes,
    ...write({ workspaceId: chat.result.id as number }, withJonas),
    ...write({ listId: lists.rebrand.listId }, inRebrand),
  ]
})
