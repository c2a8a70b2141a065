import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek, TavIf, text } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { ChatCommentInput } from './chat-comment-input'

test('a recording that another task interrupts waits where it was begun', async () => {
  const { show, application } = await openTestPage()
  const sound = new AudioContext()
  onTestFinished(() => sound.close())
  const output = sound.createMediaStreamDestination()
  const tone = new OscillatorNode(sound)
  tone.connect(output)
  tone.start()
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(output.stream)
  const open = (uuid: string) => {
    const state = application.get('ChatInputLogic')({ listEntry$: ObservableValue(anEntry(uuid)) })
    const isOpen$ = ObservableValue(true)
    const page = show(<TavIf when$={isOpen$}>{() => <ChatCommentInput chatInputLogic={state} />}</TavIf>)
    return { state, page, close: () => isOpen$.setValue(false) }
  }

  const first = open('first')
  const record = () => first.page.querySelector(`[aria-label="${text('COMPOSER.RECORD')}"]`) as HTMLElement
  await expect.poll(record).toBeTruthy()
  await userEvent.click(record())
  await expect.poll(() => peek(first.state.audioRecorder$)).toBeTruthy()
  first.close()
  await expect.poll(record).toBeFalsy()
  const other = open('second')
  // Open again before the recording has become a file.
  const again = open('first')
  await expect.poll(() => peek(again.state.enrichments$)[0]?.fileBlob?.type).toContain('audio')
  expect(peek(other.state.enrichments$)).toEqual([])
  // It would go with the page, wherever its user is by now.
  const mayLeave = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  again.close()
  await expect.poll(() => again.page.querySelector('.tavrik-composer')).toBeNull()
  expect(mayLeave()).toBe(false)
})
