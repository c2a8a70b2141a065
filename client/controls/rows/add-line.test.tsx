/*
 * Adds steps by keyboard in a real browser and checks that the input line is scrolled along as the
 * list above it grows.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component, ObservableValue, peek } from '#client/core'
import { openTestPage } from '../../testing'
import { AddLine } from './add-line'

/**
 * The frame is 120px high and a step 40px, so three steps fill it and the fourth would push the
 * line out of sight. The empty block below leaves room to scroll.
 */
const Steps = component('testSteps', () => {
  const steps$ = ObservableValue<readonly string[]>([])
  return () => (
    <div style={{ height: '120px', overflow: 'auto' }}>
      <div>
        {steps$.getValue().map(step => (
          <p key={step} style={{ height: '40px', margin: 0 }}>
            {step}
          </p>
        ))}
        <AddLine placeholder="New step" onAdd={step => steps$.setValue([...peek(steps$), step])} />
      </div>
      <div style={{ height: '300px' }} />
    </div>
  )
})

test('the line for the next step stays in sight while the list grows', async () => {
  const { show } = await openTestPage({})
  const place = show(<Steps />)
  const field = place.querySelector('input') as HTMLElement
  const frame = place.querySelector('div') as HTMLElement
  field.focus()
  await userEvent.keyboard('One{Enter}Two{Enter}Three{Enter}Four{Enter}')
  await expect.poll(() => place.querySelectorAll('p').length).toBe(4)
  // Polled, as scrolling may follow the drawing.
  await expect.poll(() => field.getBoundingClientRect().bottom <= frame.getBoundingClientRect().bottom).toBe(true)
})
