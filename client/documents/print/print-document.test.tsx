import '../../ui/styles/layers.css'
import { expect, onTestFinished, test } from 'vitest'
import { readText } from './print-document'

test('what is printed keeps the names of entries and all colours, also from a dark screen', () => {
  const screen = document.createElement('div')
  screen.className = 'tavrik-dark-theme'
  screen.innerHTML = `<div class="ui-prose"><p>Ask <button class="tavrik-document__badge">Logo</button><button>Remove</button> about
    <span data-color="#0089d1" style="color: var(--ui-color-text)">it</span> <mark data-color="#3ba744">today</mark></p></div>`
  document.body.append(screen)
  onTestFinished(() => screen.remove())
  const copy = readText(screen.firstElementChild as Element)
  expect(copy.textContent?.replace(/\s+/g, ' ')).toBe('Ask Logo about it today')

  const light = document.createElement('div')
  light.className = 'tavrik-light-theme'
  light.innerHTML =
    '<i data-color="#0089d1" style="color: var(--ui-color-text)"></i><i data-color="#3ba744" style="color: var(--ui-color-soft)"></i>'
  document.body.append(light)
  onTestFinished(() => light.remove())
  const [blue, green] = [...light.children].map(element => getComputedStyle(element).color)
  expect(copy.querySelector<HTMLElement>('span[data-color]')?.style.color).toBe(blue)
  expect(copy.querySelector('mark')?.style.backgroundColor).toBe(green)
})
