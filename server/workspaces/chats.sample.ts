import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { createComment } from '../activities/comments'
import type { Colleague } from '../sample/content'
import { defineSample } from '../sample/define-sample'
import type { TextKey } from '../texts'
import { openPrivateChat } from './private-chats'

interface SampleMessage {
  by: Colleague
  message: TextKey
}

// biome-ignore format: a message a row
const inRebrand: SampleMessage[] = [
  { by: 'tomasz', message: 'SAMPLES.THE_PRINTER_HAS_THE_PAPER_300' },
  { by: 'me', message: 'SAMPLES.GOOD_THEN_WE_CAN_PRINT_THE' },
  { by: 'amira', message: 'SAMPLES.THE_NEW_PROOF_OF_THE_LABEL' },
]
// biome-ignore format: a message a row
const withJonas: SampleMessage[] = [
  { by: 'jonas', message: 'SAMPLES.DO_YOU_HAVE_TEN_MINUTES_FOR' },
  { by: 'me', message: 'SAMPLES.AFTER_LUNCH_AT_TWO' },
  { by: 'jonas', message: 'SAMPLES.PERFECT_ILL_BRING_THE_DRAFTS' },
]

/** A chat of two, and one of all who work on a list. */
export default defineSample(({ call, act, database, now, user, people, translate, lists }) => {
  // Else they would stand before the news that there is a chat.
  const afterwards = new Date(Date.parse(now) + 1).toISOString()
  const write = (place: { listId: number } | { workspaceId: number }, said: readonly SampleMessage[]) =>
    said.flatMap(
      ({ by, message }) =>
        createComment({
          ...call,
          now: afterwards,
          caller: { user: readAccount(database, people[by]) },
          identifiers: { ...place, uuid: createUUID() },
          payload: { message: translate(message) },
        }).changes,
    )
  const chat = openPrivateChat({ database, caller: { user }, user, now, act }, people.jonas)
  return [
    ...chat.changes,
    ...write({ workspaceId: chat.result.id }, withJonas),
    ...write({ listId: lists.rebrand.listId }, inRebrand),
  ]
})
