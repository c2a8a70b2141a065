import { expect, test, vi } from 'vitest'
import { importFiles, MissingFileError } from './import-files'

const isStyle = (element: Element) => element.getAttribute('rel') === 'stylesheet'

test.each([
  ['a connection that is gone', () => Promise.reject(new TypeError('Failed to fetch')), 'NOT_AVAILABLE_OFFLINE'],
  ['a proxy without its server', async () => new Response('', { status: 502 }), 'NOT_AVAILABLE_OFFLINE'],
  ['an update that took the file away', async () => new Response('', { status: 404 }), undefined],
])(
  'the browser hears nothing of a script that %s keeps back, and gets it with the next try',
  async (name, fail, key) => {
    vi.spyOn(navigator.serviceWorker, 'controller', 'get').mockReturnValue(null)
    const answer = vi.spyOn(window, 'fetch').mockImplementation(fail)
    const open = vi.fn(async () => 'there')
    const file = `assets/${name.replaceAll(' ', '-')}.js`
    const error = await importFiles(open, [file]).catch(error => error)
    expect(key ? error.key : error).toEqual(key ?? expect.any(MissingFileError))
    expect([open.mock.calls, document.querySelector(`[href="/${file}"]`)]).toEqual([[], null])

    answer.mockImplementation(async () => new Response('export {}'))
    expect(await importFiles(open, [file])).toBe('there')
    answer.mockClear()
    await importFiles(open, [file])
    expect(answer).not.toHaveBeenCalled()
  },
)

test('styles are there before what they are for, and a script that the browser gave up asks for a new page', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(''))
  const links: Element[] = []
  // Outside of the page nothing comes by itself.
  vi.spyOn(document.head, 'append').mockImplementation((...nodes) => void links.push(...(nodes as Element[])))
  const open = vi.fn(async () => Promise.reject(new TypeError('Failed to fetch dynamically imported module: /date.js')))
  const opening = importFiles(open, ['assets/date.js', 'assets/date.css']).catch(error => error)
  await expect.poll(() => links.filter(isStyle)).toHaveLength(1)
  expect(open).not.toHaveBeenCalled()
  links.find(isStyle)?.dispatchEvent(new Event('load'))
  expect(await opening).toBeInstanceOf(MissingFileError)
})
