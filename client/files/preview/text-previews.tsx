/** Texts and documents of word processors. */
import { Html } from '#client/core'
import { TavrikWordService } from '../office/word-service'
import { readFileAsText } from '../read-files'
import { Page, ReadBlob } from './page'

const readDocument = async (blob: Blob): Promise<string> =>
  (await TavrikWordService.convertToHtml({ arrayBuffer: await blob.arrayBuffer() })).value

interface BlobProps {
  blob: Blob
}

export const TextPreview = ({ blob }: BlobProps) => (
  <Page>
    <ReadBlob blob={blob} read={readFileAsText}>
      {words => (
        <pre class="tavrik-file-content__text" dir="auto">
          {words}
        </pre>
      )}
    </ReadBlob>
  </Page>
)

export const WordPreview = ({ blob }: BlobProps) => (
  <Page>
    <ReadBlob blob={blob} read={readDocument}>
      {html => <Html class="tavrik-file-content__document ui-prose" html={html} />}
    </ReadBlob>
  </Page>
)
