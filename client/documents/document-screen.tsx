import './documents.css'
import type { Editor } from '@tiptap/core'
import { shuffle, uniqBy } from 'es-toolkit'
import {
  component,
  directive,
  ignoreCancel,
  ObservableValue,
  peek,
  type TextKey,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { NavigationBar } from '#client/navigation'
import {
  Avatar,
  Button,
  classes,
  DialogToggle,
  findDialog,
  type IconName,
  Loaded,
  load,
  movesAmong,
  Notice,
  ScrollPane,
  SkeletonRows,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import { categoryColors } from '#shared/formats/colors'
import { DocumentEditor, type PresentUser } from './document-editor'
import { DocumentEditorLogic, type SyncedDocument } from './sync/document-editor-logic'
import { focused } from './toolbar/editor-options'
import { DocumentEditorToolbar } from './toolbar/editor-toolbar'

const keyAccess = 'tavrik-document-shortcuts'
/** In milliseconds, for the dialogs of a phone to go. */
const closingTime = 300

/** A workspace that is one text, which several people write at once. */
export const DocumentScreen = component<{ initialWorkspace: Workspace }>(
  'tavrikDocument',
  ({ initialWorkspace$ }, scope) => {
    const initial = peek(initialWorkspace$)
    const workspaceId = initial.id
    const workspace$ = scope.ComputedObservableValue(
      () => scope.service('WorkspacesAndListsLiveCache').workspacesById$.getValue()[workspaceId] ?? initial,
    )
    const store = scope.service('TavrikStore')
    const events = scope.service('TavrikGlobalEventService')
    const bus = scope.service('ApplicationEventBus')
    const dialogs = scope.service('TavrikUiDialogService')
    const { currentUser$ } = scope.service('AuthenticationService')
    const editor$ = ObservableValue<Editor | null>(null)

    // ---- What its user may do
    const canEdit$ = ObservableValue<boolean | null>(null)
    const wasWriter$ = ObservableValue(false)
    scope.own(
      store
        .currentUser()
        .hasPermissionsStream({ workspaceId, permissions: ['updateDocuments'] })
        .subscribe(canEdit => {
          wasWriter$.setValue(peek(canEdit$) === true && !canEdit)
          canEdit$.setValue(canEdit)
        }),
    )

    // ---- The text
    const needed = {
      TavrikStore: store,
      ApplicationEventBus: bus,
      ToastService: scope.service('ToastService'),
      TavrikGlobalEventService: events,
    }
    const opened = new Set<SyncedDocument>()
    const document = load(scope, async () => {
      const synced = DocumentEditorLogic(needed, { workspace: initial, canEdit: () => peek(canEdit$) === true })
      opened.add(synced)
      try {
        await synced.whenLoaded
        return synced
      } catch (error) {
        synced.destroy()
        throw error
      }
    })
    scope.own(() => opened.forEach(synced => void synced.destroy()))
    // What was dropped is not to stay in sight.
    scope.own(bus.on(`tavrik-document-reset-${workspaceId}`, document.reload))

    // ---- Who is here
    const colors = shuffle(
      categoryColors.flatMap(({ colorHex, showOnlyInExtendedPicker }) => (showOnlyInExtendedPicker ? [] : colorHex)),
    )
    const present = (): PresentUser => {
      const { id = 0, displayname = '' } = peek(currentUser$) ?? {}
      return { id, name: displayname, color: colors[id % colors.length] ?? (colors[0] as string) }
    }
    const others$ = ObservableValue<readonly PresentUser[]>([])
    function followOthers({ awareness, doc }: SyncedDocument): void {
      const tell = () => {
        const states = [...awareness.getStates()].flatMap(([id, { user }]) => (id !== doc.clientID && user ? user : []))
        others$.setValue(uniqBy(states as PresentUser[], ({ id }) => id))
      }
      awareness.on('change', tell)
      tell()
    }
    scope.own(document.state$.stream(state => state.at === 'loaded' && followOthers(state.value)))

    // ---- Keys: here they take back what was written in the text, and print it without the screen around it
    const { isUndo, isRedo } = scope.service('ShortcutService')
    const isPrint = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent) =>
      (ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === 'p'
    const isForText = (event: Event) =>
      event instanceof KeyboardEvent && (isUndo(event) || isRedo(event) || isPrint(event))
    const isTyped = (event: Event) =>
      peek(editor$)?.isFocused === true && !(event instanceof KeyboardEvent && event.key === 'Escape')
    scope.own(events.requestExclusiveKeyListenerAccess(keyAccess, event => isForText(event) || isTyped(event)))
    scope.listen<KeyboardEvent>(window, 'keydown', event => {
      const editor = peek(editor$)
      if (!editor || !events.hasKeyListenerAccess(keyAccess, event)) return
      if (isPrint(event)) {
        event.preventDefault()
        if (!event.repeat && !peek(isPrinting$)) void print()
        return
      }
      if (!editor.isEditable || editor.isFocused) return
      event.preventDefault()
      if (isUndo(event)) focused(editor).undo().run()
      else if (isRedo(event)) focused(editor).redo().run()
    })

    // ---- A passage that a comment is about
    scope.own(
      bus.on('tavrik-document-comment-enrichment-clicked', ({ activity }) => {
        const highlight = () => void peek(editor$)?.commands.highlightComment(activity.uuid)
        if (!tavrikIsOnMobilePhone || !peek(dialogs.openDialogContainers$).length) return highlight()
        void Promise.allSettled([dialogs.closeAllDialogs()]).then(() => scope.after(closingTime, highlight))
      }),
    )

    // ---- The tools at the end of the bar
    const isPrinting$ = ObservableValue(false)
    async function print(): Promise<void> {
      const editor = peek(editor$)
      if (!editor) return
      editor.commands.blur()
      isPrinting$.setValue(true)
      try {
        const { printDocument } = await import('./print/print-document')
        await printDocument({ title: peek(workspace$).name, editor: editor.view.dom })
      } catch (error) {
        console.error('The document could not be printed', error)
        scope.service('ToastService').error(text('DOCUMENT.NOT_PRINTED'), { message: text('DOCUMENT.TRY_AGAIN') })
      } finally {
        isPrinting$.setValue(false)
      }
    }
    const openVersions = (documentEditorLogic: SyncedDocument) =>
      void dialogs
        .show('TavrikDocumentVersionsDialog', {
          documentEditorLogic,
          workspace: peek(workspace$),
          canEdit: peek(canEdit$) === true,
        })
        .catch(ignoreCancel)
    const openChat = () => void scope.service('OpenChatService').openChat({ workspace: peek(workspace$) })

    const drawOthers = () =>
      others$.getValue().length > 0 && (
        <ul class="tavrik-document__present" aria-label={text('DOCUMENT.PRESENT')}>
          {others$.getValue().map(({ id, name, color }) => (
            <li key={id} data-color={color}>
              <Avatar name={name} size="m" />
            </li>
          ))}
        </ul>
      )
    const members = findDialog(scope, 'WorkspaceAccessDialog')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const drawShare = () =>
      members &&
      !tavrikIsOnMobilePhone &&
      hasPermissionsInResource({ workspaceId, permissions: ['createWorkspaceAccesses'] }) && (
        <DialogToggle opens={() => members({ workspace: peek(workspace$) })}>
          <Button icon="share-2">{text('BUTTONS.SHARE')}</Button>
        </DialogToggle>
      )
    const drawStep = (step: 'undo' | 'redo', icon: IconName, title: TextKey) => {
      const editor = editor$.getValue()
      return (
        <Button
          kind="quiet"
          icon={icon}
          label={text(title)}
          repeats
          disabled={!editor?.can()[step]()}
          onPress={() => editor && focused(editor)[step]().run()}
        />
      )
    }
    const moves = directive(movesAmong(scope, 'button'))
    const drawTools = (synced: SyncedDocument) => (
      <div
        ref={moves}
        class="ui-toolbar tavrik-document__tools"
        role="toolbar"
        aria-label={text('RICH_TEXT_EDITOR.TOOLS')}
        // A press leaves the caret where it is.
        onMouseDown={event => event.preventDefault()}
      >
        {canEdit$.getValue() ? (
          <>
            <div class="ui-toolbar__group">
              {drawStep('undo', 'arrow-back-up', 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDO')}
              {drawStep('redo', 'arrow-forward-up', 'RICH_TEXT_EDITOR.BUTTON_BAR.REDO')}
            </div>
            <DocumentEditorToolbar editor$={editor$} workspace$={workspace$} />
          </>
        ) : (
          <span class="tavrik-document__reader">{text('DOCUMENT.ONLY_READER')}</span>
        )}
        <span class="tavrik-document__more-tools">
          <Button
            kind="quiet"
            icon="printer"
            label={text('DOCUMENT.PRINT')}
            isBusy={isPrinting$.getValue()}
            onPress={() => void print()}
          />
          <Button kind="quiet" icon="history" class="tavrik-document__worded" onPress={() => openVersions(synced)}>
            <span class="tavrik-document__words">{text('DOCUMENT.VERSIONS')}</span>
          </Button>
          <Button kind="quiet" icon="message-circle" class="tavrik-document__worded" onPress={openChat}>
            <span class="tavrik-document__words">{text('DOCUMENT.CHAT')}</span>
          </Button>
        </span>
      </div>
    )
    const skeleton = (
      <div class="tavrik-document__skeleton">
        <SkeletonRows />
      </div>
    )

    const chats = scope.service('DockedChatsService')
    const isChatOpen = () => chats.dockedChats$.getValue().some(({ uuid }) => chats.isOpen(uuid))
    /** The folded list of all chats stands between an open one and the edge. */
    const classOfPlace = () =>
      isChatOpen() &&
      classes(
        'tavrik-document--beside-chat',
        chats.isChatPanelDocked$.getValue() && 'tavrik-document--beside-folded-chats',
      )

    return () => (
      <main class={classes('ui-sheet tavrik-document', classOfPlace())}>
        <NavigationBar>
          {drawOthers()}
          {drawShare()}
        </NavigationBar>
        <Loaded of={document} skeleton={skeleton}>
          {synced =>
            canEdit$.getValue() === null ? (
              skeleton
            ) : (
              <>
                {drawTools(synced)}
                {wasWriter$.getValue() && <Notice kind="warning">{text('DOCUMENT.ONLY_READER_NOW')}</Notice>}
                <ScrollPane class="tavrik-document__paper ui-scroll" axis="y" isPrimary={initial.uuid}>
                  <DocumentEditor
                    key={synced.doc.clientID}
                    workspace={initial}
                    synced={synced}
                    user={present()}
                    canEdit$={canEdit$}
                    editor$={editor$}
                  />
                </ScrollPane>
              </>
            )
          }
        </Loaded>
      </main>
    )
  },
)
