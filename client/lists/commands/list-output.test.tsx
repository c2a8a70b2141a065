import { expect, test } from 'vitest'
import type { SimpleExport } from '#contract/list-exchange'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('a list is printed with the letters that only the device has', async () => {
  const list = aList({ id: 1, name: 'Calls' })
  const { application } = await openTestPage({ lists: [list] })
  const asked: string[] = []
  let title = 'Call the supplier'
  application.get('HttpService').fetch = async address => {
    asked.push(address)
    return Response.json({ name: 'Calls', entries: [{ title, fields: [], checklists: [] }] } satisfies SimpleExport)
  }
  const printed: { blob: Blob; filename: string }[] = []
  application.get('TavrikFileService').printBlob = async file => {
    printed.push(file)
    return null
  }
  const print = async () => {
    expect(await application.get('ListActionsService').print({ list })).toBe(true)
    return printed.at(-1)?.blob.text()
  }
  expect(await print()).toMatch(/^%PDF(?!.*\/Subtype \/Image)/s)
  title = 'اتصل بالمورد'
  expect(await print()).toMatch(/^%PDF.*\/Subtype \/Image/s)
  expect(printed.at(-1)?.filename).toBe('Calls.pdf')
  expect(asked.at(-1)).toMatch(/^\/api\/v1\/lists\/1\/simple-export\?/)
})
