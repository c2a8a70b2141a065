/*
 * Checks in a real browser what resource icons, pictures, the icon search and the stored settings
 * show and send. `start` builds a scope with fake HTTP, address and store services, and the tests
 * draw into it. As pictures and dialogs arrive late, the tests poll the page instead of reading it
 * once.
 */
import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, Drawn, ObservableValue, setTexts } from '#client/core'
import { texts, withKit } from '../../catalogue/testing'
import { drawn, pageServices, show } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { Avatar, retryPictures } from '../marks'
import type { IconOwner } from './default-icons'
import { findIcons, loadIconWords } from './find-icons'
import { Picture } from './picture'
import { ResourceIcon } from './resource-icon'
import { ResourceIconSettings } from './resource-icon-settings'

function start(store?: object) {
  setTexts(texts)
  // The address service turns file 7 into `/7`, and the loader appends `/convert?w=`. Just that
  // address is answered, so file 7 has a picture and file 8 is the one that fails.
  const fetch = async (src: string) =>
    src.startsWith('/7/convert?w=') ? new Response('') : Promise.reject(new Error('Gone'))
  const application = withDialogs(withKit(pageServices()))
    .provide('HttpService', { fetch } as never)
    .provide('TavrikUrlService', { fileUrl: ({ fileId }: { fileId: number }) => `/${fileId}` } as never)
    .provide('TavrikStore', store as never)
  return applicationScope(application)
}
/**
 * Buttons and inputs are found by their accessible name. The cast hides that the result is null
 * while nothing matches, hence the `?.` where a test polls for it.
 */
const named = (name: string) => document.querySelector(`[aria-label="${name}"]:is(button, input)`) as HTMLElement

// The first name has blanks in front and an emoji of two UTF-16 units. Trimmed and split by code
// points it gives `😀b`; plain slicing would give the emoji alone.
test.each<[string, Parameters<typeof ResourceIcon>[0], string]>([
  ['initials', { resource: { name: '  😀bc' } }, '😀b'],
  ['the icon of its kind', { resource: { name: 'Tasks' }, resourceType: 'list' }, 'svg'],
  ['its picture before its icon', { resource: { iconClassNames: 'fa fa-plane', imageId: 7 } }, 'img'],
  ['its icon where the picture fails', { resource: { iconClassNames: 'fa fa-plane', imageId: 8 } }, 'svg'],
  ['nothing where nothing was chosen', { resource: { name: 'Tasks' }, hideIfUnset: true }, ''],
])('a resource shows %s', async (_, props, shown) => {
  const page = show(<ResourceIcon {...props} />, start())
  await drawn()
  await expect.poll(() => page.querySelector('img, svg')?.localName ?? page.textContent).toBe(shown)
})

test('pictures that did not come without a connection are asked for anew once it is back', async () => {
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  const page = show(
    <>
      <Picture src={src} alt="Bowl">
        <i />
      </Picture>
      <Avatar name="Mara" src={src} />
    </>,
    start(),
  )
  const images = [...page.querySelectorAll('img')]
  // The address itself is good, so the failure has to be played by hand; the later retry can then
  // really load it.
  for (const image of images) image.dispatchEvent(new Event('error'))
  expect(images.map(({ hidden }) => hidden)).toEqual([true, true])
  // The listeners must be in place before the retry, or a quick load could pass unseen and the
  // test would wait for ever.
  const arrivals = images.map(image => new Promise(resolve => image.addEventListener('load', resolve)))
  retryPictures()
  await Promise.all(arrivals)
  expect(images.map(({ hidden }) => hidden)).toEqual([false, false])
})

test('a search puts the plain name first and finds by meaning', async () => {
  const words = await loadIconWords()
  expect(findIcons(words, ' Plane')[0]).toEqual({ id: 'plane', name: 'plane', classNames: 'ti ti-plane' })
  expect(findIcons(words, 'money').map(({ id }) => id)).toContain('wallet')
})

test('the settings store one change at a time, and none where nothing changes', async () => {
  const list$ = ObservableValue<IconOwner & { id: number }>({ id: 3, name: 'Trips' })
  // An upload never settles, which keeps the first one running while the second file is given.
  // Other changes are merged into the list at once, so the next click meets the new value.
  const dispatch = vi.fn((change: object) =>
    'file' in change ? new Promise(() => {}) : list$.setValue({ ...list$.getValue(), ...change }),
  )
  const store = {
    dispatch,
    isOnline$: ObservableValue(true),
    onConnectionChanged: () => () => {},
    // The builders hand back their arguments, so `dispatch` gets the bare values or `{ file }`,
    // and can tell uploads apart by that key.
    list: () => ({ update: (values: object) => values, uploadImage: (payload: object) => payload }),
  }
  const page = show(
    <Drawn draw={() => <ResourceIconSettings resource={list$.getValue()} resourceType="list" />} />,
    start(store),
  )
  // Of the two icons, only the first press on Holiday is a change: Default is already in force,
  // and the second Holiday repeats what was just stored.
  for (const name of ['Default', 'Holiday', 'Holiday', 'More icons']) await userEvent.click(named(name))
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Search')
  await userEvent.keyboard('anchor')
  await expect.poll(() => document.querySelector('[role=dialog] [role=toolbar] button')?.ariaLabel).toBe('anchor')
  await userEvent.click(named('anchor'))
  await expect.poll(() => named('Your own choice')?.ariaPressed).toBe('true')

  const file = new File(['x'], 'a.png')
  // Two uploads are tried, but the calls below hold one file: the one given while the first is
  // still running must not be dispatched.
  for (const _ of ['first', 'while that runs'])
    await userEvent.upload(page.querySelector('[type=file]') as Element, file)
  expect(dispatch.mock.calls.flat()).toEqual([
    { iconClassNames: 'fa fa-plane' },
    { iconClassNames: 'ti ti-anchor' },
    { file: expect.any(File) },
  ])
})
