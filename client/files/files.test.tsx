/*
 * Checks the helpers for files from their names to their bytes: kinds, decoding of text, addresses
 * and downloads, archives, stepping through a preview, and pasting. Kinds and transfers come out
 * of their real factories with just the needs that a case touches, while archives and clipboard
 * events are real ones made on the spot. The instance of kinds at the top serves several tests and
 * holds no state of theirs; globals that a test replaces are put back by that test.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, onTestFinished, test, vi } from 'vitest'
import { pageServices } from '../core/testing'
import { makeVirtualDevice } from '../shell/device/virtual-device'
import { makeFileKinds, renameFile } from './kinds'
import { makePastedFiles } from './pasted-files'
import { fileBeside } from './preview/steps'
import { readFileAsBase64, readFileAsText } from './read-files'
import { thumbnailDimensions } from './thumbnails/thumbnails'
import { makeTransfers } from './transfers'
import { TavrikZipService } from './zip-service'

/**
 * `formatBytes` joins number and unit as they come, so that a test sees the rounding and the unit
 * that were chosen before the call.
 */
const FormatService = {
  formatBytes: (size: number, unit: string) => `${size} ${unit}`,
  dateLocaleHumanized: (date?: string) => date ?? '',
} as never
/**
 * The flag decides whether a PDF has a preview mode, so a second instance is needed to test the
 * mobile app.
 */
const kindsOf = (isMobileApp = false) => makeFileKinds({ FormatService, globals: { isMobileApp } as never })
const kinds = kindsOf()

// After the name of the case come the file, its icon, its preview mode, and whether it has a
// thumbnail. Icon and mode are found separately: "main.PY" gets the usual icon, since its type has
// no kind, but the mode "code" through its ending. The link has the mode "pdf" although its icon
// is that of the provider.
test.each([
  ['a link', { provider: 'Dropbox', mimetype: 'application/pdf' }, 'fa fa-dropbox', 'pdf', false],
  ['a film', { id: 1, mimetype: 'video/mp4' }, 'ti ti-play2', 'video', true],
  ['nothing known', { fileName: 'a.py' }, 'fa fa-file-o', null, false],
  [
    'a program by its name',
    { fileName: 'main.PY', mimetype: 'application/octet-stream' },
    'fa fa-file-o',
    'code',
    false,
  ],
  [
    'markdown by its name',
    { fileName: 'a.md', mimetype: 'application/octet-stream' },
    'fa fa-file-o',
    'markdown',
    false,
  ],
  ['values', { id: 1, mimetype: 'text/csv' }, 'fa fa-file-text-o', 'csv', false],
  ['a picture without a thumbnail', { id: 1, mimetype: 'image/bmp' }, 'fa fa-file-image-o', 'image', false],
])('%s', (_case, file, icon, mode, hasThumbnail) => {
  expect([kinds.getIconForFile(file), kinds.getPreviewMode(file), kinds.hasThumbnail(file)]).toEqual([
    icon,
    mode,
    hasThumbnail,
  ])
})

// One word in three encodings, with each character of the string standing for one byte. The ü is
// c3 bc in UTF-8, fc in a western code page, and fc 00 in UTF-16, where ff fe at the start tells
// the order of the bytes.
test.each([
  ['Unicode', 'Gr\u00c3\u00bc\u00c3\u009fe'],
  ['a spreadsheet', 'Gr\u00fc\u00dfe'],
  ['an editor of Windows', '\u00ff\u00feG\0r\0\u00fc\0\u00df\0e\0'],
])('a text out of %s keeps its letters', async (_program, bytes) => {
  const file = new Blob([Uint8Array.from(bytes, byte => byte.charCodeAt(0))])
  expect(await readFileAsText(file)).toBe('Grüße')
})

// The language of the reader is a hint and not the answer. The same four bytes must give the
// Korean word to readers of Korean and of Spanish, and "Müller" must survive a reader of Russian.
test.each([
  ['Japanese', 'en', [0x5c, 0x35, 0x2c, 0x83, 0x4a, 0x83, 0x69], '¥5,カナ'],
  ["Japanese bank's", 'ja', [0x90, 0x55, 0x8d, 0x9e, 0x20, 0xb3, 0xc4, 0xde, 0xdd], '振込 ｳﾄﾞﾝ'],
  ['Korean', 'ko', [0xc0, 0xcc, 0xb8, 0xa7], '이름'],
  ['Chinese', 'zh', [0xa9, 0x6d, 0xa6, 0x57], '姓名'],
  ['Korean', 'es', [0xc0, 0xcc, 0xb8, 0xa7], '이름'],
  ['Taiwanese', 'es', [0xa9, 0x6d, 0xa6, 0x57], '姓名'],
  ['Chinese', 'de', [0xd0, 0xd5, 0xc3, 0xfb], '姓名'],
  ['Russian', 'en', [0xc8, 0xec, 0xff], 'Имя'],
  ['Czech', 'en', [0x50, 0xf8, 0xed, 0x62, 0x72, 0x61, 0x6d, 0x20, 0x4b, 0xe8], 'Příbram Kč'],
  ['Polish', 'de', [0x7a, 0xb3, 0x6f, 0x74, 0x79], 'złoty'],
  ['Danish', 'en', [0x62, 0xf8, 0x6e, 0x6e, 0x65], 'bønne'],
  ['western', 'ru', [0x4d, 0xfc, 0x6c, 0x6c, 0x65, 0x72], 'Müller'],
])('a table out of a %s spreadsheet can be read by somebody who reads %s', async (_language, reads, bytes, text) => {
  // The tag carries a region, so it never equals the bare code of a language.
  const languages = vi.spyOn(navigator, 'languages', 'get').mockReturnValue([`${reads}-XX`])
  // Registered before the expectation, so the real languages return even when that fails and later
  // cases are not misled.
  onTestFinished(() => languages.mockRestore())
  expect(await readFileAsText(new Blob([Uint8Array.from(bytes)]))).toBe(text)
})

test('names, sizes and types as people and systems take them', () => {
  // Spaces at the ends go first; then every refused character becomes an underscore of its own.
  // Colon and space after "Q3" therefore give two.
  expect(kinds.normalizeFileName('  Q3: plan/final?.pdf ')).toBe('Q3__plan_final_.pdf')
  // The ".2" of a version is no ending, so ".docx" is added. An ending that was typed stays, and a
  // blank name does not turn into a bare ".docx".
  expect(['Signed v1.2', 'signed.pdf', ' '].map(typed => renameFile('Draft.docx', typed))).toEqual([
    'Signed_v1.2.docx',
    'signed.pdf',
    '',
  ])
  // Full names and bare extensions both work, in any case and with spaces around them. "webm" is
  // not in the table.
  expect(['Report.DOCX', 'SVG', 'webm', ' Notes.TXT'].map(kinds.fileExtensionToMimetype)).toEqual([
    'application/msword',
    'image/svg',
    undefined,
    'text/plain',
  ])
  // A size of 0 is left out like a missing one, together with its separator.
  expect(kinds.getFileInfoString({ size: 0, userDisplayName: 'Mara' })).toBe('Mara')
  expect(kinds.getFileInfoString({ size: 1_234_567, created_at: 'today' })).toBe('1.2 megabyte · today')
  expect(kindsOf(true).getPreviewMode({ mimetype: 'application/pdf' })).toBeNull()
  // The large picture shrinks to a fifth on both sides. The small one is not blown up, and without
  // a picture there are no dimensions.
  expect([{ width: 1000, height: 500 }, { width: 100, height: 50 }, null].map(thumbnailDimensions)).toEqual([
    { width: 200, height: 100 },
    { width: 100, height: 50 },
    {},
  ])
})

test('addresses ask for the pixels of this screen, and a link has no thumbnail to ask for', async () => {
  // With 1.5 pixels of the screen to one of the page, 33 becomes 49.5 and is asked for as 50; 40
  // and 30 become 60 and 45.
  vi.stubGlobal('devicePixelRatio', 1.5)
  const fetch = vi.fn()
  const urls = { fileUrl: ({ fileShortId }: { fileShortId: string }) => `/files/${fileShortId}` }
  const transfers = makeTransfers({ TavrikUrlService: urls, HttpService: { fetch }, DesktopShell: {} } as never)
  const addressOf = (size: object) => transfers.imageUrl({ fileShortId: 'a', ...size })
  expect([addressOf({}), addressOf({ width: 33 }), addressOf({ height: 30, width: 40 })]).toEqual([
    '/files/a',
    '/files/a/convert?w=50',
    '/files/a/convert?w=60&h=45',
  ])
  // Id and type would do for a thumbnail. The provider alone rules it out, and that before a
  // request is sent.
  const link = { id: 1, provider: 'Dropbox', mimetype: 'image/png' }
  await expect(transfers.downloadFileThumbnailAsBlob(link)).rejects.toThrow('No thumbnail available.')
  expect(fetch).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
})

test('a phone keeps a file that it has fetched, and opens it with another app', async () => {
  const { shell } = makeVirtualDevice()
  const fetch = vi.fn(async () => new Response('ab'))
  const open = vi.fn()
  const error = vi.fn()
  const { downloadFile } = makeTransfers({
    TavrikUrlService: { fileUrl: () => '/files/f' },
    HttpService: { fetch },
    DesktopShell: {},
    DeviceShell: { ...shell, files: { ...shell.files, open } },
    ToastService: { error },
  } as never)
  const download = () => downloadFile({ shortId: 'f', fileName: 'a/b.pages' } as never).promise
  // Fails the first request only. That attempt shows one error and opens nothing; the second
  // fetches and opens; the third opens the kept copy without fetching.
  fetch.mockRejectedValueOnce(new Error('offline'))
  await download()
  expect([error.mock.calls.length, open.mock.calls.length]).toEqual([1, 0])
  await download()
  await download()
  // This name would lead out of the folder, so a plain one takes its place. It is not kept yet,
  // which makes the third request.
  await downloadFile({ shortId: 'f', fileName: '..' } as never).promise
  expect([fetch.mock.calls.length, open.mock.calls]).toEqual([
    3,
    ['a_b.pages', 'a_b.pages', 'tavrik'].map(name => [`memory:/cache/f/${name}`, 'application/octet-stream']),
  ])
})

test('an archive gives its files with their types, without what systems leave in it', async () => {
  const names = [
    'report.pdf',
    '__MACOSX/._report.pdf',
    'docs/.DS_Store',
    'docs/readme.txt',
    'data.bin',
    'LICENSE',
    'empty/',
  ]
  // Only the folder is empty. The leftovers of systems hold a letter like the rest, so the filter
  // by size lets them through and `unzip` itself has to drop them.
  const archive = zipSync(Object.fromEntries(names.map(name => [name, strToU8(name.endsWith('/') ? '' : 'ä')])))
  const file = new Blob([archive as Uint8Array<ArrayBuffer>])
  const found = await TavrikZipService.unzip({ file, filter: ({ size }) => size > 0, parseAsBlob: true })
  expect([...found].map(([name, { type }]) => `${name} ${type}`)).toEqual([
    'report.pdf application/pdf',
    'docs/readme.txt text/plain',
    'data.bin application/octet-stream',
    'LICENSE application/octet-stream',
  ])
  // Nested objects become folders in the path. Without `parseAsBlob` the content comes back as
  // text.
  const packed = await TavrikZipService.zipAsync({ Files: { Entries: { 'a.txt': strToU8('ä') } } })
  expect([...(await TavrikZipService.unzip({ file: packed, filter: ({ size }) => size > 0 }))]).toEqual([
    ['Files/Entries/a.txt', 'ä'],
  ])
  // Bytes that are no archive must reject, and not pass for an empty one.
  await expect(TavrikZipService.unzip({ file: new Blob(['no archive']), filter: () => true })).rejects.toThrow()
})

test('stepping goes round, and nowhere from a file that does not stand among them', () => {
  const files = [1, 2, 3].map(id => ({ id })) as never[]
  // From 3 the next is 1, and from 1 the previous is 3. File 7 is not in the list, and a single
  // file has no neighbour, not even itself.
  const step = (from: number, by: 1 | -1) => fileBeside(files, { id: from } as never, by)?.id
  expect([step(3, 1), step(1, -1), step(7, 1), fileBeside(files.slice(0, 1), files[0], 1)]).toEqual([
    1,
    3,
    undefined,
    undefined,
  ])
})

/**
 * Cells come as a table with styles in the head and without the namespace of the office markup
 * below, so they need a sign of their own.
 */
const sheet = '<head><style>td {}</style></head><table><tr><td>Cups</td></tr></table>'
test('pasted files reach who asks for them, but not the picture that programs add to copied words or cells', async () => {
  pageServices()
  const onFilesPasted = makePastedFiles()
  const take = vi.fn()
  // Tells whether the paste was taken. The event must be cancelable for that, and its handlers
  // have run by the time `dispatchEvent` returns. The picture is there each time; only the markup
  // beside it changes.
  const paste = (html = '') => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['a'], 'a.png', { type: 'image/png' }))
    clipboardData.setData('text/html', html)
    const event = new ClipboardEvent('paste', { clipboardData, cancelable: true })
    document.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(paste()).toBe(false)
  const stop = onFilesPasted(take)
  const office = '<html xmlns:o="urn:schemas-microsoft-com:office:office">'
  // A lone image in the markup is a copied picture and is taken. Beside words or cells the picture
  // is a by-product, and the usual paste goes ahead.
  expect([paste(), paste('<img src="/a.png">'), paste(office), paste(sheet)]).toEqual([true, true, false, false])
  stop()
  // The count is still 2: nothing arrives after `stop`.
  expect([paste(), take.mock.calls.length, await readFileAsBase64(new Blob(['ab']))]).toEqual([false, 2, 'YWI='])
})
