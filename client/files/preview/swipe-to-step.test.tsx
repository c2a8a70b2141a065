import { expect, test } from 'vitest'
import { directive } from '#client/core'
import { ZoomContainer } from '#client/ui'
import { hand } from '../../core/pointer/testing'
import { openTestPage } from '../../testing'
import { swipeToStep } from './swipe-to-step'

test('a finger wipes a picture aside, and moves it only while it is magnified', async () => {
  const { scope, show } = await openTestPage()
  const steps: number[] = []
  const swipes = directive(swipeToStep(scope, by => steps.push(by)))
  show(
    <div ref={swipes}>
      <ZoomContainer label="Stage">
        <div style="width: 300px; height: 300px" />
      </ZoomContainer>
    </div>,
  )
  const picture = document.querySelector('.tavrik-ui-zoom-container') as HTMLElement
  const finger = hand('finger')
  const wipe = async (x: number, y = 0) => {
    await finger.down(picture)
    await finger.moveBy({ x, y })
    await finger.up()
    // A second tap would follow on the first.
    await new Promise(resolve => setTimeout(resolve, 350))
  }
  await wipe(-100)
  await wipe(100, 20)
  await wipe(-60, 80)
  await wipe(-20)
  picture.focus()
  picture.dispatchEvent(new KeyboardEvent('keydown', { key: '+', bubbles: true }))
  await wipe(-100)
  expect(steps).toEqual([1, -1])
})
