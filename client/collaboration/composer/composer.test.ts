import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import type { Workspace } from '#contract/lists'
import { makeChatInputLogic } from './composer-state'

test('what could not be kept comes back to who wrote it, before what he has written since', async () => {
  const sent: string[] = []
  const ChatService = {
    createComment({ message }: { message: string }) {
      sent.push(message)
      return Promise.reject(new Error('No room'))
    },
  }
  const state = makeChatInputLogic({ ChatService } as never)({ workspace$: ObservableValue({ id: 7 } as Workspace) })
  state.disabled$.setValue(false)

  state.message$.setValue('First')
  const first = state.create()
  expect(peek(state.message$)).toBe('')
  await expect(first).rejects.toThrow('No room')
  expect(peek(state.message$)).toBe('First')

  const again = state.create()
  state.message$.setValue('Second\n\n')
  await expect(again).rejects.toThrow()
  expect(peek(state.message$)).toBe('First\nSecond\n\n')

  await expect(state.create()).rejects.toThrow()
  expect(sent).toEqual(['First', 'First', 'First\nSecond'])
})
