import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { directive, ObservableValue } from '#client/core'
import { drawn, painted, show } from '../../core/testing'
import { marksWhenFull } from '../styles/marks-when-full'
import { Tab, Tabs } from './tabs'

function open(onChange?: (key: string) => unknown) {
  const shown$ = ObservableValue('a')
  const place = show(
    <Tabs label="Shown" value$={shown$} onChange={onChange}>
      {['a', 'b', 'c'].map(key => (
        <Tab key={key} of={key} isDisabled={key === 'b'}>
          {key.repeat(10)}
        </Tab>
      ))}
    </Tabs>,
  )
  const tab = (key: string) =>
    [...place.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith(key)) as HTMLElement
  const selected = () =>
    [...place.querySelectorAll('[aria-selected=true]')].map(({ textContent }) => textContent?.at(0)).join()
  return { shown$, tab, selected, sliding: () => place.getAnimations({ subtree: true }) }
}

test('the chosen tab and a disabled one change nothing; the arrow keys pass the disabled one', async () => {
  const onChange = vi.fn()
  const { tab, selected } = open(onChange)
  tab('a').click()
  tab('b').click()
  expect(onChange).not.toHaveBeenCalled()
  tab('a').focus()
  await userEvent.keyboard('{ArrowRight}')
  await drawn()
  expect([selected(), document.activeElement]).toEqual(['c', tab('c')])
  await userEvent.keyboard('{ArrowRight}')
  expect(onChange.mock.calls).toEqual([['c'], ['a']])
})

test('a choice that its owner refuses goes back', async () => {
  const { tab, selected } = open(() => false)
  tab('c').click()
  await drawn()
  expect(selected()).toBe('a')
})

test('the mark does not move at first, then slides to the last of several choices, and goes on from where it is', async () => {
  const { shown$, tab, selected, sliding } = open()
  await painted()
  expect(sliding()).toHaveLength(0)
  for (const key of ['b', 'a', 'c']) shown$.setValue(key)
  await drawn()
  await drawn()
  expect([selected(), sliding().length]).toEqual(['c', 1])
  // Turned back half-way, it starts from where it is, not from the tab that it never reached.
  for (const slide of sliding()) slide.currentTime = 150
  shown$.setValue('a')
  await drawn()
  await drawn()
  const starts = sliding().map(
    ({ effect }) => new DOMMatrix((effect as KeyframeEffect).getKeyframes()[0]?.transform as string).m41,
  )
  const share = (starts[0] ?? 0) / (tab('c').offsetLeft - tab('a').offsetLeft)
  expect([starts.length, share > 0.5, share < 0.98]).toEqual([1, true, true])
})

test('where there is no room for all words, a tab with an icon keeps its word to those who hear it, but for the chosen one', async () => {
  const words = ['Mentions of myself', 'Comments by others', 'Bookmarked for later']
  const place = show(
    <div id="line" style={{ display: 'flex', width: '900px' }}>
      <Tabs label="Shown" value={words[0]} onChange={() => {}}>
        {words.map(word => (
          <Tab key={word} of={word} icon="star">
            {word}
          </Tab>
        ))}
      </Tabs>
    </div>,
  )
  const line = place.querySelector('#line') as HTMLElement
  const row = line.querySelector('[role=tablist]') as HTMLElement
  const widths = () => [...row.querySelectorAll('button')].map(({ offsetWidth }) => offsetWidth > 60)
  await expect.poll(widths).toEqual([true, true, true])
  line.style.width = '260px'
  await expect.poll(widths).toEqual([true, false, false])
  expect(row.scrollWidth).toBeLessThanOrEqual(row.clientWidth)
  expect([...row.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(words)
  line.style.width = '900px'
  await expect.poll(widths).toEqual([true, true, true])
})

test('words beside tabs stay away where they would make tabs wait in a menu that leaves no room for them again', async () => {
  const line = show(
    <div ref={directive(marksWhenFull)} style={{ display: 'flex', width: '300px' }}>
      <div style={{ display: 'flex', flex: 1, minWidth: 0 }}>
        <div role="tablist" style={{ minWidth: 0 }}>
          <div role="tab" aria-selected="true">
            <div class="ui-truncate">The duties of all</div>
          </div>
        </div>
      </div>
      <div class="ui-word" style={{ flex: 'none', width: '150px' }} />
    </div>,
  ).firstElementChild as HTMLElement
  const frame = line.firstElementChild as HTMLElement
  const menu = document.createElement('div')
  menu.style.cssText = 'flex: none; width: 100px'
  const sizes = new ResizeObserver(() => (frame.clientWidth < 200 ? frame.append(menu) : menu.remove()))
  sizes.observe(frame)
  const isFull: boolean[] = []
  for (let count = 0; count < 20; count++) {
    await painted()
    isFull.push(line.hasAttribute('data-is-full'))
  }
  sizes.disconnect()
  expect(isFull.slice(10)).toEqual(Array(10).fill(true))
})
