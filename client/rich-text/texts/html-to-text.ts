/** The words of HTML, without its markup. */

const lineBreak = /<br\s*\/?>/gi
const programs = /<(script|style|template)\b[^>]*>[\s\S]*?<\/\1\s*>/gi
/** Ends of blocks that the next one follows at once: without a break their words would be one. */
const touchingBlocks =
  /(<\/(?:p|div|h[1-6]|li|tr|table|ul|ol|pre|blockquote|figure|section|article|header|footer|dd|dt)>)(?=<(?!\/))/gi
const touchingCells = /(<\/t[dh]>)(?=<t[dh]\b)/gi

export function htmlToText(html: string, { keepLinebreaks }: { keepLinebreaks: boolean }): string {
  const separated = html
    .replace(programs, '')
    .replace(touchingCells, '$1 ')
    .replace(touchingBlocks, keepLinebreaks ? '$1\n' : '$1 ')
    .replace(lineBreak, keepLinebreaks ? '\n' : ' ')
  // The body is named, so that blanks at the beginning stay. Such a document runs and fetches nothing.
  return new DOMParser().parseFromString(`<body>${separated}`, 'text/html').body.textContent ?? ''
}
