import { expect, test, vi } from 'vitest'
import { openStore } from '../../sdk/sync/testing'
import { startServer } from '../testing'
import { fetchOutside, isPublicAddress } from './fetch-outside'
import { readPageHead } from './page-head'
import { writeSnippet } from './snippet'
import { openSite } from './testing'

test('only addresses of the internet are public', () => {
  const open = ['93.184.216.34', '172.32.0.1', '2606:4700::1111']
  const closed = '0.0.0.0 10.1.2.3 100.64.0.1 127.9.9.9 169.254.169.254 172.31.0.1 192.168.0.1 255.255.255.255'.split(
    ' ',
  )
  const closedNewer = ':: ::1 fe80::1 fd00::1 ::ffff:127.0.0.1 ::ffff:a00:1 64:ff9b::a00:1 2002:7f00:1::1'.split(' ')
  expect([...open, ...closed, ...closedNewer].filter(isPublicAddress)).toEqual(open)
})

test('this machine is not reached, however it is spelled', async () => {
  const asked = vi.fn((_, response) => response.end())
  const { port } = new URL(await openSite(asked))
  vi.unstubAllEnvs()
  const { runtime } = await startServer()
  for (const host of ['127.0.0.1', 'localhost', '2130706433', '0x7f.1', '0.0.0.0', '[::ffff:127.0.0.1]'])
    await expect(fetchOutside(runtime, `http://${host}:${port}/`), host).rejects.toMatchObject({ key: 'BAD_REQUEST' })
  expect(asked).not.toHaveBeenCalled()
})

test('redirects are judged anew, and answers end in size and time', async () => {
  const site = await openSite(({ url }, response) => {
    const elsewhere = {
      '/on': '/end',
      '/in': `${site.replace('127.0.0.1', 'localhost')}/end`,
      '/file': 'file:///etc/hosts',
      '/round': '/round',
    }[url as string]
    if (elsewhere) response.writeHead(302, { location: elsewhere }).end()
    else if (url === '/slow') response.write('and')
    else if (url === '/other') response.writeHead(101, { connection: 'upgrade', upgrade: 'other' }).end()
    else response.end('0123456789')
  })
  const { runtime } = await startServer()
  const outcome = (path: string, options = {}) =>
    fetchOutside(runtime, site + path, options).then(
      ({ status, body }) => `${status} ${body}`,
      error => error.key,
    )
  for (const [path, options, expected] of [
    ['/on', {}, '200 0123456789'],
    ['/on', { method: 'POST' }, '302 '],
    ['/in', {}, 'BAD_REQUEST'],
    ['/file', {}, 'BAD_REQUEST'],
    ['/round', {}, 'BAD_REQUEST'],
    ['/other', {}, 'BAD_REQUEST'],
    ['/end', { mostBytes: 4 }, 'BAD_REQUEST'],
    ['/end', { mostBytes: 4, isBeginningEnough: true }, '200 0123'],
    ['/slow', { timeout: 100 }, 'TIMEOUT'],
  ] as const)
    expect(await outcome(path, options), path).toBe(expected)
})

test.each([
  [
    'its title',
    '<title>\n Tea &amp; K&auml;se &#x2615;</title><meta name=description content="a > b">',
    { title: 'Tea & Käse ☕', description: 'a > b' },
  ],
  [
    'what it says for previews',
    `<title>No</title><meta content='Yes' property="og:title"><META property="og:image" content="/a.png">`,
    { title: 'Yes', image: 'https://example.org/a.png' },
  ],
  ['no script as a picture', '<meta property="og:image" content="javascript:alert(1)">', {}],
  ['its own encoding', '<meta charset="iso-8859-1"><title>Grüße</title>', { title: 'Grüße' }],
  [
    'nothing, and quickly, of what never closes',
    `${'<meta a="'.repeat(50_000)}<meta ${' a'.repeat(100_000)}${'<title '.repeat(50_000)}`,
    {},
  ],
])('a page tells %s', (_, html, expected) => {
  expect(
    readPageHead({ status: 200, url: 'https://example.org/b/c', type: 'text/html', body: Buffer.from(html, 'latin1') }),
  ).toEqual(expected)
})

test.each([
  [
    { type: 'photo', url: 'https://example.org/a.png', title: '"><b>' },
    '<img src="https://example.org/a.png" alt="&quot;&gt;&lt;b&gt;">',
  ],
  [
    { html: '<iframe src="javascript:alert(1)"></iframe>' },
    '<a href="https://example.org/" target="_blank" rel="noopener">Page</a>',
  ],
  [
    { html: '<script src="https://example.org/a.js"></script>' },
    '<a href="https://example.org/" target="_blank" rel="noopener">Page</a>',
  ],
])('a snippet holds nothing of the markup in %j', (described, html) =>
  expect(writeSnippet('https://example.org/', 'Page', described)).toBe(html),
)

test('the store gets the metadata and the snippet of a link', async () => {
  const site = await openSite(({ url }, response) => {
    if (url === '/oembed?a=1&b=2')
      return response.end(
        JSON.stringify({ width: 640, html: '<iframe onload="steal()" src="https://example.org/film"></iframe>' }),
      )
    response.writeHead(url === '/gone' ? 404 : 200, {
      'content-type': url === '/plan.pdf' ? 'application/pdf' : 'text/html',
    })
    return response.end(
      '<title>Film</title><link rel="alternate" type="application/json+oembed" href="/oembed?a=1&amp;b=2">',
    )
  })
  const { url, signInSample } = await startServer()
  const { command, end } = await openStore({ url, token: signInSample() })
  expect(await command('getLinkMetadata', { url: site })).toEqual({ metadata: { title: 'Film' } })
  expect(await command('getLinkMetadata', { url: `${site}/plan.pdf` })).toEqual({})
  const { html } = await command('getExternalOembedSnippet', { url: site })
  expect(html).toMatch(/^<iframe src="https:\/\/example.org\/film" title="Film" width="640" height="315" sandbox=/)
  expect(html).not.toContain('steal')
  await expect(command('getExternalOembedSnippet', { url: `${site}/gone` })).rejects.toMatchObject({ key: 'NOT_FOUND' })
  end()
})
