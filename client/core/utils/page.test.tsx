import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { show } from '../testing'
import { copyToClipboard, copyToClipboardWithToast } from './clipboard'
import { openPostMessagePopup } from './popups'
import { scrollIntoView } from './scrolling'
import { tween } from './tween'

test('text is copied where the browser keeps its clipboard to itself, and the focus stays', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'))
  onTestFinished(() => void vi.restoreAllMocks())
  const copied = vi.fn()
  const place = show(<button onClick={() => void copyToClipboard('a link').then(copied)}>copy</button>)
  let text: string | undefined
  document.addEventListener('copy', () => (text = (document.activeElement as HTMLTextAreaElement).value), {
    once: true,
  })
  await userEvent.click(place.firstElementChild as Element)
  await expect.poll(() => copied).toHaveBeenCalled()
  expect([text, document.activeElement]).toEqual(['a link', place.firstElementChild])
  const create = vi.fn()
  await copyToClipboardWithToast('', { create })
  expect(create).toHaveBeenCalledExactlyOnceWith({
    type: 'error',
    message: 'COPY_TO_CLIPBOARD_FAILED',
    showOkayButton: true,
  })
})

test.each([
  ['a visible one stays', 100, 0],
  ['one below comes up with some room under it', 400, 270],
  ['one above comes down', -90, -140],
])('scrolling into view: %s', (_case, top, expected) => {
  const place = show(
    <div tavrik-ui-scrollpane="" style="height: 200px; overflow: auto; position: relative">
      <div style="height: 2000px" />
      <b style={`position: absolute; top: ${top + 500}px; height: 20px`} />
    </div>,
  )
  const pane = place.firstElementChild as HTMLElement
  pane.scrollTop = 500
  scrollIntoView({ element: place.querySelector('b') as Element })
  expect(pane.scrollTop - 500).toBe(expected)
})

test('a moving number ends on its target, even one that has moved', async () => {
  const seen: number[] = []
  let target = 50
  const end = tween({ from: 0, to: () => target, duration: 60, onTick: value => seen.push(value) })
  // Before the first frame: on a busy machine that one can be the last.
  target = 100
  await end
  expect(seen).toEqual(seen.toSorted((a, b) => a - b))
  expect(seen.at(-1)).toBe(100)
})

test.each([
  ['its answer is taken from the right origin', location.origin, 'answer', { resolved: 'answer' }],
  [
    'an answer from elsewhere is refused',
    'https://elsewhere.example',
    'answer',
    { rejected: 'Event origin did not match' },
  ],
  ['closing it ends the wait', location.origin, undefined, { rejected: 'Popup has been closed.' }],
])('a window beside the page: %s', async (_case, origin, answer, expected) => {
  let popup: Window | null = null
  const { open } = window
  vi.spyOn(window, 'open').mockImplementation((...given) => {
    popup = open.apply(window, given)
    return popup
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const waiting = openPostMessagePopup({ url: 'about:blank', name: 'test', width: 200, height: 100, origin }).then(
    resolved => ({ resolved }),
    error => ({ rejected: error.message }),
  )
  const opened = popup as unknown as Window & typeof globalThis
  window.postMessage('from the page itself', '*')
  if (answer) opened.eval(`opener.postMessage(${JSON.stringify(answer)}, '*')`)
  else opened.close()
  expect(await waiting).toEqual(expected)
  expect(opened.closed).toBe(true)
})
