/** One entry as HTML for paper: its name, its fields, its checklists and its comments. */
import { getEntryDisplayString, type Injector, text } from '#client/core'
import type { Activity, Enrichment } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { nameAuthor } from '#shared/activities/author'
import { activityTypes } from '#shared/constants/data-model/activities'
import { typeNameOf } from '#shared/entries/rules'
import { escapeHtml } from '#shared/text/escape'
import { loadPages } from '../export/load-pages'
import { makeElementTemplates } from './element-templates'
import { block, escapeAttribute, tick } from './markup'

interface PrintedEntry {
  list: List
  listEntry: ListEntry
  options?: { includeComments?: boolean }
}

export function makeEntryHtml(injector: Injector) {
  const store = injector.get('TavrikStore')
  const files = injector.get('TavrikFileService')
  const formats = injector.get('FormatService')
  const templates = makeElementTemplates(injector)

  const loadComments = ({ listId, uuid }: ListEntry) =>
    loadPages(async page => {
      const question = { ...page, filter: activityTypes.FILTER.COMMENTS }
      const { activities, thereAreMoreResults } = await store.entry({ listId, uuid }).loadActivities(question as never)
      return { found: activities, hasMore: thereAreMoreResults }
    })

  function writeEnrichment({ file }: Enrichment): string {
    if (files.canBePlayedAsAudio(file)) return `<span>${escapeHtml(text('VOICE_MESSAGE'))}</span>`
    if (files.canBeShownAsImage(file)) {
      const address = files.imageUrl({ fileShortId: file?.shortId as string, listId: file?.listId } as never)
      return `<img src="${escapeAttribute(address)}" alt="">`
    }
    return files.canBePlayedAsVideo(file) ? `<span>${escapeHtml(text('VIDEO_MESSAGE'))}</span>` : ''
  }
  function writeComment(comment: Activity): string {
    const { created_at, message, enrichments } = comment
    const said = `<span class="print-list-entry__lines">${escapeHtml(message ?? '')}</span>`
    const content = enrichments?.length
      ? `<div class="margin-bottom margin-top"><div>${said}</div><div>${enrichments.map(writeEnrichment).join('')}</div></div>`
      : said
    const time = escapeHtml(formats.dateLocale(created_at, true))
    return `<div><span><strong>${escapeHtml(nameAuthor(comment, text))}</strong> (${time}): </span><span>${content}</span></div>`
  }

  return async function exportListEntryToHtml({ list, listEntry, options }: PrintedEntry): Promise<string> {
    const [comments, elements] = await Promise.all([
      options?.includeComments === false ? [] : loadComments(listEntry),
      store.elements({ listId: listEntry.listId }).load(),
    ])
    const fields = await Promise.all(
      elements
        .filter(({ isPrimary }) => !isPrimary)
        .map(element => templates[typeNameOf(element)]?.({ list, listEntry, element, elements }) ?? ''),
    )
    const checklists = (listEntry.checklists ?? []).map(({ name, items }) => {
      const rows = items.map(
        item =>
          `<div class="vertical-align-flex">${tick(item.checked)}<span class="space-left">${escapeHtml(item.text)}</span></div>`,
      )
      return block(name, `<div>${rows.join('')}</div>`)
    })
    const title = getEntryDisplayString(listEntry, list)
    return [
      `<div class="print-list-entry"><div class="print-list-entry__element"><h1>${escapeHtml(title)}</h1></div>`,
      ...fields,
      ...checklists,
      comments.length
        ? block(text('ACTIVITIES.COMMENTS'), `<div>${comments.map(writeComment).join('')}</div>`, 'comments')
        : '',
      '</div>',
    ].join('')
  }
}
