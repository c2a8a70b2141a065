import '../styles/layers.css'
import { expect, test } from 'vitest'
import { pageServices, painted } from '../../core/testing'
import { defineDialog } from './dialog'
import { followSwipe } from './swipe-to-dismiss'
import { withDialogs } from './testing'

const Notes = defineDialog('Notes', () => () => (
  <div>
    <p>Head</p>
    <textarea style="height: 60px" value={'A long text\n'.repeat(40)} />
  </div>
))

test.each<[string, 'p' | 'textarea', readonly [x: number, y: number][], number]>([
  [
    'far enough closes it',
    'p',
    [
      [0, 20],
      [0, 110],
    ],
    0,
  ],
  [
    'not far enough, it goes back',
    'p',
    [
      [0, 20],
      [0, 90],
    ],
    1,
  ],
  [
    'over a text that is scrolled down scrolls that',
    'textarea',
    [
      [0, 20],
      [0, 110],
    ],
    1,
  ],
  [
    'that begins sideways is for what lies there',
    'p',
    [
      [20, 4],
      [60, 110],
    ],
    1,
  ],
])('a swipe down %s', async (_case, target, way, open) => {
  const dialogs = withDialogs(pageServices()).get('TavrikUiDialogService')
  void dialogs.show(Notes)
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog textarea')).not.toBeNull()
  const window = document.querySelector<HTMLElement>('.tavrik-ui-dialog-window') as HTMLElement
  const [container] = dialogs.openDialogContainers$.getValue()
  if (container) followSwipe(container.controller, window)
  await painted()
  const touched = window.querySelector(target) as HTMLElement
  if (target === 'textarea') touched.scrollTop = 200
  const tell = (type: string, places: readonly (readonly [number, number])[]) => {
    const touches = places.map(([clientX, clientY]) => new Touch({ identifier: 1, target: touched, clientX, clientY }))
    touched.dispatchEvent(new TouchEvent(type, { bubbles: true, touches }))
  }
  tell('touchstart', [[0, 0]])
  for (const place of way) tell('touchmove', [place])
  tell('touchend', [])
  expect(dialogs.openDialogContainers$.getValue().filter(({ controller }) => !controller.isOver)).toHaveLength(open)
  expect(window.querySelector<HTMLElement>('.tavrik-ui-dialog')?.style.transform).toBe('')
})
