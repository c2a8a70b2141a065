import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Scope } from '#client/core'
import { movesAmong } from './moves-among'

test('arrows move among the buttons as they stand, and Tab leads past all of them', async () => {
  const buttons = ['Text', 'Number', 'Date', 'Files', 'Labels'].map(name => `<button class=type>${name}</button>`)
  document.body.innerHTML = `<button>Close</button>
    <div style="display: grid; grid-template-columns: 1fr 1fr">${buttons.join('')}</div><button>Add</button>`
  const scope = new Scope('types')
  movesAmong(scope, '.type')(document.querySelector('div') as HTMLElement)
  document.querySelector<HTMLElement>('.type')?.focus()
  const visited: unknown[] = []
  const keys =
    '{ArrowRight} {ArrowDown} {ArrowLeft} {ArrowDown} {ArrowDown} {Home} {Tab} {Shift>}{Tab}{/Shift} {Shift>}{Tab}{/Shift}'
  for (const key of keys.split(' ')) {
    await userEvent.keyboard(key)
    visited.push(document.activeElement?.textContent)
  }
  expect(visited).toEqual(['Number', 'Files', 'Date', 'Labels', 'Labels', 'Text', 'Add', 'Labels', 'Close'])
  scope.end()
})
