/*
 * Drives `movesAmong` with real keys in a real layout, since it goes by where elements stand on
 * the screen. The first test walks a grid and leaves it on both sides, the second enters a
 * scrolled list from both sides.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Scope } from '#client/core'
import { movesAmong } from './moves-among'

test('arrows and letters move among the buttons as they stand, and Tab leads past all of them', async () => {
  const buttons = ['Text', 'Number', 'Date', 'Files', 'Labels'].map(name => `<button class=type>${name}</button>`)
  document.body.innerHTML = `<button>Close</button>
    <div style="display: grid; grid-template-columns: 1fr 1fr">${buttons.join('')}</div><button>Add</button>`
  const scope = new Scope('types')
  movesAmong(scope, '.type', { byLetter: true })(document.querySelector('div') as HTMLElement)
  document.querySelector<HTMLElement>('.type')?.focus()
  const visited: unknown[] = []
  // Two columns put Labels alone in the third line. From Date, ArrowDown leads there, and the next
  // one finds nothing below and stays. Shift+Tab from Add lands on Labels, and once more leads
  // past the others to Close.
  const keys =
    '{ArrowRight} {ArrowDown} {ArrowLeft} {ArrowDown} {ArrowDown} {Home} n {Home} {Tab} {Shift>}{Tab}{/Shift} {Shift>}{Tab}{/Shift}'
  for (const key of keys.split(' ')) {
    await userEvent.keyboard(key)
    visited.push(document.activeElement?.textContent)
  }
  expect(visited).toEqual([
    'Number',
    'Files',
    'Date',
    'Labels',
    'Labels',
    'Text',
    'Number',
    'Text',
    'Add',
    'Labels',
    'Close',
  ])
  scope.end()
})

test('Tab comes to what is in sight, from both sides, and scrolls nothing away', async () => {
  const days = Array.from({ length: 30 }, (_, day) => `<button style="display: block; height: 40px">${day}</button>`)
  document.body.innerHTML = `<button>Today</button><div style="height: 100px; overflow-y: scroll">${days.join('')}</div>
    <button>Chats</button>`
  const scope = new Scope('days')
  const box = document.querySelector('div') as HTMLElement
  movesAmong(scope, 'button')(box)
  // At 40 pixels each, 400 puts button 10 at the top. The box shows 100 pixels, so 10 and 11 fit
  // and 12 is cut off: Tab takes 10, Shift+Tab 11.
  box.scrollTop = 400
  const focused = () => document.activeElement?.textContent
  document.querySelector('button')?.focus()
  await userEvent.keyboard('{Tab}')
  expect([focused(), box.scrollTop]).toEqual(['10', 400])
  await userEvent.keyboard('{Tab}')
  expect([focused(), box.scrollTop]).toEqual(['Chats', 400])
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect([focused(), box.scrollTop]).toEqual(['11', 400])
  scope.end()
})
