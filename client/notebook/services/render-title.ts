/**
 * The texts of pages and blocks as HTML, with what they refer to by its present name.
 * Always true: a row that shows a text is drawn again for a change in what it refers to, and for no other entry.
 */
import { escape as escapeHtml } from 'es-toolkit'
import { allIdOf, type Observable, ObservableValue, type Scope, type Services, text } from '#client/core'
import { loadInstantMarkdown } from '#client/rich-text'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { NotebookKeys } from '#shared/notebook/fields'
import { toPlainText } from '#shared/notebook/plain-text'
import { parseReferences, type Reference } from '#shared/notebook/references'
import { foldTitle } from '#shared/notebook/titles'
import type { HtmlTitleRequest } from './types'

interface Sources {
  scope: Scope
  urls: Services['TavrikUrlService']
  notesList$: Observable<List | undefined>
  taskList$: Observable<List | undefined>
  keys$: Observable<NotebookKeys>
  /** These three are asked anew after each change. */
  findEntry(uuid: string): ListEntry | undefined
  findPageByTitle(title: string): ListEntry | undefined
  findTask(uuid: string): { task: ListEntry; title: string; isDone: boolean } | undefined
}

/** What a reference leads to. */
type Target =
  | { type: 'page' | 'block'; name: string; href: string }
  | { type: 'task'; name: string; href: string; isDone: boolean }
  | { type: 'gone' }

/** A block can show another one, that a third one, and so on; each may name several. */
const maxNamingDepth = 3
const maxNameLength = 300

export function makeTitleRenderer(sources: Sources) {
  const { scope, urls, notesList$, taskList$, keys$, findEntry, findPageByTitle, findTask } = sources
  const render$ = ObservableValue<((markdown: string) => string) | undefined>(undefined)
  loadInstantMarkdown().then(
    makeInstantMarkdown => {
      // The same function set again is a change: texts with formulas or code are drawn anew.
      const render = makeInstantMarkdown(urls, () => render$.setValue(render))
      render$.setValue(render)
    },
    () => {},
  )

  // ---- What references lead to
  const hrefOf = (list: List | undefined, entry: ListEntry, entryName: string) =>
    list
      ? urls.getEntryHref({
          listShortId: allIdOf(list),
          listName: list.name,
          entryAllId: allIdOf(entry),
          entryName,
          includeView: false,
        })
      : ''

  /** `above`: the blocks whose texts are being told. One that leads back to itself is not told again. */
  function nameOf(reference: Reference, above: readonly string[]): string {
    if (reference.type === 'page') return reference.alias || reference.title
    if (reference.type === 'task') return findTask(reference.uuid)?.title || text('NOTEBOOK.GONE_TASK')
    const block = findEntry(reference.uuid)
    if (!block) return text('NOTEBOOK.GONE_BLOCK')
    if (above.includes(reference.uuid) || above.length >= maxNamingDepth) return '…'
    return plainTextOf(block, above)
  }
  const plainTextOf = (entry: ListEntry, above: readonly string[] = []): string =>
    toPlainText(entry[keys$.getValue().text] ?? '', reference => nameOf(reference, [...above, entry.uuid])).slice(
      0,
      maxNameLength,
    )

  function findTarget(type: Reference['type'], key: string): Target {
    if (type === 'task') {
      const found = findTask(key)
      if (!found) return { type: 'gone' }
      const { task, title, isDone } = found
      return { type, name: title, href: hrefOf(taskList$.getValue(), task, title), isDone }
    }
    const entry = type === 'page' ? findPageByTitle(key) : findEntry(key)
    if (!entry) return { type: 'gone' }
    const name = plainTextOf(entry)
    return { type, name, href: hrefOf(notesList$.getValue(), entry, name) }
  }
  const targets = new Map<string, Observable<Target>>()
  scope.own(notesList$.onChange((list, before) => list?.id !== before?.id && targets.clear()))
  function targetOf(reference: Reference): Target {
    const { type } = reference
    const key = type === 'page' ? foldTitle(reference.title) : reference.uuid
    const found$ = targets.get(type + key) ?? scope.DistinctObservableValue(() => findTarget(type, key))
    targets.set(type + key, found$)
    return found$.getValue()
  }

  function writeReference(reference: Reference, owner: ListEntry, isLink: boolean): string {
    const target = targetOf(reference)
    const isOwn = reference.type === 'block' && reference.uuid === owner.uuid
    const write = (kind: string, words: string, href?: string, title?: string) => {
      const attributes = `class="tavrik-notebook-reference tavrik-notebook-reference--${kind}"${title ? ` title="${escapeHtml(title)}"` : ''}`
      return isLink && href
        ? `<a ${attributes} href="${escapeHtml(href)}">${escapeHtml(words)}</a>`
        : `<span ${attributes}>${escapeHtml(words)}</span>`
    }
    if (isOwn) return write('gone', text('NOTEBOOK.OWN_BLOCK'))
    if (reference.type === 'page') {
      const hash = reference.trimmedMatch.startsWith('#') && reference.alias === undefined ? '#' : ''
      const words = hash + (reference.alias || reference.title)
      return target.type === 'gone'
        ? write('gone', words, undefined, text('NOTEBOOK.GONE_PAGE'))
        : write('page', words, target.href, reference.alias && target.name)
    }
    if (target.type === 'gone')
      return write('gone', text(reference.type === 'task' ? 'NOTEBOOK.GONE_TASK' : 'NOTEBOOK.GONE_BLOCK'))
    if (target.type === 'task')
      return write(target.isDone ? 'task tavrik-notebook-reference--done' : 'task', target.name || '…', target.href)
    return write('block', target.name || text('NOTEBOOK.EMPTY_BLOCK'), target.href)
  }

  function getHtmlTitleForListEntry(given: HtmlTitleRequest): string {
    const { listEntry, renderLinks = true, renderMarkdown = true, renderLatex = true, highlightTerms = [] } = given
    // What people type can't pass for one of the places below.
    const written = (listEntry[keys$.getValue().text] ?? '').replace(/[\uE000\uE001]/g, '')
    if (!written.trim())
      return given.showPlaceholderForUntitled
        ? `<span class="ui-muted">${escapeHtml(text('UNTITLED_PAGE'))}</span>`
        : ''
    const references = parseReferences(written)
    let [marked, done] = ['', 0]
    for (const [index, { start, end }] of references.entries()) {
      marked += `${written.slice(done, start)}\uE000${index}\uE001`
      done = end
    }
    marked += written.slice(done)
    const render = renderMarkdown ? render$.getValue() : undefined
    const source = renderLatex ? marked : marked.replaceAll('$$', '')
    let html = render ? render(source).trim() : escapeHtml(source).replaceAll('\n', '<br>')
    html = html.replace(/^<p>((?:(?!<\/?p>)[\s\S])*)<\/p>$/, '$1')
    if (!renderLinks) html = html.replace(/<a\b[^>]*>/g, '<span>').replaceAll('</a>', '</span>')
    return inWords(html, words => highlight(words, highlightTerms)).replace(
      /<[^>]*>|\uE000(\d+)\uE001/g,
      (match, index?: string) => {
        const reference = references[Number(index)]
        if (index !== undefined) return reference ? writeReference(reference, listEntry, renderLinks) : ''
        // Inside a tag there is room for a name only.
        return match.replace(/\uE000(\d+)\uE001/g, (_, place: string) => {
          const named = references[Number(place)]
          return named ? escapeHtml(nameOf(named, [listEntry.uuid])) : ''
        })
      },
    )
  }
  return { getHtmlTitleForListEntry, plainTextOf }
}

/** Changes what stands between the tags. */
const inWords = (html: string, change: (words: string) => string): string =>
  html.replace(/<[^>]*>|[^<]+/g, part => (part.startsWith('<') ? part : change(part)))

function highlight(words: string, terms: readonly string[]): string {
  const wanted = terms.map(term => escapeHtml(term.trim())).filter(Boolean)
  if (!wanted.length) return words
  const pattern = wanted.map(term => term.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|')
  // A name that is being written by its number is no word.
  return words.replace(new RegExp(`\\uE000\\d+\\uE001|&\\w+;|(${pattern})`, 'gi'), (match, term?: string) =>
    term ? `<mark>${match}</mark>` : match,
  )
}
