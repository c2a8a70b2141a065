/** Texts and documents of word processors. */
import { Html } from '#client/core'
import { TavrikWordService } from '../office/word-service'
import { readFileAsText } from '../read-files'
import { type BlobPreviewProps, Page, ReadBlob } from './page'

const readDocument = async (blob: Blob): Promise<string> =>
  (await TavrikWordService.convertToHtml({ arrayBuffer: await blob.arrayBuffer() })).value

export const TextPreview = ({ blob, action }: BlobPreviewProps) => (
  <Page>
    <ReadBlob blob={blob} action={action} read={readFileAsText}>
      {words => (
        <pre class="tavrik-file-content__text" dir="auto">
          {words}
        </pre>
      )}
    </ReadBlob>
  </Page>
)

export const WordPreview = ({ blob, action }: BlobPreviewProps) => (
  <Page>
    <ReadBlob blob={blob} action={action} read={readDocument}>
      {html => <Html class="tavrik-file-content__document ui-prose" html={html} />}
    </ReadBlob>
  </Page>
)
