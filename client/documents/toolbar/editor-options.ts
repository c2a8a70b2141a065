/** `EditorOptions`: what can be done with the text of a document, each as one record. The toolbar shows them in groups. */
import type { Command, Editor } from '@tiptap/core'
import { AllSelection, TextSelection } from '@tiptap/pm/state'
import { carryOut, normalizeUrl, type Scope, type TextKey, tavrikIsOnMobile, text } from '#client/core'
import { type IconName, MenuDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import type { Alignment } from '../schema/marks'
import { goOnBelow } from '../schema/pictures'
import { itemsInTable } from '../tables/table-actions'

export const editorOptionTags = ['fontDesign', 'alignment', 'block', 'content', 'list', 'link'] as const
export type EditorOptionTag = (typeof editorOptionTags)[number]

interface ActionCall {
  /** What was pressed: dialogs open beside it. */
  button: Element
  editor: Editor
  workspace: Workspace
  scope: Scope
}

export interface EditorOption {
  titleTranslateId: TextKey
  icon: IconName
  tag: EditorOptionTag
  keys?: string
  isActive?(editor: Editor): boolean
  isDisabled?(editor: Editor): boolean
  /** It asks in a dialog first: what is typed from then on is for that. */
  opensDialog?: true
  /** Each press leads on by a step. */
  repeats?: true
  action(call: ActionCall): unknown
}

/** At once: the library's own command gives the focus a frame later, and what is typed until then is lost. */
export function focused(editor: Editor): ReturnType<Editor['chain']> {
  editor.view.focus()
  return editor.chain()
}

function getSelectedText({ state: { doc, selection } }: Editor): string {
  return doc.textBetween(selection.from, selection.to, ' ').trim()
}

const toggledMark = (
  tag: EditorOptionTag,
  name: string,
  icon: IconName,
  titleTranslateId: TextKey,
  keys?: string,
): EditorOption => ({
  titleTranslateId,
  icon,
  tag,
  keys,
  isActive: editor => editor.isActive(name),
  action: ({ editor }) => focused(editor).toggleMark(name).run(),
})

const heading = (level: 1 | 2): EditorOption => ({
  titleTranslateId: `RICH_TEXT_EDITOR.HEADING_${level}`,
  icon: `h-${level}`,
  tag: 'fontDesign',
  isActive: editor => editor.isActive('heading', { level }),
  action: ({ editor }) => focused(editor).toggleHeading({ level }).run(),
})

const aligned = (alignment: Alignment, icon: IconName, titleTranslateId: TextKey): EditorOption => ({
  titleTranslateId,
  icon,
  tag: 'alignment',
  isActive: editor => editor.isActive({ textAlign: alignment }),
  action: ({ editor }) => focused(editor).setTextAlign(alignment).run(),
})

const indented = (
  command: 'liftListItem' | 'sinkListItem',
  icon: IconName,
  titleTranslateId: TextKey,
): EditorOption => ({
  titleTranslateId,
  icon,
  tag: 'list',
  repeats: true,
  isDisabled: editor => !editor.can()[command]('listItem'),
  action: ({ editor }) => focused(editor)[command]('listItem').run(),
})

/**
 * For lists. Of a whole text the line at its end is selected, too: as an empty point it would get a new line below it each
 * time, and what is no list as a whole could not be turned back into lines.
 */
const selectWrittenLines: Command = ({ tr }) => {
  const { selection, doc } = tr
  if (!(selection instanceof AllSelection || selection instanceof TextSelection)) return true
  const written: number[] = []
  doc.nodesBetween(selection.from, selection.to, (node, position) => {
    if (node.isTextblock && node.content.size) written.push(position + 1, position + 1 + node.content.size)
  })
  const [start, end] = [written[0], written.at(-1)]
  if (start === undefined || end === undefined) return true
  const { anchor, head } = selection
  const within = (position: number) => Math.min(Math.max(position, start), end)
  tr.setSelection(TextSelection.create(doc, within(anchor), within(head)))
  return true
}

const show = ({ scope, button }: ActionCall) => ({
  dialogs: scope.service('TavrikUiDialogService'),
  beside: { mode: 'dropdown', toggleElement: button } as const,
})

const colored = (name: string, icon: IconName, titleTranslateId: TextKey): EditorOption => ({
  titleTranslateId,
  opensDialog: true,
  icon,
  tag: 'fontDesign',
  async action(call) {
    const { dialogs, beside } = show(call)
    const { color: selected } = call.editor.getAttributes(name)
    const color = await dialogs.show(
      'TavrikUiColorSelectDialog',
      { nullable: true, extendedPicker: true, selected: typeof selected === 'string' ? selected : null },
      { ...beside, title: text(titleTranslateId) },
    )
    // People may leave it as it is.
    if (color === undefined) return
    const chain = focused(call.editor)
    if (color) chain.setMark(name, { color }).run()
    else chain.unsetMark(name).run()
  },
})

async function insertLink(call: ActionCall): Promise<void> {
  const { editor } = call
  const { dialogs, beside } = show(call)
  const selected = getSelectedText(editor)
  const link = await dialogs.show('RichTextAddLinkDialog', { showLinkNameInput: !selected }, beside)
  if (!link) return
  const { linkUrl, linkName } = link
  const attrs = { href: normalizeUrl(linkUrl), target: '_blank' }
  // Whoever writes on would replace the words that they have just linked.
  if (selected) focused(editor).setMark('link', attrs).setTextSelection(editor.state.selection.to).run()
  else
    focused(editor)
      .insertContent({ type: 'text', text: linkName || linkUrl, marks: [{ type: 'link', attrs }] })
      .run()
}

async function addComment(call: ActionCall): Promise<void> {
  const { editor, workspace, scope } = call
  const { dialogs, beside } = show(call)
  const comment = await dialogs.show(
    'EditorAddCommentDialog',
    { workspace, selectedText: getSelectedText(editor) },
    beside,
  )
  if (!comment) return
  focused(editor)
    .setComment({ uuid: comment.uuid, message: comment.message ?? null })
    .run()
  await scope.service('OpenChatService').openChatOverlay({ workspaceId: workspace.id })
}

async function insertEntry({ editor, scope }: ActionCall): Promise<void> {
  const lists = scope.service('WorkspacesAndListsLiveCache').lists$.getValue()
  const entry = await scope.service('TavrikUiDialogService').show('GlobalSearchDialog', {
    title: text('QUOTAS.ENTRIES'),
    resolveWithEntry: true,
    listIds: lists.flatMap(list => (isListSomeKindOfTaskList(list) && list.id ? list.id : [])),
    searchInArchive: false,
    offerToCreateNewEntry: true,
  })
  if (!entry) return
  const attrs = { type: 'entry', listId: String(entry.listId), uuid: entry.uuid }
  focused(editor).insertContent({ type: 'badge', attrs }).run()
}

async function insertImage({ editor, scope, workspace }: ActionCall): Promise<void> {
  const files = scope.service('TavrikFileService')
  const file = await scope
    .service('TavrikUiDialogService')
    .show('WorkspaceFileUploadDialog', { workspace, imageOnly: true })
  if (file && files.canBeShownAsImage(file))
    focused(editor)
      .setImage({ src: files.fileUrl(file) })
      .command(goOnBelow)
      .run()
}

async function insertTable(call: ActionCall): Promise<void> {
  const { editor } = call
  const { dialogs, beside } = show(call)
  const size = await dialogs.show(
    'DocumentEditorCreateTableDialog',
    {},
    { ...beside, preferredDropdownPositionX: 'right', forcePreferredPosition: true },
  )
  if (size) focused(editor).insertTable({ rows: size.rows, cols: size.columns, withHeaderRow: false }).run()
}
async function editTable(call: ActionCall): Promise<void> {
  const { dialogs, beside } = show(call)
  const another = {
    title: text('DOCUMENT.TABLE_IN_TABLE'),
    icon: 'table-plus',
    onPress: () => carryOut(insertTable(call)),
  } as const
  await dialogs.show(MenuDialog, { items: () => [...itemsInTable(call.editor), 'line', another] }, beside)
}

/** The order decides the order inside of each group. */
export const EditorOptions: readonly EditorOption[] = [
  toggledMark('fontDesign', 'bold', 'bold', 'RICH_TEXT_EDITOR.BOLD', 'B'),
  toggledMark('fontDesign', 'italic', 'italic', 'RICH_TEXT_EDITOR.ITALIC', 'I'),
  toggledMark('fontDesign', 'strike', 'strikethrough', 'RICH_TEXT_EDITOR.STRIKETHROUGH'),
  toggledMark('fontDesign', 'underline', 'underline', 'DOCUMENT.UNDERLINE', 'U'),
  {
    ...colored('textStyle', 'text-color', 'TEXT_COLOR'),
    isActive: editor => Boolean(editor.getAttributes('textStyle').color),
  },
  colored('highlight', 'highlight', 'TEXT_HIGHLIGHT_COLOR'),
  heading(1),
  heading(2),

  aligned('left', 'align-left', 'VIEW_SETTINGS.BADGE_IMAGE_POSITION.LEFT'),
  aligned('center', 'align-center', 'MINDMAP_VIEW.VIEW_HEADER.CENTER'),
  aligned('right', 'align-right', 'VIEW_SETTINGS.BADGE_IMAGE_POSITION.RIGHT'),
  aligned('justify', 'baseline-density-medium', 'JUSTIFY'),

  toggledMark('block', 'code', 'code', 'RICH_TEXT_EDITOR.CODE', 'E'),

  {
    titleTranslateId: 'ACTIVITIES.COMMENT',
    opensDialog: true,
    icon: 'message-plus',
    tag: 'content',
    isDisabled: ({ state }) => state.selection.empty,
    action: addComment,
  },
  {
    titleTranslateId: 'REMOVE_COMMENT',
    icon: 'message-off',
    tag: 'content',
    isDisabled: editor => !editor.isActive('commentMark'),
    action: ({ editor }) => focused(editor).unsetComment(editor.getAttributes('commentMark').commentUuid).run(),
  },
  {
    titleTranslateId: 'DOCUMENT.INSERT_ENTRY',
    icon: 'square-check',
    tag: 'content',
    opensDialog: true,
    action: insertEntry,
  },
  { titleTranslateId: 'INSERT_IMAGE', icon: 'photo', tag: 'content', opensDialog: true, action: insertImage },
  {
    titleTranslateId: 'RICH_TEXT_EDITOR.BUTTON_BAR.TABLE',
    opensDialog: true,
    icon: 'table-plus',
    tag: 'content',
    isActive: editor => editor.isActive('table'),
    action: call => (call.editor.isActive('table') ? editTable(call) : insertTable(call)),
  },
  {
    titleTranslateId: 'RICH_TEXT_EDITOR.EMOJI',
    opensDialog: true,
    icon: 'mood-smile',
    tag: 'content',
    async action(call) {
      const { dialogs, beside } = show(call)
      const emoji = await dialogs.show('TavrikEmojiPicker', {}, tavrikIsOnMobile ? { mode: 'modal' } : beside)
      if (emoji) focused(call.editor).insertContent({ type: 'text', text: emoji }).run()
    },
  },
  {
    titleTranslateId: 'RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING',
    opensDialog: true,
    icon: 'app-window',
    tag: 'content',
    async action(call) {
      const { dialogs, beside } = show(call)
      const link = await dialogs.show('RichTextEmbedExternalLinkDialog', {}, beside)
      if (!link) return
      focused(call.editor)
        .insertContent({ type: 'embedLink', attrs: { url: normalizeUrl(link.linkUrl) } })
        .command(goOnBelow)
        .run()
    },
  },

  {
    titleTranslateId: 'RICH_TEXT_EDITOR.BULLET_LIST',
    icon: 'list',
    tag: 'list',
    isActive: editor => editor.isActive('bulletList'),
    action: ({ editor }) => focused(editor).command(selectWrittenLines).toggleBulletList().run(),
  },
  {
    titleTranslateId: 'RICH_TEXT_EDITOR.NUMBERED_LIST',
    icon: 'list-numbers',
    tag: 'list',
    isActive: editor => editor.isActive('orderedList'),
    action: ({ editor }) => focused(editor).command(selectWrittenLines).toggleOrderedList().run(),
  },
  indented('liftListItem', 'indent-decrease', 'OUTDENT'),
  indented('sinkListItem', 'indent-increase', 'INDENT'),

  {
    titleTranslateId: 'ELEMENTCATEGORIES.LINK',
    opensDialog: true,
    icon: 'link',
    tag: 'link',
    isActive: editor => editor.isActive('link'),
    action: insertLink,
  },
  {
    titleTranslateId: 'REMOVE_LINK',
    icon: 'unlink',
    tag: 'link',
    isDisabled: editor => !editor.isActive('link'),
    action: ({ editor }) => focused(editor).extendMarkRange('link').unsetMark('link').run(),
  },
]
