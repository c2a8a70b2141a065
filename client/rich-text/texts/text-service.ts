/** `TextfieldControlService`: the texts of entries are plain, HTML or markdown, and each can become any other. */
import { type Needs, replaceUrlsWithLinks, text } from '#client/core'
import { textTypes } from '#shared/constants/data-model/fields'
import { htmlToText } from './html-to-text'

const { PLAIN, HTML, MARKDOWN } = textTypes
export type TextType = (typeof textTypes)[keyof typeof textTypes]

export interface TextTypeOption {
  type: TextType
  displayString: string
}

export interface TextfieldControlService {
  /** Rejects for a type that there is not. HTML that comes out is as safe as what came in: show it by `<Html>` or `<RichText>`. */
  convertRichText(
    text: string | Element | null | undefined,
    currentType: TextType,
    toType: TextType,
    keepLinebreaks?: boolean,
  ): Promise<string>
  /** Markdown without any tag, such as for a clipboard. */
  convertHtmlToPureMarkdown(html: string): Promise<string>
  getTextTypeOptions(): TextTypeOption[]
  /** For `<Html>`. A text without a type is plain. */
  renderTextAsHTML(given: { text: unknown; textType?: TextType | null }): Promise<string>
}

declare module '#client/core' {
  interface Services {
    TextfieldControlService: TextfieldControlService
  }
}

const lineEnd = /\r\n|\r|\n/g
const lineBreakTag = /<br\s*\/?>/gi
const isTextType = (type: unknown): type is TextType => Object.values<unknown>(textTypes).includes(type)

export function makeTextfieldControlService({ TavrikUrlService }: Needs<'TavrikUrlService'>): TextfieldControlService {
  let renderer: Promise<(markdown: string) => Promise<string>> | undefined
  const renderMarkdown = async (markdown: string): Promise<string> => {
    renderer ??= import('../markdown/render-markdown').then(({ makeRenderMarkdown }) =>
      makeRenderMarkdown(TavrikUrlService),
    )
    return (await renderer)(markdown)
  }
  const writeMarkdown = async (html: string): Promise<string> =>
    (await import('../markdown/html-to-markdown')).convertHtmlToMarkdown(html)

  const conversions: Record<string, (text: string, keepLinebreaks: boolean) => string | Promise<string>> = {
    [`${HTML} ${PLAIN}`]: (html, keepLinebreaks) => htmlToText(html, { keepLinebreaks }),
    [`${PLAIN} ${HTML}`]: (plain, keepLinebreaks) => (keepLinebreaks ? plain.replace(lineEnd, '<br>') : plain),
    [`${MARKDOWN} ${HTML}`]: async (markdown, keepLinebreaks) => {
      const html = await renderMarkdown(markdown)
      return keepLinebreaks ? html : html.replace(lineBreakTag, ' ')
    },
    [`${MARKDOWN} ${PLAIN}`]: async (markdown, keepLinebreaks) =>
      htmlToText(await renderMarkdown(markdown), { keepLinebreaks }).replace(/\n$/, ''),
    [`${HTML} ${MARKDOWN}`]: (html, keepLinebreaks) =>
      writeMarkdown(keepLinebreaks ? html : html.replace(lineBreakTag, ' ')),
    [`${PLAIN} ${MARKDOWN}`]: (plain, keepLinebreaks) => (keepLinebreaks ? plain : plain.replace(lineEnd, ' ')),
  }

  async function convertRichText(
    given: string | Element | null | undefined,
    currentType: TextType,
    toType: TextType,
    keepLinebreaks = true,
  ) {
    if (!isTextType(currentType) || !isTextType(toType))
      throw new Error('Cannot convert text. Editortype is missing or incorrect.')
    const source = given instanceof Element ? given.innerHTML : given
    return source ? (conversions[`${currentType} ${toType}`]?.(source, keepLinebreaks) ?? source) : ''
  }

  return {
    convertRichText,
    async convertHtmlToPureMarkdown(html) {
      const { body } = new DOMParser().parseFromString(html, 'text/html')
      // With links in its cells a table would stay HTML, and lose its columns together with its tags.
      for (const link of body.querySelectorAll('table a')) link.replaceWith(...link.childNodes)
      // Line breaks that are still tags stand in cells, where a new line would end the row.
      const markdown = (await writeMarkdown(body.innerHTML)).replace(lineBreakTag, ' ')
      return htmlToText(markdown, { keepLinebreaks: true }).trim()
    },
    getTextTypeOptions: () => [
      { type: PLAIN, displayString: text('RICH_TEXT_EDITOR.EDITOR_TYPES.PLAIN') },
      { type: HTML, displayString: text('RICH_TEXT_EDITOR.EDITOR_TYPES.HTML') },
      { type: MARKDOWN, displayString: text('RICH_TEXT_EDITOR.EDITOR_TYPES.MARKDOWN') },
    ],
    async renderTextAsHTML({ text: source, textType }) {
      if (typeof source !== 'string' || source === '') return ''
      if (textType === MARKDOWN) return renderMarkdown(source)
      return textType === HTML
        ? source
        : replaceUrlsWithLinks(source, { getAttributesForLink: TavrikUrlService.getAttributesForLink })
    },
  }
}
