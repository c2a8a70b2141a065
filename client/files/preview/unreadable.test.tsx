import { expect, test } from 'vitest'
import { openTestPage } from '../../testing'
import { FileContent } from './file-content'

test.for([
  ['a picture in the format of another device', 'beach.heic', 'image/heic'],
  ['a protected sheet', 'wages.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
])('%s can be downloaded where it can’t be shown', async ([, fileName, mimetype]) => {
  const { show } = await openTestPage()
  const blob = new Blob(['not for this browser'], { type: mimetype })
  const page = show(
    <FileContent blob={blob} file={{ fileName, mimetype }} action={<button type="button">Get</button>} />,
  )
  await expect.poll(() => page.querySelector('[role=alert] button')?.textContent).toBe('Get')
})
