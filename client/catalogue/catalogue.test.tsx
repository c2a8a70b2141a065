import axe from 'axe-core'
import { expect, test } from 'vitest'
import { applicationScope, Portals, PortalsContext, setTexts } from '#client/core'
import { pageServices, show } from '../core/testing'
import { Piece } from './catalogue-page'
import { loadSamples, samplesMatching } from './samples'
import { texts, withKit } from './testing'

test.each(await loadSamples())('$title: everybody can use it, on desktops and phones, in both themes', async sample => {
  setTexts(texts)
  const scope = applicationScope(withKit(pageServices()))
  scope.offer(PortalsContext, new Portals())
  const page = show(
    <>
      <Piece sample={sample} width="desktop" />
      <Piece sample={sample} width="mobile" />
    </>,
    scope,
  )
  // What appears has its final colours only then.
  const appearing = page
    .getAnimations({ subtree: true })
    .filter(({ effect }) => Number.isFinite(effect?.getComputedTiming().endTime))
  await Promise.allSettled(appearing.map(({ finished }) => finished))

  const { violations } = await axe.run(page, { resultTypes: ['violations'] })
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')
  expect(
    serious.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)} ${failureSummary}`),
    ),
  ).toEqual([])
})

test.each([
  ['', ['Buttons', 'Tabs']],
  ['tab', ['Tabs']],
  ['kinds but', ['Buttons']],
  ['uttons', []],
])('a search for "%s" looks at the beginnings of words, in titles and states', (query, titles) => {
  const found = samplesMatching(
    [
      { title: 'Buttons', states: { Kinds: () => null } },
      { title: 'Tabs', states: {} },
    ],
    query,
  )
  expect(found.map(({ title }) => title)).toEqual(titles)
})
