import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek, TavIf, text } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { ChatCommentInput } from './chat-comment-input'

/** Pages of which each may write in the chat of another entry, with a microphone that hears a tone. */
async function openComposers() {
  const { show, application } = await openTestPage()
  const sound = new AudioContext()
  onTestFinished(() => sound.close())
  const output = sound.createMediaStreamDestination()
  const tone = new OscillatorNode(sound)
  tone.connect(output)
  tone.start()
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(output.stream)
  return (uuid: string) => {
    const state = application.get('ChatInputLogic')({ listEntry$: ObservableValue(anEntry(uuid)) })
    const isOpen$ = ObservableValue(true)
    const page = show(<TavIf when$={isOpen$}>{() => <ChatCommentInput chatInputLogic={state} />}</TavIf>)
    const record = () => page.querySelector(`[aria-label="${text('COMPOSER.RECORD')}"]`) as HTMLElement
    return { state, page, record, close: () => isOpen$.setValue(false) }
  }
}

test('a recording that another task interrupts waits where it was begun', async () => {
  const open = await openComposers()
  const first = open('first')
  const { record } = first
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

test('whoever holds the microphone down records, and sends nothing by lifting the finger', async () => {
  const { state, record } = (await openComposers())('held')
  await expect.poll(record).toBeTruthy()
  const button = record()
  const touch = (type: string, ...touches: Touch[]) => {
    const event = new TouchEvent(type, { touches, bubbles: true, cancelable: true })
    button.dispatchEvent(event)
    return event
  }
  const finger = new Touch({ identifier: 0, target: button, clientX: 10, clientY: 10 })
  touch('touchstart', finger)
  expect(touch('touchend').defaultPrevented).toBe(false)
  touch('touchstart', finger)
  await expect.poll(() => peek(state.audioRecorder$)).toBeTruthy()
  expect(touch('touchend').defaultPrevented).toBe(true)
  expect(peek(state.audioRecorder$)).toBeTruthy()
})
