import { expect, test } from 'vitest'
import { openTestPage } from '../../testing'
import { DragHandle } from '../drag'
import { Button } from './button'

test('on phones a small icon is touched on 40 px, also beside a handle', async () => {
  const { show } = await openTestPage()
  document.body.classList.add('tavrik-mobile')
  try {
    show(
      <div style={{ display: 'flex', gap: '8px', padding: '20px' }}>
        <Button kind="quiet" size="s" icon="settings" label="First" />
        <DragHandle name="Row" />
        <Button kind="quiet" size="s" icon="x" label="Last" />
      </div>,
    )
    for (const label of ['First', 'Last']) {
      const find = () => document.querySelector<HTMLElement>(`[aria-label="${label}"]`)
      await expect.poll(find).not.toBeNull()
      const element = find() as HTMLElement
      const { left, right, top, height } = element.getBoundingClientRect()
      const touched = Array.from({ length: right - left + 40 }, (_, x) => left - 20 + x + 0.5).filter(x =>
        element.contains(document.elementFromPoint(x, top + height / 2)),
      )
      expect(touched.length, label).toBeGreaterThanOrEqual(40)
    }
  } finally {
    document.body.classList.remove('tavrik-mobile')
  }
})
