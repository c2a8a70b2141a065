import { expect, test } from 'vitest'
import { openList } from '../lists/testing'

test('links are kept with their list: web addresses only, and only by those who may bring files', async () => {
  const { ask, list, field, share } = await openList()
  const request = 'POST lists/:listAllId/elements/:elementAllId/fileLinks'
  const at = { ...list, elementAllId: field('files').uuid }
  const link = { fileUrl: 'https://example.com/plan.pdf', fileName: 'Plan', provider: 'Link' }
  expect(await ask(request, { files: [{ ...link, isPublic: true }] }, at)).toMatchObject([
    { ...link, size: null, listId: list.listAllId },
  ])

  const refused = [
    await ask(request, { files: [{ ...link, fileUrl: 'javascript:alert(1)' }] }, at),
    await ask(request, { files: [{ ...link, provider: null }] }, at),
    await ask(request, { files: [link] }, { ...at, elementAllId: field('title').uuid }),
    await (await share('amira', 'readOnlyListUser')).ask(request, { files: [link] }, at),
  ]
  for (const answer of refused) expect(answer).toHaveProperty('error.code')
})
