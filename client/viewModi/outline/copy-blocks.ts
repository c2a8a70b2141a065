/**
 * Selected blocks as a list for the clipboard: formatted for mails and other editors, and as markdown, from which the
 * outline makes blocks again.
 */
import { loadSanitizer, peek, type Scope } from '#client/core'
import { copyText } from '#client/rich-text/clipboard'
import { walkBelow } from './notes/tree'
import type { OutlineController } from './outline-controller'

interface CopiedBlock {
  /** Below the outermost that is copied. */
  depth: number
  markdown: string
  html: string
}

const writeMarkdown = (blocks: readonly CopiedBlock[]): string =>
  blocks
    .map(({ depth, markdown }) => {
      const indentation = '    '.repeat(depth)
      return `${indentation}- ${markdown.replaceAll('\n', `\n${indentation}  `)}`
    })
    .join('\n')

function writeHtml(blocks: readonly CopiedBlock[]): string {
  // A page of its own loads and runs nothing.
  const page = document.implementation.createHTMLDocument()
  const lists = [page.createElement('ul')]
  for (const { depth, html } of blocks) {
    lists.length = Math.min(lists.length, depth + 1)
    if (lists.length <= depth) {
      const list = page.createElement('ul')
      lists.at(-1)?.lastElementChild?.append(list)
      lists.push(list)
    }
    const item = page.createElement('li')
    item.append(...new DOMParser().parseFromString(html, 'text/html').body.childNodes)
    lists.at(-1)?.append(item)
  }
  return lists[0]?.outerHTML ?? ''
}

/** Gives a function that puts these blocks on the clipboard. */
export function prepareCopying(scope: Scope, outline: OutlineController) {
  const entries = scope.service('QuillbrookEntriesService')
  let sanitize: ((html: string) => string) | undefined
  loadSanitizer().then(
    loaded => {
      sanitize = loaded
    },
    // The words alone are copied then.
    () => {},
  )
  return (uuids: ReadonlySet<string>, clipboard: DataTransfer): void => {
    const root = peek(outline.root$)
    const chosen = root ? walkBelow(outline.notes, root).filter(({ entry }) => uuids.has(entry.uuid)) : []
    const blocks: CopiedBlock[] = []
    /** Those around the next one. Between two of them blocks may be left out. */
    const levels: number[] = []
    for (const { entry, level } of chosen) {
      while ((levels.at(-1) ?? -1) >= level) levels.pop()
      blocks.push({
        depth: levels.length,
        markdown: outline.writtenTextOf(entry),
        html: sanitize?.(entries.getHtmlTitleForListEntry({ listEntry: entry, renderLatex: false })) ?? '',
      })
      levels.push(level)
    }
    const markdown = writeMarkdown(blocks)
    if (sanitize) copyText(clipboard, writeHtml(blocks), markdown)
    else clipboard.setData('text/plain', markdown)
  }
}
