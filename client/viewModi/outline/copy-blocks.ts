/**
 * Selected blocks on the clipboard: as a list for mails and other editors, and as the blocks that they are, for notebooks. Those
 * that were cut come back themselves, with all that refers to them.
 */
import { keepTrying, loadSanitizer, peek, type Scope } from '#client/core'
import { copyText } from '#client/rich-text/clipboard'
import type { ListEntry } from '#contract/entries'
import { findTopmost } from '#shared/notebook/outline'
import { walkBelow } from './notes/tree'
import type { OutlineController } from './outline-controller'

const blocksType = 'application/x-tavrik-blocks+json'

export interface CopiedBlocks {
  listId: number
  /** Those that were taken away, without what lay below them. */
  cutUuids: readonly string[]
  lines: readonly { text: string; indentation: number }[]
}

/** Any page can write to the clipboard. */
export function readCopiedBlocks(data: DataTransfer): CopiedBlocks | undefined {
  const isText = (value: unknown) => typeof value === 'string'
  try {
    const { listId, cutUuids, lines } = JSON.parse(data.getData(blocksType))
    const areLines = lines.every(
      ({ text, indentation }: Record<string, unknown>) => isText(text) && Number.isInteger(indentation),
    )
    return areLines && lines.length && cutUuids.every(isText) ? { listId, cutUuids, lines } : undefined
  } catch {
    return undefined
  }
}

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

/** Gives a function that puts these blocks on the clipboard. `isCut`: they are archived next. */
export function prepareCopying(scope: Scope, outline: OutlineController) {
  const entries = scope.service('QuillbrookEntriesService')
  let sanitize: ((html: string) => string) | undefined
  // Until it is there the words alone are copied.
  keepTrying(scope, async () => {
    sanitize = await loadSanitizer()
  })()
  return (uuids: ReadonlySet<string>, clipboard: DataTransfer, isCut: boolean): void => {
    const root = peek(outline.root$)
    const { keys } = outline.notes
    // What lies below a block goes away with it.
    const isTaken = (entry: ListEntry) =>
      uuids.has(entry.uuid) || (isCut && entry[keys.parents]?.some(uuid => uuids.has(uuid)))
    const chosen = root ? walkBelow(outline.notes, root).filter(({ entry }) => isTaken(entry)) : []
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
    const tops = findTopmost(
      chosen.map(({ entry }) => entry),
      keys,
    )
    const copied: CopiedBlocks = {
      listId: outline.listId,
      cutUuids: isCut ? tops.map(({ uuid }) => uuid) : [],
      lines: blocks.map(({ depth, markdown: text }) => ({ text, indentation: depth })),
    }
    clipboard.setData(blocksType, JSON.stringify(copied))
  }
}
