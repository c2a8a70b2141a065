/**
 * The composer of chats, feeds and remarks on documents: the text, what goes with it, what it answers, and a voice
 * message. It only edits a state that its surroundings have made.
 */
import './composer.css'
import { throttle } from 'es-toolkit'
import {
  afterPaint,
  component,
  directive,
  ignoreCancel,
  ObservableValue,
  peek,
  TavRepeat,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import {
  type Autofocus,
  Button,
  canRecordAudio,
  DialogToggle,
  fileDragAndDrop,
  findDialog,
  formatSeconds,
  isUpload,
  keptFromToasts,
  type MenuItems,
  MenuToggle,
  rulesOf,
  sourcesOf,
} from '#client/ui'
import { broadcastTypes } from '#shared/constants/data-model/activities'
import { gatherAttachments } from './attachments'
import type { ComposerState } from './composer-state'
import { giveBackWhenGone } from './give-back'
import { holdAttachments } from './held-attachments'
import { keyOfDraft, MessageField, type MessageFieldHandle } from './message-field'
import { PendingAttachment } from './pending-attachment'
import { makeRecording, startsWhenHeld } from './recording'

interface ChatCommentInputProps {
  chatInputLogic: ComposerState
  /** The field takes the focus when it is shown, unless this is false. */
  autofocus?: Autofocus
  placeholder?: string
}

const typingPauseMs = 1000

export const ChatCommentInput = component<ChatCommentInputProps>(
  'tavrikChatCommentInput',
  ({ chatInputLogic$, autofocus$, placeholder$ }, scope) => {
    const state = peek(chatInputLogic$)
    const { message$, enrichments$, replyTo$, audioRecorder$, disabled$ } = state
    giveBackWhenGone(scope, state)
    const ChatService = scope.service('ChatService')
    const draftKey = keyOfDraft(state, scope.service('AuthenticationService').getCurrentUserId())
    const waiting = holdAttachments(scope, state, draftKey)
    const attachments = gatherAttachments(scope, state, waiting.add)
    const recording = makeRecording(scope, state, attachments.addFiles, waiting.keepsRecording)
    const dialogs = scope.service('TavrikUiDialogService')
    const searchEntry = findDialog(scope, 'GlobalSearchDialog')
    const shell = scope.service('DeviceShell')
    const isRecordingOffered = canRecordAudio(shell)
    const fileInput = { current: null as HTMLInputElement | null }
    const isOver$ = ObservableValue(false)
    const hasContent$ = scope.ComputedObservableValue(
      () => Boolean(message$.getValue().trim()) || enrichments$.getValue().length > 0,
    )
    let field: MessageFieldHandle | undefined

    const broadcast = findBroadcast()
    const tellTyping = throttle(() => broadcast(broadcastTypes.TYPING_COMMENT), typingPauseMs, { edges: ['leading'] })
    scope.own(() => tellTyping.cancel())
    scope.own(recording.seconds$.onChange(() => broadcast(broadcastTypes.RECORDING_AUDIO)))
    scope.own(replyTo$.onChange((message, before) => message && message.uuid !== before?.uuid && field?.focus()))
    // The text is kept over a reload; files and recordings can't be.
    scope.own(
      scope
        .service('TavrikGlobalEventService')
        .confirmUnsavedChangesBeforeUnload(() => peek(enrichments$).length > 0 || Boolean(peek(audioRecorder$))),
    )

    function findBroadcast(): (type: string) => void {
      const store = scope.service('TavrikStore')
      const entry = peek(state.listEntry$)
      const list = peek(state.list$)
      const workspace = peek(state.workspace$)
      const target = entry
        ? store.entry({ listId: entry.listId, uuid: entry.uuid })
        : list?.id
          ? store.list({ id: list.id })
          : workspace?.id && store.workspace({ id: workspace.id })
      // Nobody misses such a message.
      return type => target && void target.broadcast({ type }).catch(() => {})
    }

    function send(): void {
      if (!peek(hasContent$)) return
      tellTyping.cancel()
      state.create()?.catch(error => ChatService.tellFailure(error, text('CHATS.NOT_SENT')))
    }
    const sendRecording = () => void recording.stop().then(send)
    const held = directive(startsWhenHeld(scope, () => void recording.start()))

    const choose = (opened: Promise<void>) => opened.catch(ignoreCancel)
    const items = (): MenuItems => [
      !shell && { title: text('COMPOSER.FILE'), icon: 'paperclip', onPress: () => fileInput.current?.click() },
      ...sourcesOf(scope, fileRules).map(({ title, icon, selectFiles }) => ({
        title: title(),
        icon,
        onPress: () => void choose(selectFiles().then(files => attachments.addFiles(files.filter(isUpload)))),
      })),
      searchEntry && {
        title: text('COMPOSER.ENTRY'),
        icon: 'circle-check',
        onPress: () => void choose(searchEntry({ resolveWithEntry: true }).open().then(attachments.addEntry)),
      },
    ]
    const takesDrops = directive(
      fileDragAndDrop(scope, attachments.addFiles, { filesDraggedOver$: isOver$, addOverlay: true }),
      keptFromToasts,
    )
    function paste({ clipboardData }: ClipboardEvent): void {
      if (clipboardData && !clipboardData.files.length) attachments.addLinksIn(clipboardData.getData('text/plain'))
    }
    const ownPastes = scope.service('TavrikFileService').onFilesPasted(files => {
      if (document.activeElement && takesKeys(document.activeElement)) attachments.addFiles(files)
    })
    scope.own(ownPastes)
    const root = { current: null as HTMLElement | null }
    const takesKeys = (element: Element) => Boolean(root.current?.contains(element))

    /**
     * With the focus the bar above a phone's keyboard comes, and takes the room in which the line stands. After a file was
     * chosen nothing else would bring the line back.
     */
    function keepInSight({ target }: FocusEvent): void {
      if ((target as HTMLElement).isContentEditable)
        afterPaint(scope, () => root.current?.scrollIntoView({ block: 'nearest' }))
    }

    function turnAway(): boolean {
      if (!peek(replyTo$)) return false
      replyTo$.setValue(null)
      return true
    }

    const drawReply = () => {
      const message = replyTo$.getValue()
      if (!message) return null
      return (
        <div class="ui-composer__reply">
          <span class="ui-bubble__quote ui-truncate" dir="auto">
            <b>{ChatService.getUserStringForActivity(message)}</b> {ChatService.getCommentDisplayString(message)}
          </span>
          <Button
            class="ui-push"
            kind="quiet"
            size="s"
            icon="x"
            label={text('COMPOSER.NO_REPLY')}
            onPress={() => replyTo$.setValue(null)}
          />
        </div>
      )
    }

    const drawRecording = () => (
      <div class="ui-composer__line tavrik-composer__recording" role="status">
        <Button kind="quiet" icon="trash" label={text('COMPOSER.DISCARD_RECORDING')} onPress={recording.cancel} />
        <span class="tavrik-composer__dot" aria-hidden="true" />
        <span class="ui-number">{formatSeconds(recording.seconds$.getValue())}</span>
        <span class="ui-muted ui-truncate">{text('FILES.RECORDING')}</span>
        <Button
          class="ui-push"
          kind="quiet"
          icon="player-stop"
          label={text('COMPOSER.STOP_RECORDING')}
          onPress={() => void recording.stop()}
        />
        <Button kind="primary" icon="arrow-up" label={text('COMPOSER.SEND')} onPress={sendRecording} />
      </div>
    )

    const placeholder = () => placeholder$.getValue() ?? text('COMPOSER.MESSAGE')
    return () => (
      <div
        class="ui-composer tavrik-composer"
        ref={element => {
          root.current = element
          return takesDrops(element)
        }}
        onFocusIn={keepInSight}
      >
        {(replyTo$.getValue() || enrichments$.getValue().length > 0) && (
          <div class="ui-composer__with">
            {drawReply()}
            <TavRepeat each$={enrichments$} by="uuid">
              {enrichment$ => (
                <PendingAttachment
                  enrichment$={enrichment$}
                  onRemove={() => attachments.remove(peek(enrichment$).uuid)}
                />
              )}
            </TavRepeat>
          </div>
        )}
        {audioRecorder$.getValue() && drawRecording()}
        <div class="ui-composer__line" hidden={Boolean(audioRecorder$.getValue())}>
          <input
            ref={fileInput}
            type="file"
            hidden
            multiple
            onChange={({ currentTarget }) => {
              attachments.addFiles([...(currentTarget.files ?? [])])
              currentTarget.value = ''
              field?.focus()
            }}
          />
          <MenuToggle items={items}>
            <Button kind="quiet" icon="plus" label={text('COMPOSER.ATTACH')} />
          </MenuToggle>
          <MessageField
            state={state}
            placeholder={placeholder()}
            autofocus={autofocus$.getValue() ?? !tavrikIsOnMobile}
            onSend={send}
            onTyping={tellTyping}
            onPaste={paste}
            onEscape={turnAway}
            onReady={handle => {
              field = handle
            }}
          />
          {!tavrikIsOnMobile && (
            <DialogToggle
              opens={() => dialogs.createDialog('TavrikEmojiPicker')}
              onResult={emoji => field?.insert(emoji)}
            >
              <Button kind="quiet" icon="mood-smile" label={text('COMPOSER.EMOJI')} />
            </DialogToggle>
          )}
          {hasContent$.getValue() || !isRecordingOffered ? (
            <Button
              kind="primary"
              icon="arrow-up"
              label={text('COMPOSER.SEND')}
              disabled={!hasContent$.getValue() || disabled$.getValue()}
              // The field keeps the focus, and a phone its keyboard.
              onPointerDown={event => event.preventDefault()}
              onPress={send}
            />
          ) : (
            <Button
              kind="quiet"
              icon="microphone"
              label={text('COMPOSER.RECORD')}
              ref={held}
              onPress={() => void recording.start()}
            />
          )}
        </div>
      </div>
    )
  },
)

/** Links are pasted, and voice has a button of its own. */
const fileRules = rulesOf({ allowLinks: false, allowAudio: false })
