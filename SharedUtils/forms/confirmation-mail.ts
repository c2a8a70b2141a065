/**
 * The mail that tells of a submission. Title and text hold places such as `{{FormSummary}}`, or the title of a question
 * for its answer. Preview and mail are written by the same function, which escapes whatever it fills in.
 */
import { escape as escapeForHtml } from 'es-toolkit'
import type { MailTemplate } from './pages'

export const places = {
  title: 'SuccessPageTitle',
  content: 'SuccessPageContent',
  summary: 'FormSummary',
} as const

export const usualMailTemplate: MailTemplate = {
  title: `{{${places.title}}}`,
  text: `{{${places.content}}}\n\n{{${places.summary}}}`,
  textType: 'markdown',
}
export const readMailTemplate = (stored: Partial<MailTemplate> | null | undefined): MailTemplate => ({
  ...usualMailTemplate,
  ...stored,
})

/** Blanks around the name are part of it here: to look for them apart, thousands of them would take hours. */
const placePattern = /\{\{([^{}]{1,600})\}\}/g
/** Markdown and HTML write some characters of a title otherwise. */
const readTitle = (written: string) =>
  written
    .replace(/<[^<>]*>/g, '')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&#39;/g, "'")
    .replace(/&amp;/g, '&')

interface Filling {
  /** Markup, for the text. */
  html: string
  /** For the title. */
  plain: string
}
export interface MailContents {
  /** Nobody knows a form by its thanks alone: it stands before them where the mail has no title of its own. */
  formTitle?: string
  successTitle: string
  /** Markup already. */
  successHtml: string
  summary: Filling
  /** By the titles of the questions. */
  answers: ReadonlyMap<string, string>
  /** For a name that no question has; without one it stays as it is written. */
  fillUnknown?: (name: string) => Filling
}

function fill(written: string, { successTitle, successHtml, summary, answers, fillUnknown }: MailContents): Filling {
  const name = written.trim()
  if (name === places.title) return { html: escapeForHtml(successTitle), plain: successTitle }
  if (name === places.content) return { html: successHtml, plain: readTitle(successHtml).trim() }
  if (name === places.summary) return summary
  const answer = answers.get(name)
  if (answer !== undefined) return { html: escapeForHtml(answer).replace(/\n/g, '<br>'), plain: answer }
  return fillUnknown?.(name) ?? { html: escapeForHtml(`{{${name}}}`), plain: `{{${name}}}` }
}

/** In characters. Whoever names a long text thousands of times would have a mail written that no memory holds. */
const maxFilledLength = 2_000_000

/** Markup with its places filled. `textHtml`: the text of the template as HTML. */
export function fillMailText(textHtml: string, contents: MailContents): string {
  let filled = 0
  return textHtml.replace(placePattern, (_, name: string) => {
    if (filled > maxFilledLength) return ''
    const { html } = fill(readTitle(name), contents)
    filled += html.length
    return html
  })
}

/** One line of plain text: an answer must not add a header to the mail. */
export const fillMailTitle = (title: string, contents: MailContents): string =>
  [
    title === usualMailTemplate.title && contents.formTitle,
    title.replace(placePattern, (_, name: string) => fill(name, contents).plain),
  ]
    .filter(Boolean)
    .join(' · ')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get in
    .replace(/[\u0000-\u001f\u007f\u2028\u2029]+/g, ' ')
    .trim()
    .slice(0, 250)
