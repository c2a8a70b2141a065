/** Exports answer with JSON or with the bytes of a PDF. */
import {
  type ExportedList,
  exchangeLimits,
  listExport,
  type SimpleExport,
  simpleListExport,
  workspaceExport,
} from '#contract/list-exchange'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { betweenValues, writeChecklists } from '#shared/exchange/cells'
import { notationOf } from '#shared/exchange/find-notation'
import type { Manner } from '#shared/exchange/write-values'
import { dateFormats } from '#shared/formats/dates'
import { MadeInParts, readQuery, writeJson } from '../core/formats'
import { inPieces } from '../core/pieces'
import { workspaceOf } from '../lists/changing'
import { defineHttp, type HttpCall } from '../routes'
import { translatorFor } from '../texts'
import { arrange, columnsBesides, columnsOfFields, columnsOfFolders, findElements } from './columns'
import { writeCsv } from './export-csv'
import { gatherList, gatherWorkspace } from './gather'
import { outlineEntries, writePlain } from './outline'
import { writePdfApart } from './pdf-writer'

/**
 * Each handler calls this first, so a request without a user fails before its query is read.
 */
function requireUser({ user }: Pick<HttpCall, 'user'>): User {
  if (!user) throw new TavrikError('UNAUTHENTICATED')
  return user
}

/**
 * Compares exactly, so 'CSV' is refused where 'csv' is known. The handlers call it before they
 * gather, so a wrong format fails early.
 */
function requireFormat(format: string, ...known: string[]): void {
  if (!known.includes(format))
    throw new TavrikError('API_VALIDATION_FAILED', `exportFormat is none of ${known.join(', ')}`)
}

/** On paper and in mails. */
const forPeople = ({ settings }: User) => ({ readersLanguage: settings?.language ?? 'en', showsNumbers: true })

/** As the person would write who asks, unless they ask for other dates. */
function mannerOf(user: User, asked: string | undefined): Manner {
  const translate = translatorFor(user)
  const yes = translate('EXCHANGE.YES')
  const no = translate('EXCHANGE.NO')
  const own = notationOf(user)
  // An asked format must equal one of the values of dateFormats, or find gives undefined and the
  // check below refuses it. An empty text counts as not asked.
  const dateFormat = asked ? Object.values(dateFormats).find(format => format === asked) : own.dateFormat
  if (!dateFormat)
    throw new TavrikError('API_VALIDATION_FAILED', `dateFormat is none of ${Object.values(dateFormats).join(', ')}`)
  // dateFormat follows the spread, so an asked format replaces the user's own.
  return { ...own, dateFormat, yes, no, betweenValues }
}

const headers = { 'cache-control': 'no-store' }
const asJson = async ({ work }: HttpCall, answer: object) =>
  new Response(await writeJson(answer, work), { headers: { ...headers, 'content-type': 'application/json' } })

/**
 * Length is checked by entries first, then by characters while the outline is gathered. Only an
 * outline within both limits goes on to writePdfApart.
 */
async function asPdf(
  { work }: HttpCall,
  { list, entries: { length: count } }: Pick<ExportedList, 'list' | 'entries'>,
  outlined: Iterable<SimpleExport['entries'][number]>,
  user: User,
): Promise<Response> {
  const tooLong = () =>
    new TavrikError('BAD_REQUEST', 'Too long for a PDF', translatorFor(user)('EXCHANGE.TOO_LONG_TO_PRINT'))
  if (count > exchangeLimits.printedEntries) throw tooLong()
  const outline: SimpleExport = { name: list.name, entries: [] }
  // Fills outline as a side effect and yields after each entry, which gives control back to
  // inPieces. The length runs on across entries: were the limit 100, entries of 60 and 50
  // characters would throw at the second, and no more would be taken from outlined.
  function* gather() {
    let length = 0
    for (const entry of outlined) {
      outline.entries.push(entry)
      for (const text of writePlain('', [entry])) length += text.length
      if (length > exchangeLimits.printedCharacters) throw tooLong()
      yield
    }
  }
  // Must end before the PDF is begun, as outline.entries is complete only then.
  await inPieces(work, gather())
  // A BAD_REQUEST from the writer reaches the user as a document too long to print; other errors
  // pass on unchanged.
  const written = await writePdfApart(outline, { whose: user.id }).catch(error => {
    throw TavrikError.from(error).key === 'BAD_REQUEST' ? tooLong() : error
  })
  return new Response(written, {
    headers: { ...headers, 'content-type': 'application/pdf' },
  })
}

export default defineHttp({
  // JSON leaves early with the gathered list. PDF and CSV share the arranged columns, and after
  // the PDF's return only CSV is left.
  async 'GET lists/:listAllId/export'(call) {
    const user = requireUser(call)
    const query = readQuery(call.request.url, listExport)
    const { exportFormat, includeChecklists } = query
    requireFormat(exportFormat, 'csv', 'json', 'pdf')
    const exported = await gatherList(call, call.path.listAllId, query)
    const { entries } = exported
    // All fields: nobody is offered a choice of view for JSON, so nobody would know that some are missing.
    if (exportFormat === 'json')
      return asJson(
        call,
        includeChecklists ? exported : { ...exported, entries: entries.map(({ checklists: _, ...entry }) => entry) },
      )

    const translate = translatorFor(user)
    const isFile = exportFormat === 'csv'
    // The later spread wins: CSV takes keepsMarkup from the query, while a PDF takes the language
    // and numbers of forPeople.
    const manner = {
      ...mannerOf(user, query.dateFormat),
      ...(isFile ? { keepsMarkup: query.includeRichText } : forPeople(user)),
    }
    const elements = arrange(exported.elements, query.elementOrder, query.hiddenElements)
    const fields = columnsOfFields(elements, manner)
    const columns = [...fields, ...columnsBesides(exported, manner, translate)]
    if (exportFormat === 'pdf')
      return asPdf(
        call,
        exported,
        outlineEntries(exported, columns, {
          untitled: translate('LIST_ENTRIES.UNTITLED_ENTRY'),
          showTaskCheckbox: true,
          includeChecklists,
        }),
        user,
      )
    // The column goes between the fields and the columns besides them: with 3 fields and 2 others
    // it takes index 3, and the others move to 4 and 5. If no entry has a checklist, the column is
    // left out.
    if (includeChecklists && entries.some(({ checklists }) => checklists?.length)) {
      columns.splice(fields.length, 0, {
        name: translate('EXCHANGE.CHECKLISTS'),
        write: ({ checklists }) => writeChecklists(checklists ?? []),
      })
    }
    // These come last, and only in CSV.
    columns.push(...columnsOfFolders(elements, entries))
    // The CSV travels as a string within JSON, handed over as a generator instead of being joined
    // here. query doubles as the options of writeCsv.
    return asJson(call, { string: new MadeInParts(writeCsv(entries, columns, query), 'text') })
  },

  async 'GET lists/:listAllId/simple-export'(call) {
    const user = requireUser(call)
    // includedElementIds is taken out here, so the query handed on to gatherList and
    // outlineEntries doesn't hold it.
    const { exportFormat = 'json', includedElementIds, ...query } = readQuery(call.request.url, simpleListExport)
    requireFormat(exportFormat, 'json', 'plain', 'pdf')
    const exported = await gatherList(call, call.path.listAllId, query)
    // An empty array still counts as given; only a missing value selects all elements.
    const elements = includedElementIds ? findElements(exported.elements, includedElementIds) : exported.elements
    const columns = columnsOfFields(arrange(elements), {
      ...mannerOf(user, query.dateFormat),
      betweenValues: query.delimiter ?? betweenValues,
      ...forPeople(user),
    })
    // untitled follows the spread, so nothing in the query can replace it.
    const outlined = outlineEntries(exported, columns, {
      ...query,
      untitled: translatorFor(user)('LIST_ENTRIES.UNTITLED_ENTRY'),
    })
    // Whichever format is asked, outlined is walked by one consumer only: asPdf, writePlain or the
    // JSON writer.
    if (exportFormat === 'pdf') return asPdf(call, exported, outlined, user)
    const { name } = exported.list
    const answer =
      exportFormat === 'plain'
        ? { plain: new MadeInParts(writePlain(name, outlined), 'text') }
        : { name, entries: new MadeInParts(outlined) }
    return asJson(call, answer)
  },

  async 'GET workspaces/:workspaceAllId/export'(call) {
    requireUser(call)
    const query = readQuery(call.request.url, workspaceExport)
    requireFormat(query.exportFormat, 'json')
    // includeRecurrences follows the spread, so it is on whatever the query says. The path's
    // workspace is resolved to its id first.
    return asJson(call, gatherWorkspace(call, workspaceOf(call).id, { ...query, includeRecurrences: true }))
  },
})
