import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Scope } from '#client/core'
import { show } from '../../core/testing'
import { Button } from '../button/button'
import { showTips } from './tooltip'

const tips = () => [...document.querySelectorAll('.ui-tooltip')].map(({ textContent }) => textContent)

test('a mouse that rests brings a tip, the next one takes its place, and a press takes it away', async () => {
  const scope = new Scope('tips')
  const place = show(
    <>
      <Button icon="plus" label="New task" keys="N" />
      <Button icon="dots" label="More" />
      <Button>A word says it all</Button>
    </>,
    scope,
  )
  showTips(scope)
  const [first, second, third] = place.querySelectorAll('button')
  await userEvent.hover(first as Element)
  await expect.poll(() => tips()).toEqual(['New taskN'])
  await userEvent.hover(second as Element)
  await expect.poll(() => tips()).toEqual(['More'])
  const [tip, button] = [document.querySelector('.ui-tooltip'), second].map(element =>
    element?.getBoundingClientRect(),
  ) as [DOMRect, DOMRect]
  expect([tip.top >= button.bottom, tip.left >= 0]).toEqual([true, true])
  await userEvent.click(second as Element)
  expect(tips()).toEqual([])
  await userEvent.hover(third as Element)
  expect(tips()).toEqual([])
})
