/** What a "/" can put into a block. Found by its name in the language of the screens, and by its words in English. */
import {
  allIdOf,
  getLocale,
  normalizeUrl,
  peek,
  type Scope,
  TavrikTableEditorService,
  type TextKey,
  text,
} from '#client/core'
import { type Dialog, findDialog, type Suggestion } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import type { PartialMatch } from '#shared/notebook/references'
import { uploadIntoBlock } from '../editor/paste'
import { replaceRange } from '../editor/text-edits'
import type { OutlineController } from '../outline-controller'

interface Insertion {
  key: string
  title: TextKey
  /** In English, so that people find what they know from elsewhere. */
  words: string
  /** What else finds it. */
  more?: readonly TextKey[]
  icon: string
  isOffered?(): boolean
  run(match: PartialMatch): unknown
}

const newTable = '|A|B|C|\n|---|---|---|\n| | | |\n| | | |'

export function makeInsertions(scope: Scope, outline: OutlineController) {
  const { writing, notes } = outline
  const dialogs = scope.service('TavrikUiDialogService')

  function put({ beforeQuery, afterQuery, fullMatchStart, fullMatchEnd }: PartialMatch, words: string): void {
    writing.edit(
      replaceRange(writing.read(), fullMatchStart, fullMatchEnd, beforeQuery.replace(/\/+$/, '') + words + afterQuery),
    )
  }
  /** The caret stands between both. */
  const markup = (prefix: string, postfix: string) => (match: PartialMatch) => {
    put(match, prefix + postfix)
    const { text: written, end } = writing.read()
    const caret = end - postfix.length - match.afterQuery.length
    writing.edit({ text: written, start: caret, end: caret })
  }
  /** The field stays open behind a dialog. Whoever leaves that finds the text as it was. */
  const asking =
    <T>(ask: (match: PartialMatch) => Promise<T | undefined>, insert: (answer: T, match: PartialMatch) => void) =>
    async (match: PartialMatch) => {
      const { text: written, start, end } = writing.read()
      writing.setKeepOpen(true)
      const answer = await ask(match).catch(() => undefined)
      writing.setKeepOpen(false)
      const moved = findAgain(match, written, writing.read().text)
      if (moved === match) writing.edit({ text: written, start, end })
      if (answer !== undefined && answer !== null) insert(answer, moved)
    }
  /** Others can have changed the block meanwhile: their words stay. */
  function findAgain(match: PartialMatch, before: string, now: string): PartialMatch {
    if (now === before) return match
    const found = now.indexOf(before.slice(match.fullMatchStart, match.fullMatchEnd))
    const [fullMatchStart, length] = found < 0 ? [now.length, 0] : [found, match.fullMatchEnd - match.fullMatchStart]
    return { ...match, fullMatchStart, fullMatchEnd: fullMatchStart + length }
  }

  const markdown = () => scope.service('MarkdownService')
  const putFile = (file: StoredFile, match: PartialMatch) => put(match, markdown().getMarkdownForInlineFile({ file }))
  const blockNow = () => notes.get(peek(writing.focused$) ?? undefined)
  const embed = (url: string, name?: string | null) =>
    scope.service('TavrikEmbedRenderService').buildTavrikInlineAnchorHTML({ url, text: name ?? url })
  const inBrackets = (words: string) => words.replace(/[\\[\]]/g, '\\$&')
  const asAddress = (url: string) =>
    normalizeUrl(url).replace(/[()\s]/g, sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)

  const askForLink = () => dialogs.show('RichTextAddLinkDialog', { showLinkNameInput: true }, beside())
  const beside = () => ({ toggleElement: writing.field })

  async function askForFile(): Promise<StoredFile | undefined> {
    const entry = blockNow()
    const dialog = findNotebookDialog(scope, 'QuillbrookFileUploadDialog')
    if (!entry || !dialog) return undefined
    await notes.whenSent()
    return dialog({ listEntry: entry }).open()
  }
  async function askForWordFile(): Promise<string | undefined> {
    const entry = blockNow()
    const filesElement = notes.elements.filesElement
    const dialog = findNotebookDialog(scope, 'QuillbrookWordImportDialog')
    if (!entry || !filesElement || !dialog) return undefined
    await notes.whenSent()
    return dialog({ listEntry: entry, filesElement }).open()
  }
  async function askForDrawing(): Promise<StoredFile | undefined> {
    const entry = blockNow()
    if (!entry) return undefined
    const drawn = await dialogs.show('TavrikUiDrawDialog', {
      transformResult: async ({ file }: { file: File }) =>
        (await uploadIntoBlock(scope, outline, entry.uuid, [file])).at(-1),
    })
    return drawn as unknown as StoredFile | undefined
  }
  async function askForEntry(): Promise<{ url: string; name: string | null | undefined } | undefined> {
    const entry = await dialogs.show('GlobalSearchDialog', { resolveWithEntry: true })
    const list = entry && (await scope.service('WorkspacesAndListsLiveCache').getList({ id: entry.listId }))
    if (!entry || !list) return undefined
    const place = { listShortId: allIdOf(list), entryAllId: allIdOf(entry) }
    const url = scope.service('TavrikUrlService').getEntryHref({ ...place, absolute: true, includeView: false })
    return { url, name: entry.displayString }
  }
  const endWriting = () => writing.close()
  const dateFormats = () => scope.service('FormatService')

  const insertions: readonly Insertion[] = [
    { key: 'page-reference', title: 'PAGE_REFERENCE', words: 'Page reference', icon: 'hash', run: markup('[[', ']]') },
    {
      key: 'block-reference',
      title: 'BLOCK_REFERENCE',
      words: 'Block reference',
      icon: 'blockquote',
      run: markup('((', '))'),
    },
    {
      key: 'image',
      title: 'IMAGE',
      words: 'Image picture',
      icon: 'photo',
      run: asking(askForLink, ({ linkName, linkUrl }, match) =>
        put(match, `![${inBrackets(linkName)}](${asAddress(linkUrl)})`),
      ),
    },
    {
      key: 'inline-task',
      title: 'OUTLINE.TASK',
      words: 'Task',
      icon: 'circle-check',
      isOffered: () => showsTasks(scope) && outline.context.taskList !== undefined,
      run: markup('!((', '))'),
    },
    {
      key: 'select-file',
      title: 'FILES.UPLOAD.FILE_UPLOAD',
      words: 'Upload a file image record video record audio take photo',
      more: ['IMAGE', 'FILES.UPLOAD.RECORD_VIDEO', 'FILES.UPLOAD.RECORD_AUDIO', 'FILES.UPLOAD.TAKE_PHOTO'],
      icon: 'paperclip',
      isOffered: () => findNotebookDialog(scope, 'QuillbrookFileUploadDialog') !== undefined,
      run: asking(askForFile, putFile),
    },
    {
      key: 'import-file',
      title: 'IMPORT_WORD_FILE',
      words: 'Import Word file',
      icon: 'file-import',
      isOffered: () => findNotebookDialog(scope, 'QuillbrookWordImportDialog') !== undefined,
      run: asking(askForWordFile, (imported, match) => {
        // Headings, lists and tables count only at the start of a line.
        const isBehindWords = /\S[^\S\n]*$/.test(writing.read().text.slice(0, match.fullMatchStart))
        put(match, (isBehindWords ? '\n\n' : '') + imported)
        endWriting()
      }),
    },
    {
      key: 'draw',
      title: 'FILES.DRAWING',
      words: 'Drawing image',
      more: ['IMAGE'],
      icon: 'scribble',
      run: asking(askForDrawing, putFile),
    },
    {
      key: 'embed-list-entry',
      title: 'OUTLINE.ENTRIES',
      words: 'Entries',
      icon: 'subtask',
      run: asking(askForEntry, ({ url, name }, match) => put(match, embed(url, name))),
    },
    {
      key: 'table',
      title: 'VIEW_MODI.TABLE',
      words: 'Table',
      icon: 'table',
      run: asking(
        () => TavrikTableEditorService.modifyMarkdownTable(scope, { markdownTable: newTable }),
        (table, match) => {
          put(match, `\n${table}\n`)
          endWriting()
        },
      ),
    },
    {
      key: 'link',
      title: 'ELEMENTCATEGORIES.LINK',
      words: 'Link',
      icon: 'link',
      run: asking(askForLink, ({ linkName, linkUrl }, match) =>
        put(match, `[${inBrackets(linkName || linkUrl)}](${asAddress(linkUrl)})`),
      ),
    },
    {
      key: 'embed-external-link',
      title: 'RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING',
      words: 'Embed a link',
      icon: 'app-window',
      run: asking(
        () => dialogs.show('RichTextEmbedExternalLinkDialog', {}, beside()),
        ({ linkUrl }, match) => put(match, embed(normalizeUrl(linkUrl))),
      ),
    },
    { key: 'bold', title: 'OUTLINE.BOLD', words: 'Bold', icon: 'bold', run: markup('**', '**') },
    { key: 'underline', title: 'OUTLINE.UNDERLINE', words: 'Underline', icon: 'underline', run: markup('++', '++') },
    { key: 'italics', title: 'OUTLINE.ITALIC', words: 'Italic', icon: 'italic', run: markup('_', '_') },
    {
      key: 'strikethrough',
      title: 'OUTLINE.STRIKETHROUGH',
      words: 'Strikethrough',
      icon: 'strikethrough',
      run: markup('~~', '~~'),
    },
    { key: 'latex', title: 'OUTLINE.LATEX', words: 'Latex formula', icon: 'math', run: markup('$$', '$$') },
    { key: 'code', title: 'OUTLINE.CODE', words: 'Code', icon: 'code', run: markup('`', '`') },
    {
      key: 'code-block',
      title: 'OUTLINE.CODE_BLOCK',
      words: 'Code block',
      icon: 'source-code',
      run: markup('\n```javascript\n', '\n```'),
    },
    {
      key: 'current-time',
      title: 'CURRENT_TIME',
      words: 'Current time now',
      icon: 'clock',
      run: match => put(match, dateFormats().timeLocale(new Date())),
    },
    {
      key: 'current-date',
      title: 'CURRENT_DATE',
      words: 'Current date today',
      icon: 'calendar',
      run: match => put(match, dateFormats().formatDate(new Date())),
    },
  ]

  return {
    find(query: string) {
      const wanted = query.toLowerCase()
      const wordsOf = ({ title, words, more = [] }: Insertion) =>
        [text(title), ...more.map(key => text(key)), words].map(each => each.toLocaleLowerCase(getLocale()))
      return insertions
        .filter(
          insertion => (insertion.isOffered?.() ?? true) && wordsOf(insertion).some(words => words.includes(wanted)),
        )
        .map(({ key, title, icon, run }) => ({
          offer: (match: PartialMatch): Suggestion => ({
            key,
            title: text(title),
            iconClassNames: `ti ti-${icon}`,
            onSelect: () => run(match),
          }),
        }))
    },
  }
}

interface NotebookDialogs {
  QuillbrookFileUploadDialog: [input: { listEntry: ListEntry }, result: StoredFile]
  QuillbrookWordImportDialog: [input: { listEntry: ListEntry; filesElement: ListElement }, result: string]
}
/** The dialogs around notebooks lie above this area, and need not be there. */
const findNotebookDialog = <Name extends keyof NotebookDialogs>(scope: Scope, name: Name) =>
  findDialog(scope, name as never) as
    | ((input: NotebookDialogs[Name][0]) => Dialog<NotebookDialogs[Name][1]>)
    | undefined

/** A notebook can do without tasks. */
const showsTasks = (scope: Scope): boolean => {
  const settings = peek(scope.service('QuillbrookCurrentNotebookService').selectedWorkspace$)?.settings as
    | { quillbrookShowTasks?: boolean }
    | undefined
  return settings?.quillbrookShowTasks !== false
}
