/*
 * Tests the upload parts together in a real browser page: which sources are offered, which typed
 * text counts as an address, how files travel from input, drop, paste and source to the callback,
 * and how the upload service stores them. Each test that needs services calls `start`, which
 * builds a fresh application and takes replacements for single services. Events are sent to the
 * page's own elements, and results are read from callbacks, visible toasts and the arguments given
 * to the store.
 */
import '../styles/layers.css'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, type DeviceShell, directive, setTexts } from '#client/core'
import { texts, withKit } from '../../catalogue/testing'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { rulesOf, type UploadConditions } from './accept'
import { fileDragAndDrop } from './file-drop'
import { FilesSelect } from './files-select'
import { type FileLink, webAddressOf } from './selected-file'
import { sourcesOf } from './sources'

const picture = new File(['x'], 'a.png', { type: 'image/png' })
const notes = new File(['x'], 'b.txt', { type: 'text/plain' })
/**
 * No content and no type: this is how a folder arrives in the drop below.
 */
const folder = new File([], 'Folder')
const link: FileLink = {
  fileUrl: 'https://example.com/plan.pdf',
  fileName: 'example.com/plan.pdf',
  size: null,
  provider: 'Link',
}

/**
 * Services in `provided` are registered under their key, so a test names only what it replaces.
 * Toasts are dismissed when the test ends, so they do not stay for the next one.
 */
function start(provided: object = {}) {
  setTexts(texts)
  const application = pageServices()
  for (const [name, service] of Object.entries(provided)) application.provide(name as never, service as never)
  const store = (provided as { TavrikStore?: never }).TavrikStore
  withDialogs(withKit(application)).provide('TavrikStore', store as never)
  const { toasts$ } = application.get('ToastService')
  onTestFinished(() => void toasts$.getValue().map(toast => toast.dismiss()))
  return {
    application,
    scope: applicationScope(application),
    toasts: () => toasts$.getValue().map(({ title }) => title),
  }
}
function carrying(files: File[], html?: string): DataTransfer {
  const transfer = new DataTransfer()
  for (const file of files) transfer.items.add(file)
  if (html) transfer.setData('text/html', html)
  return transfer
}
/**
 * Bubbling lets an outer place hear what happens on an inner element. `relatedTarget` is the
 * element the pointer comes from on entering, or goes to on leaving.
 */
const drag = (type: string, target: Element, files: File[], relatedTarget?: Element) =>
  target.dispatchEvent(
    new DragEvent(type, { dataTransfer: carrying(files), relatedTarget, bubbles: true, cancelable: true }),
  )
/**
 * Compares the whole text of the button. The cast hides that the result may be `undefined`, which
 * the polling for "Save" relies on.
 */
const row = (title: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === title) as HTMLElement

/**
 * While the sources are listed, `ofDevice` only asks whether `choose` and `captureVideo` exist, so
 * empty methods are enough.
 */
const phone = {
  platform: 'ios',
  files: { choose() {} },
  media: { captureVideo() {} },
  audio: { record() {} },
  onBackButton: () => () => {},
} as unknown as DeviceShell
/**
 * No script is found at this address. That is enough to list Dropbox, and it makes picking from it
 * fail in a later test.
 */
const dropbox = { filePickers: { dropbox: { scriptUrl: '/nothing-here.js', appKey: 'key' } } }

// In the phone rows Dropbox stays out although it is configured, and without `media` every source
// of the device itself goes. The PDF row shows that `accept` may hold spaces and capitals.
test.each<[string, UploadConditions, object, string[]]>([
  ['a browser', {}, { globals: dropbox }, ['Dropbox', 'Enter link', 'Record audio']],
  ['a browser, for pictures', { imageOnly: true }, { globals: dropbox }, []],
  [
    'the phone app',
    {},
    { DeviceShell: phone, globals: dropbox },
    ['Photo library', 'Take photo', 'Record video', 'Choose file', 'Enter link', 'Record audio'],
  ],
  [
    'the phone app, for pictures and PDF',
    { accept: 'image/*, Application/PDF' },
    { DeviceShell: phone },
    ['Photo library', 'Take photo', 'Choose file'],
  ],
  [
    'the phone app without its files',
    {},
    { DeviceShell: { ...phone, media: undefined } },
    ['Enter link', 'Record audio'],
  ],
])('the sources in %s', (_, wanted, provided, titles) => {
  expect(
    sourcesOf(start(provided).scope, rulesOf({ ...wanted, allowDrawings: false })).map(({ title }) => title()),
  ).toEqual(titles)
})

test.each([
  ['example.com:8080/a', 'https://example.com:8080/a'],
  ['HTTP://example.com/a b', 'HTTP://example.com/a b'],
  ['javascript:alert(1)', undefined],
  ['data:text/html,x', undefined],
  ['two words', undefined],
])('typed "%s" is the address %s', (typed, address) => expect(webAddressOf(typed)).toBe(address))

test('chosen, dropped and pasted files go one way, and what is refused is told', async () => {
  const { scope, toasts } = start()
  const onFiles = vi.fn()
  const page = show(
    <FilesSelect accept="image/*" onFilesSelected={files => onFiles(files.map(file => (file as File).name))} />,
    scope,
  )
  const [zone, input] = [page.firstElementChild, page.querySelector('input')] as [Element, Element]
  await painted()
  await drawn()
  // Choosing the same file again must be heard again, though the input would hold the same value.
  for (const _ of ['once', 'and the same again']) await userEvent.upload(input, picture)
  drag('drop', zone, [folder, picture, notes])
  drag('drop', zone, [notes])
  // The second paste carries Office markup beside the picture and must not count as a pasted file.
  for (const html of [undefined, '<html xmlns:o="urn:schemas-microsoft-com:office:office">']) {
    document.body.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData: carrying([picture], html), bubbles: true }),
    )
  }
  // Four calls: two from the input, one from the mixed drop and one from the plain paste. The drop
  // of `notes` alone and the Office paste add none.
  expect(onFiles.mock.calls.flat()).toEqual(Array(4).fill(['a.png']))
  expect(toasts().sort()).toEqual(['File was not accepted.', 'Some files were left out'])
})

test('a link is taken once it is a web address, a recording once it is saved, and a source that breaks says so', async () => {
  const { scope, toasts } = start({ globals: dropbox })
  // A real audio stream without a device or a permission prompt, so the recorder has something to
  // record.
  const microphone = new AudioContext().createMediaStreamDestination().stream
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValueOnce(microphone)
  const onFiles = vi.fn()
  show(<FilesSelect onFilesSelected={onFiles} />, scope)
  await userEvent.click(row('Enter link'))
  await expect.poll(() => document.activeElement?.localName).toBe('input')
  // The refused address leaves the dialog open and its field marked invalid, so the next lines can
  // correct it in place.
  await userEvent.keyboard('javascript:x{Enter}')
  await expect.poll(() => document.activeElement?.ariaInvalid).toBe('true')
  await userEvent.fill(document.activeElement as Element, ` ${link.fileName} `)
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onFiles.mock.calls).toEqual([[[link]]])

  await userEvent.click(row('Record audio'))
  await expect.poll(() => row('Save')).toBeDefined()
  await userEvent.click(row('Save'))
  await expect.poll(() => onFiles.mock.lastCall?.[0][0].name).toBe('recording.weba')
  // Saving must also end the track, or the microphone would stay in use.
  expect(microphone.getTracks().map(({ readyState }) => readyState)).toEqual(['ended'])

  await userEvent.click(row('Dropbox'))
  await expect.poll(toasts).toEqual(['“Dropbox” did not work'])
})

test('the overlay stays while files move inside the place, and the innermost place takes them', () => {
  const { scope } = start()
  const outer = vi.fn()
  const inner = vi.fn()
  const page = show(
    <div ref={directive(fileDragAndDrop(scope, outer, { addOverlay: true }))}>
      <p ref={directive(fileDragAndDrop(scope, inner))} />
    </div>,
    scope,
  )
  const [place, child] = [page.querySelector('div'), page.querySelector('p')] as [Element, Element]
  const overlays = () => document.querySelectorAll('.tavrik-file-drag-and-drop__overlay').length
  // The order is that of a browser: the child is entered before the place is left. The overlay
  // must outlast that leave, because the pointer is still inside. The first step carries no files
  // and shows nothing.
  const steps = [
    ['dragenter', place, []],
    ['dragenter', place, [notes]],
    ['dragenter', child, [notes], place],
    ['dragleave', place, [notes], child],
    ['drop', child, [notes]],
  ] as const
  const shown = steps.map(([type, target, files, other]) => {
    drag(type, target, [...files], other)
    return overlays()
  })
  expect(shown).toEqual([0, 1, 1, 1, 0])
  // The drop bubbles from the child to the outer place, yet only the inner callback may run.
  expect([outer.mock.calls.length, inner.mock.calls.length]).toEqual([0, 1])
})

test('an entry gets uploads through the queue and links through the server, and tells which records are these', async () => {
  // Grows with each dispatch, like a field on the server that others fill too.
  const held: object[] = []
  const dispatch = vi.fn(
    async ({ uuid, file, files }: { uuid?: string; file?: File; files?: object[] }, _options: object) => {
      // Each answer also holds a foreign record. After three dispatches there are six records, and
      // only a filter by the ids of each step finds the right three.
      held.push(...(files ?? [{ uuid, fileName: file?.name }]), { uuid: 'of somebody else' })
      return { field_filesData: [...held] }
    },
  )
  // Hands the payload through as the action, so `dispatch` can read ids and files from it
  // directly.
  const same = (payload: object) => payload
  const TavrikStore = {
    dispatch,
    entry: () => ({ uploadFile: same, addFiles: same }),
    workspace: () => ({ uploadFile: same }),
  }
  const ask = async (_: string, { files }: { files: object[] }) => files.map(file => ({ ...file, uuid: 'link' }))
  const { application, toasts } = start({ TavrikStore, HttpService: { ask } })
  const uploads = application.get('TavrikFileUploadService')
  const storing = uploads.uploadFilesForEntry({
    listId: 1,
    entryUUID: 'e',
    elementUUID: 'field',
    files: [picture, link, notes],
    returnUploadedFiles: true,
    showToast: true,
  })
  // Nothing is to come first that could get lost on its way, and the files with it.
  expect(dispatch).toHaveBeenCalledTimes(2)
  const stored = await storing
  // Uploads come before links, whatever the order given: the link stood second and ends last.
  expect(stored.map(({ fileName }) => fileName)).toEqual(['a.png', 'b.txt', link.fileName])
  // Two uploads and one adding of links. The link gets the low priority too because uploads go
  // beside it, and all wait for the server because records are wanted and no transaction is given.
  expect(dispatch.mock.calls.map(([, options]) => options)).toMatchObject(
    Array(3).fill({ priority: -1, waitForServerResponse: true }),
  )
  // The link is left out with a warning, and the one remaining file is still uploaded.
  expect(
    await uploads.uploadFilesForWorkspace({ workspaceId: 1, files: [link, notes], purpose: 'place' }),
  ).toHaveLength(1)
  // The upload toast of the entry is gone by now, so the warning stands alone.
  expect(toasts()).toEqual(['Links were left out'])
})
