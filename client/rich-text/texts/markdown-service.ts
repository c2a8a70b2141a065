/** `MarkdownService`: files, pictures and copied cells as markdown. */
import { type Needs, text } from '#client/core'
import { dataURItoBlob, getFileFromBlob } from '#client/files'
import type { StoredFile } from '#contract/files'
import { mimetypeIs } from '#shared/files/mimetypes'
import { findMarkdown, isCopiedText, leaveOrigin } from '../clipboard'

type InlineFile = Pick<StoredFile, 'id' | 'shortId' | 'fileName' | 'mimetype' | 'listId'>

export interface MarkdownService {
  /** A picture shows itself, any other file its badge. */
  getMarkdownForInlineFile(given: { file: InlineFile }): string
  /** Stores the pictures that a pasted text holds, and names them by their addresses. One that can't be stored leaves a sentence. */
  uploadAndReplaceInlinedImages(given: {
    text: string
    uploadFile: (file: File) => Promise<InlineFile>
  }): Promise<string>
  /** With the formats of a text of ours. Copied cells become a table. */
  extractMarkdownFromClipboard(clipboardData: DataTransfer): Promise<string>
}

declare module '#client/core' {
  interface Services {
    MarkdownService: MarkdownService
  }
}

const inlinedImage = /!\[([^\]]*)\]\((data:image\/[^;,)\s]+;base64,[^)\s]+)(?:\s+"[^"]*")?\)/gi
/** In alternative texts, which end with a bracket. */
const escapeBrackets = (words: string): string => words.replace(/[\\[\]]/g, '\\$&')

export function makeMarkdownService(
  needed: Needs<'TavrikUrlService' | 'TavrikFileService' | 'TextfieldControlService' | 'TavrikEmbedRenderService'>,
): MarkdownService {
  const { TavrikUrlService, TavrikFileService, TextfieldControlService, TavrikEmbedRenderService } = needed

  function getMarkdownForInlineFile({ file }: { file: InlineFile }): string {
    const { id, shortId, listId, fileName, mimetype } = file
    if (mimetypeIs.image(mimetype)) {
      return `![${escapeBrackets(fileName ?? '')}](${TavrikFileService.imageUrl({ fileShortId: shortId, listId, relative: true })})`
    }
    return TavrikEmbedRenderService.buildTavrikInlineAnchorHTML({
      url: TavrikUrlService.fileUrl({ fileId: id, listId }),
      text: fileName,
    })
  }

  return {
    getMarkdownForInlineFile,
    async uploadAndReplaceInlinedImages({ text: source, uploadFile }) {
      let replaced = source
      // From the last to the first, so that the places of the others hold.
      for (const { 0: whole, 1: alt, 2: address = '', index } of [...source.matchAll(inlinedImage)].reverse()) {
        const name = alt || 'Image'
        const markdown = await storeImage(address, name).catch(error => {
          console.error('File upload failed.', error)
          return `_${text('STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED', { file: name })}_`
        })
        replaced = replaced.slice(0, index) + markdown + replaced.slice(index + whole.length)
      }
      return replaced

      async function storeImage(address: string, name: string): Promise<string> {
        const file = getFileFromBlob({ blob: dataURItoBlob(address), name })
        return getMarkdownForInlineFile({ file: await uploadFile(file) })
      }
    },
    async extractMarkdownFromClipboard(clipboardData) {
      const html = clipboardData.getData('text/html')
      const markdown = findMarkdown(clipboardData)
      if (markdown !== undefined) return markdown
      return isCopiedText(html)
        ? TextfieldControlService.convertRichText(leaveOrigin(html), 'html', 'markdown')
        : TextfieldControlService.convertHtmlToPureMarkdown(html)
    },
  }
}
