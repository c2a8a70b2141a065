/** What can be done with one block, besides writing in it. */
import { allIdOf, carryOut, copyToClipboardWithToast, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import { findDialog, type MenuItems } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { isPage } from '#shared/notebook/outline'
import { getSyntaxForBlockReference } from '#shared/notebook/references'
import { toPageTitle } from '#shared/notebook/titles'
import { walkBelow } from './notes/tree'
import type { OutlineController } from './outline-controller'

export function blockMenu(scope: Scope, outline: OutlineController, entry: ListEntry): MenuItems {
  const { notes, steps, list, textOf } = outline
  const urls = scope.service('TavrikUrlService')
  const toasts = scope.service('ToastService')
  const now = () => notes.get(entry.uuid) ?? entry
  const canEdit = outline.canEdit$.getValue()
  const branch = () => [entry.uuid, ...walkBelow(notes, now()).map(each => each.entry.uuid)]

  async function editAsMarkdown(): Promise<void> {
    const edited = await scope.service('TavrikUiDialogService').show('RichTextEditorDialog', {
      title: text('MARKDOWN_EDITOR'),
      text: textOf(now()),
      textType: 'markdown',
      allowSwitchingTextType: false,
    })
    if (edited) outline.take(() => steps().write(entry.uuid, edited.text))
  }
  const plainTitle = () =>
    scope.service('OutlineService').getPlainDisplayStringForEntry({ entry: now() }).replace(/\s+/g, ' ').trim()
  function toPage(): void {
    const title = toPageTitle(plainTitle()) || text('UNTITLED_PAGE')
    if (outline.take(() => steps().toPage(entry.uuid, title))) return
    toasts.create({
      type: 'warning',
      message: text('DUPLICATE_PAGE_NAME', { pageName: title }),
      showOkayButton: true,
      timeout: 'reading',
    })
  }
  async function moveBlock(): Promise<void> {
    const target = await findDialog(
      scope,
      'GlobalSearchDialog',
    )?.({
      title: text('MOVE_BLOCK'),
      resolveWithEntry: true,
      listIds: [outline.listId],
      searchInArchive: false,
      comesFirst: found => isPage(found, notes.keys),
    }).open()
    const found = target && notes.get((target as ListEntry).uuid)
    if (found && !outline.take(() => steps().moveBelow(entry.uuid, found)))
      toasts.create({ type: 'warning', message: text('OUTLINE.NOT_INTO_ITSELF'), timeout: 'reading' })
  }

  return [
    {
      title: text('COPY_BLOCK_REFERENCE'),
      icon: 'copy',
      onPress: () => void copyToClipboardWithToast(getSyntaxForBlockReference(entry.uuid), toasts),
    },
    {
      title: text('FILES.PREVIEW.COPY_LINK'),
      icon: 'link',
      onPress() {
        const place = { listShortId: allIdOf(list), entryAllId: allIdOf(now()) }
        void copyToClipboardWithToast(urls.getEntryHref({ ...place, absolute: true, includeView: false }), toasts)
      },
    },
    { title: text('FOCUS_ON_BLOCK'), icon: 'arrows-diagonal', onPress: () => outline.openListEntry(now()) },
    !tavrikIsOnMobilePhone && {
      title: text('OPEN_IN_SIDEPANEL'),
      icon: 'layout-sidebar-right',
      onPress: () => scope.service('QuillbrookDockedSidebarService').addEntryToSidebar(entry.uuid),
    },
    canEdit && {
      title: text('MARKDOWN_EDITOR'),
      icon: 'pencil',
      onPress: () => carryOut(editAsMarkdown()),
    },
    'line',
    { title: text('OPEN_ALL_ENTRIES'), icon: 'chevron-down', onPress: () => outline.setCollapsed(branch(), false) },
    { title: text('COLLAPSE_ALL_ENTRIES'), icon: 'chevron-right', onPress: () => outline.setCollapsed(branch(), true) },
    'line',
    canEdit && { title: text('CONVERT_BLOCK_TO_PAGE'), icon: 'hash', onPress: toPage },
    canEdit &&
      outline.context.taskList && {
        title: text('CONVERT_BLOCK_TO_TASK'),
        icon: 'circle-check',
        onPress: () => void outline.take(() => steps().toTask(entry.uuid, plainTitle() || text('NEW_TASK'))),
      },
    canEdit && {
      title: text('MOVE_BLOCK'),
      icon: 'arrows-move',
      onPress: () => carryOut(moveBlock()),
    },
    'line',
    outline.context.canArchive?.() && {
      title: text('BUTTONS.DELETE'),
      icon: 'trash',
      isDanger: true,
      onPress: () => void outline.take(() => steps().archive(entry.uuid)),
    },
  ]
}
