/**
 * A real mouse and real fingers for tests in the browser: what they do goes the whole way, scrolling and clicks
 * included.
 */
import { onTestFinished } from 'vitest'
import { cdp } from 'vitest/browser'
import { painted } from '../testing'
import type { Point } from '../utils/tween'

export const sendToBrowser = <Answer>(command: string, given?: object): Promise<Answer> =>
  (cdp() as unknown as { send(command: string, given?: object): Promise<Answer> }).send(command, given)

/** What an input method has put together so far. `Input.insertText` ends it. */
export const compose = (text: string): Promise<unknown> =>
  sendToBrowser('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })

export function middleOf(element: Element, by: Partial<Point> = {}): Point {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2 + (by.x ?? 0), y: top + height / 2 + (by.y ?? 0) }
}

/** The test page lies in a frame, which may be shown smaller than it is. */
function onScreen({ x, y }: Point): Point {
  const { left, top, width } = (window.frameElement as Element).getBoundingClientRect()
  return { x: left + (x * width) / innerWidth, y: top + (y * width) / innerWidth }
}

/** All fingers that are on the screen after this. */
export async function touch(
  type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
  ...fingers: Point[]
): Promise<void> {
  await sendToBrowser('Input.dispatchTouchEvent', {
    type,
    touchPoints: fingers.map((finger, id) => ({ ...onScreen(finger), id })),
  })
  await painted()
}

export type Hand = ReturnType<typeof hand>

export function hand(kind: 'mouse' | 'finger') {
  let at: Point = { x: 0, y: 0 }
  let [isDown, hasMoved] = [false, false]
  const pointOf = (place: Element | Point) => (place instanceof Element ? middleOf(place) : place)
  const mouse = async (type: string) => {
    const isButton = type !== 'mouseMoved'
    await sendToBrowser('Input.dispatchMouseEvent', {
      type,
      ...onScreen(at),
      button: isDown || isButton ? 'left' : 'none',
      clickCount: Number(isButton),
    })
    await painted()
  }
  async function down(place: Element | Point): Promise<void> {
    at = pointOf(place)
    if (kind === 'mouse') await mouse('mouseMoved')
    isDown = true
    await (kind === 'mouse' ? mouse('mousePressed') : touch('touchStart', at))
  }
  async function move(place: Element | Point, steps = 3): Promise<void> {
    hasMoved = true
    const from = at
    const to = pointOf(place)
    for (let step = 1; step <= steps; step++) {
      at = { x: from.x + ((to.x - from.x) * step) / steps, y: from.y + ((to.y - from.y) * step) / steps }
      await (kind === 'mouse' ? mouse('mouseMoved') : touch('touchMove', at))
    }
  }
  async function up(): Promise<void> {
    if (!isDown) return
    // A finger that leaves in motion flings, and the next tap would only stop that.
    if (kind === 'finger' && hasMoved) await new Promise(resolve => setTimeout(resolve, 120))
    hasMoved = false
    isDown = false
    await (kind === 'mouse' ? mouse('mouseReleased') : touch('touchEnd'))
  }
  onTestFinished(up)
  return {
    down,
    move,
    moveBy: ({ x = 0, y = 0 }: Partial<Point>, steps?: number) => move({ x: at.x + x, y: at.y + y }, steps),
    up,
    async tap(place: Element | Point): Promise<void> {
      await down(place)
      await up()
    },
  }
}
