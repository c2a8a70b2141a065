/** `ListExportService`: a list as a table on paper. The page itself lays it out. */
import { groupBy } from 'es-toolkit'
import { writeElement } from '#client/controls'
import { getEnrichmentSummaryDisplayString, type Needs, text } from '#client/core'
import { drawPdf, type PdfColumn } from '#client/files'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { nameAuthor } from '#shared/activities/author'
import { activityTypes } from '#shared/constants/data-model/activities'
import { typeNameOf } from '#shared/entries/rules'
import { writeChecklists } from '#shared/exchange/cells'
import type { FilterTree } from '#shared/filters/filter-tree'
import { withoutMarkup } from '#shared/text/without-markup'
import { loadPages, pageSize } from './load-pages'
import { arrangeFields, type ColumnArrangement, type ExportOrder } from './table-view'

export interface PdfExport extends Partial<Pick<ColumnArrangement, 'elementOrder' | 'hiddenElements'>> {
  listId: number
  /** Stands above the table. */
  title?: string
  includeChecklists?: boolean
  includeComments?: boolean
  includeRichText?: boolean
  includeDeprecatedEntries?: boolean
  filter?: FilterTree | null
  orderBy?: readonly ExportOrder[]
  /** Exactly these, in this order. */
  listEntries?: readonly ListEntry[]
}
export interface ListExportService {
  exportAsPdf(given: PdfExport, signal?: AbortSignal): Promise<Blob>
}

declare module '#client/core' {
  interface Services {
    ListExportService: ListExportService
  }
}

const widths = { id: 20, text: 50, other: 35 } as const

export function makeListExportService({
  TavrikStore: store,
  ElementsTextTemplates: templates,
  FormatService: formats,
}: Needs<'TavrikStore' | 'ElementsTextTemplates' | 'FormatService'>): ListExportService {
  const loadEntries = ({ listId, filter, orderBy, includeDeprecatedEntries }: PdfExport, signal?: AbortSignal) =>
    loadPages(async page => {
      const found = await store.entries({ listId }).load({
        ...page,
        filter,
        loadFromCache: false,
        allowDeprecated: includeDeprecatedEntries ?? false,
        orderBy: orderBy as never,
      })
      return { found, hasMore: found.length === pageSize }
    }, signal)
  const loadComments = ({ listId }: PdfExport, signal?: AbortSignal) =>
    loadPages(async page => {
      const question = { ...page, filter: activityTypes.FILTER.COMMENTS, loadFromCache: false }
      const { activities, thereAreMoreResults } = await store.list({ id: listId }).loadActivities(question as never)
      return { found: activities, hasMore: thereAreMoreResults }
    }, signal)

  function writeComment(comment: Activity): string {
    const { created_at, enrichments, message } = comment
    const summary = enrichments?.length ? `${getEnrichmentSummaryDisplayString(enrichments)}\n` : ''
    return `${nameAuthor(comment, text)} (${formats.dateLocale(created_at, true)}) > ${summary}${message ?? ''}`
  }
  /** Formatted texts keep their lines. */
  function writeValue(element: ListElement, entry: ListEntry, includeRichText: boolean | undefined): string {
    if (typeNameOf(element) !== 'Textfield') return writeElement(templates, element, entry)
    const written = entry[`${element.uuid}_text`] ?? ''
    if (entry[`${element.uuid}_textType`] === 'html') return withoutMarkup(written)
    return includeRichText ? written : entry[`${element.uuid}_searchText`] || written
  }

  return {
    async exportAsPdf(given, signal) {
      const { listId, includeChecklists, includeComments, includeRichText } = given
      const [entries, elements, comments] = await Promise.all([
        given.listEntries ?? loadEntries(given, signal),
        store.elements({ listId }).load(),
        includeComments ? loadComments(given, signal) : [],
      ])
      signal?.throwIfAborted()
      const commentsOf = groupBy(comments, ({ listEntryUUID }) => listEntryUUID ?? '')
      const { elementOrder = [], hiddenElements = [] } = given
      const fields = arrangeFields(elements, { elementOrder, hiddenElements })
      const columns: (PdfColumn & { write(entry: ListEntry): string })[] = [
        { name: 'Id', widthMm: widths.id, write: ({ id }) => String(id ?? '') },
        ...fields.map(element => ({
          name: element.name,
          widthMm: typeNameOf(element) === 'Textfield' ? widths.text : widths.other,
          isNumber: ['Number', 'Formula'].includes(typeNameOf(element) ?? ''),
          write: (entry: ListEntry) => writeValue(element, entry, includeRichText),
        })),
      ]
      // An empty column would push the last amounts onto another page.
      if (includeChecklists && entries.some(({ checklists }) => checklists?.length))
        columns.push({
          name: text('CHECKLISTS'),
          widthMm: widths.other,
          write: ({ checklists }) => writeChecklists(checklists ?? []),
        })
      if (includeComments && entries.some(({ uuid }) => commentsOf[uuid]))
        columns.push({
          name: text('ACTIVITIES.COMMENTS'),
          widthMm: widths.other,
          write: ({ uuid }) => commentsOf[uuid]?.map(writeComment).join('\n') ?? '',
        })
      return drawPdf(
        {
          title: given.title ?? '',
          columns: columns.map(({ write: _, ...column }) => column),
          rows: entries.map(entry => columns.map(({ write }) => write(entry))),
        },
        signal,
      )
    },
  }
}
