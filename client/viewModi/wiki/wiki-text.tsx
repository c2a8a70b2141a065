/**
 * A text that is read, and written in the same place: that of a page, or of the landing page.
 *
 * Always true: what somebody has written stays until it is saved or they discard it themselves. Neither a change from
 * elsewhere nor a refused save nor leaving the page takes any of it. Nor does saving take what others saved meanwhile,
 * unless people say so.
 */
import type { ComponentChildren } from 'preact'
import type { TextUploads } from '#client/controls'
import { component, directive, ObservableValue, peek, tavrikIsOnMobilePhone, text, uniqueName } from '#client/core'
import {
  type ButtonInterface,
  type CaretPlace,
  RichText,
  RichTextEditor,
  type TextApi,
  type TextType,
} from '#client/rich-text'
import { describeError } from '#client/shell'
import { Button, isFocusFree, Notice, ScrollPane, typingFor } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'
import { joinTexts } from '#shared/text/join-texts'
import type { WikiController } from './wiki-controller'

export interface WrittenText {
  text: string
  textType: TextType
}

interface WikiTextProps {
  /** As it is stored. */
  stored: WrittenText
  canEdit: boolean
  /** Rejects where it could not be saved. */
  onSave: (changed: WrittenText) => Promise<unknown>
  /** Gets what to ask before people leave the text for something new. */
  onLeave?: WikiController['onLeaveText']
  /** Names the text. */
  title: string
  /** What stands there while it is empty. */
  placeholder: string
  /** In the bar while the text is read. */
  tools: ComponentChildren
  /** Above the text. */
  head: ComponentChildren
  /** Stores files that are put into the text. */
  upload?: TextUploads
  list?: List
  listEntry?: ListEntry
}

const { cancelButtonClicked } = reasonsToCloseDialog
/** These do something else with the key. */
const takesEnter = 'a, button, input, textarea, select, summary, video, audio, iframe, [contenteditable], [role=dialog]'

const isSame = (one: WrittenText, other: WrittenText) => one.text === other.text && one.textType === other.textType

export const WikiText = component<WikiTextProps>('tavrikWikiText', (props, scope) => {
  const { stored$, canEdit$, title$, placeholder$, tools$, head$, list$, listEntry$ } = props
  const router = scope.service('TavrikRouter')
  const events = scope.service('TavrikGlobalEventService')
  const confirms = scope.service('TavrikConfirmService')
  /** What is being written, and with what it began. */
  const draft$ = ObservableValue<{ began: WrittenText; place: CaretPlace } | null>(null)
  let now: WrittenText = { text: '', textType: 'plain' }
  let buttons: ButtonInterface | undefined
  const isSaving$ = ObservableValue(false)
  const problem$ = ObservableValue('')

  const hasChanges = () => {
    const draft = peek(draft$)
    return draft !== null && !isSame(draft.began, now)
  }
  async function edit(place: CaretPlace = 'end'): Promise<void> {
    if (!peek(canEdit$) || peek(draft$)) return
    const began = peek(stored$)
    if (!tavrikIsOnMobilePhone) {
      now = began
      draft$.setValue({ began, place })
      return
    }
    const input = {
      ...began,
      title: peek(title$),
      upload: peek(props.upload$),
      list: peek(list$),
      listEntry: peek(listEntry$),
    }
    const edited = await scope.service('TavrikUiDialogService').show('RichTextEditorDialog', input)
    if (!edited) return peek(props.upload$)?.settle(began.text)
    now = edited
    draft$.setValue({ began, place })
    await save()
  }
  /** Keys go on from the button that comes back when the editor goes. */
  let isFocusAwaited = false
  const takesFocusBack = directive((button: HTMLElement) => {
    if (isFocusAwaited) scope.after(0, () => isFocusFree() && button.focus({ preventScroll: true }))
    isFocusAwaited = false
    return undefined
  })
  function discard(written = peek(draft$)?.began): void {
    peek(props.upload$)?.settle(written?.text)
    isFocusAwaited = true
    draft$.setValue(null)
    sent = undefined
    problem$.setValue('')
  }
  /** What was handed in last, and what was written here of it. */
  let sent: { written: WrittenText; joined: WrittenText } | undefined
  /** With what others have saved since it was begun. Nothing: people go on writing. */
  async function joinWithOthers(written: WrittenText, begun: WrittenText): Promise<WrittenText | undefined> {
    const stored = peek(stored$)
    const began = sent && isSame(stored, sent.joined) ? sent.written : begun
    if (isSame(stored, began) || isSame(stored, written)) return written
    const isOneType = new Set([began, stored, written].map(({ textType }) => textType)).size === 1
    const joined = isOneType ? joinTexts(began.text, stored.text, written.text) : undefined
    if (joined !== undefined) return { ...written, text: joined }
    const isReplaced = await confirms.confirmAsBoolean({
      title: text('WIKI_VIEW.CHANGED_BY_OTHERS.TITLE'),
      text: text('WIKI_VIEW.CHANGED_BY_OTHERS.TEXT'),
      okButtonText: text('WIKI_VIEW.CHANGED_BY_OTHERS.REPLACE'),
      okButtonClass: 'tavrik-button--danger',
      cancelButtonText: text('WIKI_VIEW.CHANGED_BY_OTHERS.GO_ON'),
    })
    return isReplaced ? written : undefined
  }
  /** False: it could not be saved, and is still being written. */
  async function save(): Promise<boolean> {
    if (peek(isSaving$)) return false
    isSaving$.setValue(true)
    problem$.setValue('')
    try {
      await buttons?.waitForText()
      const saved = now
      const begun = peek(draft$)?.began
      if (begun && hasChanges()) {
        const joined = await joinWithOthers(saved, begun)
        if (!joined) return false
        sent = { written: saved, joined }
        await props.onSave(joined)
      }
      const draft = peek(draft$)
      // Somebody wrote on while it was on its way.
      if (draft && !isSame(saved, now)) {
        draft$.setValue({ ...draft, began: saved })
        return false
      }
      discard(saved)
      return true
    } catch (error) {
      problem$.setValue(describeError(TavrikError.from(error)))
      return false
    } finally {
      isSaving$.setValue(false)
    }
  }

  // ---- Nobody leaves what is not saved without a word
  scope.own(events.confirmUnsavedChangesBeforeUnload(hasChanges))
  let isAsking = false
  /** True: nothing is left to lose. */
  async function mayLeave(): Promise<boolean> {
    isAsking = true
    try {
      await confirms.confirmUnsavedChanges()
      return await save()
    } catch (reason) {
      if (reason !== cancelButtonClicked) return false
      discard()
      return true
    } finally {
      isAsking = false
    }
  }
  scope.own(
    router.transitionService.onStart({}, transition => {
      if (!hasChanges()) return undefined
      if (isAsking) return false
      const target = transition.targetState()
      void mayLeave().then(isFree => {
        if (isFree) void router.stateService.go(target.name(), target.params())
      })
      return false
    }) as () => void,
  )

  async function askBeforeLeaving(): Promise<boolean> {
    // The first words may still be on their way into the editor.
    if (peek(draft$)) await buttons?.waitForText()
    return !hasChanges() || (await mayLeave())
  }
  scope.own(props.onLeave(askBeforeLeaving) ?? (() => {}))

  // ---- Keys
  const access = uniqueName('tavrik-wiki-text')
  scope.own(events.requestExclusiveKeyListenerAccess(access, () => peek(draft$) !== null))
  const press = (event: KeyboardEvent) => {
    const isSave = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
    if (event.isComposing || (!isSave && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    if (isSave) void save()
    else if (hasChanges()) void mayLeave()
    else discard()
  }
  const isToWrite = (event: Event) =>
    event instanceof KeyboardEvent &&
    event.key === 'Enter' &&
    !(event.ctrlKey || event.metaKey || event.shiftKey || event.altKey || event.defaultPrevented) &&
    event.target instanceof Element &&
    !event.target.closest(takesEnter) &&
    peek(canEdit$) === true &&
    peek(draft$) === null
  scope.own(events.requestExclusiveKeyListenerAccess(`${access}-enter`, isToWrite))
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    if (!isToWrite(event) || !events.hasKeyListenerAccess(`${access}-enter`, event)) return
    event.preventDefault()
    void edit()
  })
  const onBodyClicked = (event: MouseEvent) => {
    const isOther = (event.target as Element).closest('a, button, input, .tavrik-embed') !== null
    const isMoved = events.didCursorMoveDuringLastClick()
    if (!event.defaultPrevented && !isOther && !isMoved) void edit({ x: event.clientX, y: event.clientY })
  }

  const textApi: TextApi = {
    getText: () => now.text,
    setText: written => {
      now = { ...now, text: written }
    },
    getTextType: () => now.textType,
    setTextType: textType => {
      now = { ...now, textType }
    },
    uploadFile: peek(props.upload$)?.file,
  }

  // Its editor gets what its author has typed since it was named.
  const typing = typingFor(peek(listEntry$)?.uuid)
  if (typing) void edit()

  const drawTools = () => {
    if (!draft$.getValue())
      return (
        <>
          {tools$.getValue()}
          {canEdit$.getValue() && (
            <Button ref={takesFocusBack} icon="pencil" onPress={() => void edit()}>
              {text('WIKI_VIEW.EDIT')}
            </Button>
          )}
        </>
      )
    return (
      <>
        <span class="ui-push" />
        <Button kind="quiet" onPress={() => (hasChanges() ? void mayLeave() : discard())}>
          {text('BUTTONS.CANCEL')}
        </Button>
        <Button kind="primary" isBusy={isSaving$.getValue()} onPress={() => void save()}>
          {text('BUTTONS.SAVE')}
        </Button>
      </>
    )
  }
  const drawText = () => {
    const draft = draft$.getValue()
    if (draft)
      return (
        <RichTextEditor
          textApi={textApi}
          label={title$.getValue()}
          placeholder={placeholder$.getValue()}
          list={list$.getValue()}
          listEntry={listEntry$.getValue()}
          autofocus={draft.place}
          onButtonInterface={given => (buttons = given)}
        />
      )
    const { text: written, textType } = stored$.getValue()
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the button in the bar does the same
      // biome-ignore lint/a11y/useKeyWithClickEvents: for the keyboard
      <div class="tavrik-wiki__text" onClick={onBodyClicked}>
        {written ? (
          <RichText text={written} textType={textType} />
        ) : (
          <p class="ui-muted">{canEdit$.getValue() ? placeholder$.getValue() : text('WIKI_VIEW.NO_TEXT')}</p>
        )}
      </div>
    )
  }
  return () => (
    <article
      class="tavrik-wiki__reader"
      onKeyDown={draft$.getValue() ? press : undefined}
      onFocusIn={draft$.getValue() ? typing?.play : undefined}
    >
      <header class="ui-bar tavrik-wiki__bar">{drawTools()}</header>
      {problem$.getValue() && (
        <Notice
          kind="error"
          action={
            <Button size="s" onPress={() => void save()}>
              {text('BUTTONS.TRY_AGAIN')}
            </Button>
          }
        >
          {text('WIKI_VIEW.NOT_SAVED')} {problem$.getValue()}
        </Notice>
      )}
      <ScrollPane class="tavrik-wiki__paper ui-scroll tavrik-wiki-view__scroll-container" axis="y">
        <div class="tavrik-wiki__column">
          {head$.getValue()}
          {drawText()}
        </div>
      </ScrollPane>
    </article>
  )
})
