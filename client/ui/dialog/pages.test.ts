import { expect, test, vi } from 'vitest'
import { peek, Scope } from '#client/core'
import { type DialogOptions, defineDialog } from './dialog'
import { fillOptions, OpenDialog } from './open-dialog'
import { DialogPages } from './pages'

const Page = defineDialog('page', () => () => null)
const aDialog = (options: DialogOptions = {}) => new OpenDialog(Page, {}, fillOptions(options))

/** The base page, and those that join it one after the other. Each tells how it ended. */
async function open(...all: DialogOptions[]) {
  const dialogs = all.map(aDialog)
  const ends: string[] = []
  for (const [index, { result }] of dialogs.entries()) {
    result.then(
      value => ends.push(`${index} answers ${value}`),
      reason => ends.push(`${index} leaves: ${reason}`),
    )
  }
  const onLastClosed = vi.fn()
  const pages = new DialogPages(new Scope('test'), dialogs[0] as OpenDialog, onLastClosed)
  for (const dialog of dialogs.slice(1)) await pages.join(dialog)
  const settled = () => new Promise(resolve => setTimeout(resolve, 5))
  return {
    pages,
    dialogs: dialogs as [OpenDialog, OpenDialog, OpenDialog],
    ends,
    onLastClosed,
    settled,
    shown: () => peek(pages.allDialogs$).map(page => dialogs.indexOf(page)),
  }
}

test('closing a page closes those above it first, from the top down and for the same reason', async () => {
  const { pages, dialogs, ends, onLastClosed, settled } = await open({}, {}, {})
  await pages.submit(dialogs[0], 'why')
  await settled()
  expect(ends).toEqual(['2 leaves: why', '1 leaves: why', '0 answers null'])
  expect(onLastClosed).toHaveBeenCalledExactlyOnceWith(dialogs, 'why')
})

test('a page that stays open keeps the ones below it; those above are gone', async () => {
  const { pages, dialogs, ends, shown, settled } = await open({}, {}, {})
  dialogs[1].closeHandler = () => {}
  await pages.cancel(dialogs[0], 'why')
  await settled()
  expect(ends).toEqual(['2 leaves: why'])
  expect(shown()).toEqual([0, 1])
})

test('while a close handler takes its time nothing else is asked, and one that fails can be asked again', async () => {
  const { pages, dialogs, ends } = await open({})
  const handler = vi.fn(async () => {
    await Promise.resolve()
    throw new Error('not saved')
  })
  dialogs[0].closeHandler = handler
  const first = pages.submit(dialogs[0])
  await pages.cancel(dialogs[0], 'escape')
  await expect(first).rejects.toThrow('not saved')
  expect(handler).toHaveBeenCalledOnce()
  await pages.submit(dialogs[0]).catch(() => {})
  expect(handler).toHaveBeenCalledTimes(2)
  expect(ends).toEqual([])
})

test('whoever waits for a page can close the one below it with what it answers', async () => {
  const { pages, dialogs, ends, settled } = await open({}, {})
  dialogs[1].closeHandler = async ({ resolve }) => {
    resolve('picked')
    await settled()
  }
  const passOn = dialogs[1].result.then(() => pages.submit(dialogs[0]))
  void pages.submit(dialogs[1])
  await passOn
  expect(ends).toEqual(['1 answers picked', '0 answers null'])
})

test('the last page of a wizard answers for all, and they go at once', async () => {
  const { pages, dialogs, ends, onLastClosed, settled } = await open({}, {}, { isWizard: true })
  dialogs[2].closeHandler = ({ resolve }) => resolve('made')
  await pages.submit(dialogs[2])
  await settled()
  expect(ends.sort()).toEqual(['0 answers made', '1 answers made', '2 answers made'])
  await expect.poll(() => onLastClosed).toHaveBeenCalledOnce()
})

test('details give way to others once they are saved, and take the master along when they are left', async () => {
  const { pages, dialogs, ends, shown, onLastClosed, settled } = await open(
    { useAsMaster: true },
    { useAsDetails: true },
  )
  let save = () => {}
  dialogs[1].closeHandler = ({ resolve, reasonToClose }) =>
    new Promise<void>(done => {
      save = () => {
        resolve(reasonToClose)
        done()
      }
    })
  const next = aDialog({ useAsDetails: true })
  const joining = pages.join(next)
  await settled()
  expect(shown()).toEqual([0, 1])
  save()
  await joining
  await settled()
  expect(ends).toEqual(['1 answers replaced details dialogs'])
  expect(peek(pages.detailsDialogs$)).toEqual([next])

  await pages.cancel(next, 'escape')
  await settled()
  expect(ends.at(-1)).toBe('0 leaves: escape')
  expect(onLastClosed).toHaveBeenCalledOnce()
})

test('a master that comes later is put first, and a recycled dialog takes the place of all', async () => {
  const { pages, dialogs, ends, shown, settled } = await open({}, { useAsMaster: true })
  expect(peek(pages.masterDialog$)).toBe(dialogs[1])
  expect(shown()).toEqual([1, 0])
  const next = aDialog()
  await pages.replaceAll(next)
  await settled()
  expect(peek(pages.allDialogs$)).toEqual([next])
  expect(ends).toEqual(['0 leaves: recycle', '1 leaves: recycle'])
})
