import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openTestPage } from '../../testing'

async function openTour() {
  const { application } = await openTestPage()
  const asked: string[] = []
  await application.get('tavrikLazyLoad').load('tavrik.onboarding')
  application.provide('TavrikOnboardingService', {
    trackEvent: async ({ name }) => asked.push(name),
    runConfettiAnimation: () => undefined,
  })
  const addControl = () => {
    const control = Object.assign(document.createElement('button'), { className: 'control', textContent: 'Chats' })
    document.body.append(control)
    onTestFinished(() => control.remove())
  }
  const step = application.get('openUserInterfaceOnboardingDialog')('.control', {
    title: 'Chats',
    text: 'Write to a colleague.',
    event: 'chats',
  })
  const findCard = () => document.querySelector('.tavrik-tour')
  const press = (name: string) =>
    [...document.querySelectorAll<HTMLElement>('.tavrik-tour button')].find(each => each.textContent === name)?.click()
  return { application, asked, addControl, step, findCard, press }
}

test('a step waits for its control, and only its own buttons close it', async () => {
  const { asked, addControl, step, findCard, press } = await openTour()
  setTimeout(addControl, 300)
  await expect.poll(findCard).not.toBeNull()
  // Some languages need more words for it.
  const card = findCard()
  for (const each of card?.querySelectorAll('p') ?? []) each.append(' and a little longer'.repeat(4))
  expect(card?.scrollWidth).toBe(card?.clientWidth)
  // While the step decides about one press it hears no other, so the last of these is waited for.
  document.body.click()
  await userEvent.keyboard('{Escape}')
  expect([findCard()?.querySelector('h2')?.textContent, asked]).toEqual(['Chats', []])
  press('Next')
  await step
  expect(asked).toEqual(['in-app-chats-completed'])
  expect(document.querySelector('.tavrik-onboarding-flow--highlighted')).toBeNull()
})

test('whoever ends the tour ends the open step', async () => {
  const { application, asked, addControl, step, findCard } = await openTour()
  const ended = expect(step).rejects.toBeDefined()
  addControl()
  await expect.poll(findCard).not.toBeNull()
  application.get('ApplicationEventBus').emit('tavrik-onboarding-flow:abort')
  await ended
  expect(asked).toEqual(['in-app-chats-aborted'])
})

test('whoever ends the tour before a control has come sees no step of it', async () => {
  const { application, asked, addControl, step, findCard } = await openTour()
  const ended = expect(step).rejects.toBeUndefined()
  application.get('ApplicationEventBus').emit('tavrik-onboarding-flow:abort')
  addControl()
  await ended
  expect([findCard(), asked]).toEqual([null, []])
})

test('a control that does not come is passed over, and nobody is told of a step', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const { asked, step } = await openTour()
  await step
  expect(asked).toEqual([])
})
