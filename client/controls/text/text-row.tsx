/*
 * Shows the text of a field and swaps it for an editor in the same place as long as `draft$` holds
 * a draft. `begin` copies the stored text into the draft, and the editor reads and writes it
 * through `textApi`. Saving, giving up and enlarging all take the draft away with `close`, and
 * whoever comes second finds none and stops, so nothing is saved twice. Files uploaded meanwhile
 * are settled against the text that remains.
 */
import './text-row.css'
import {
  component,
  device,
  directive,
  ObservableValue,
  observeSize,
  peek,
  type Scope,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import {
  type ButtonInterface,
  type CaretPlace,
  RichText,
  RichTextEditor,
  type TextApi,
  type TextType,
} from '#client/rich-text'
import { Button, beginsByKey, classes, decideOnChanges, KeyboardButton } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { textTypes } from '#shared/constants/data-model/fields'
import { offerArchivedText, offerText } from '../edit/line-draft'
import { type CellProps, type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { toPlainText } from './plain-text'
import { uploadIntoText } from './upload-into-text'

interface Text {
  text: string
  textType: TextType
}

/**
 * What counts as part of the editor although it lies outside the row. `belongsHere` leaves out a
 * window that contains the row itself, or no press within the surrounding dialog would end the
 * editing.
 */
const opened = '.tavrik-ui-dialog-window, .tavrik-ui-toast'
/** In pixels. A longer text is shown whole only when somebody asks for it. */
const maxHeightPx = 400

/** A field says which type the texts of new entries have. */
const typeOf = ({ businessData }: ListElement): TextType => {
  const preset = businessData?.textType
  return Object.values(textTypes).find(type => type === preset) ?? textTypes.PLAIN
}
/**
 * The type stored with the entry wins. The preset of the field counts only while the entry has
 * none.
 */
const readText = ({ entry, element }: CellProps): Text => ({
  text: readValue(entry, element, 'text') ?? '',
  textType: readValue(entry, element, 'textType') ?? typeOf(element),
})

/** What somebody has written, and with what they began: a change from elsewhere takes none of it away. */
interface Draft {
  /**
   * What changes are measured against. It stays as it was even if the entry changes during the
   * editing.
   */
  began: Text
  now: Text
  wasArchived: boolean
  /**
   * Ends with the draft and takes the listener for presses elsewhere with it.
   */
  life: Scope
  place: CaretPlace
}

/** A text of any type, read and edited in the same place. A press elsewhere saves, and so does leaving. */
export const TextfieldElementControlRows = component<RowProps>('tavrikTextfieldElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText, save } = makeRowState(props, scope)
  const draft$ = ObservableValue<Draft | undefined>(undefined)
  const isExpanded$ = ObservableValue(false)
  const height$ = ObservableValue(0)
  let row: HTMLElement | undefined
  let isAsking = false
  /** Whoever ends by a key or a button goes on from the value. A press elsewhere takes the focus along. */
  let isFocusAwaited = false

  /** Menus and dialogs that the editor opens lie elsewhere on the page. */
  const belongsHere = (target: EventTarget): boolean =>
    target === row || (target instanceof Element && target.matches(opened) && !target.contains(row ?? null))

  /** The caret goes where somebody has pressed: the text does not move. */
  function begin(place: CaretPlace = 'end'): void {
    // A second start would overwrite the running draft and lose what was written in it.
    if (peek(readOnly$) || peek(draft$)) return
    const stored = readText(peek(cell$))
    const life = scope.child('text editor')
    // The whole path is checked, not just the target: a press usually hits something deep inside
    // the row or a menu. While the question about unsaved changes is open, no press saves.
    life.listen(document, 'pointerdown', event => {
      if (isAsking || event.composedPath().some(belongsHere)) return
      isFocusAwaited = false
      void finish()
    })
    isFocusAwaited = true
    const wasArchived = Boolean(peek(cell$).entry.deprecated_at)
    draft$.setValue({ began: stored, now: stored, wasArchived, life, place })
  }
  /** Many end with Enter. That line can't be seen, and two suppliers who differ by it alone would be two groups. */
  const withoutEmptyEnd = ({ text: written, textType }: Text) =>
    textType === textTypes.PLAIN ? written.replace(/\s*\n\s*$/, '') : written
  // Holds only what differs, so an empty object means that nothing has changed. With "Call" stored
  // and "Call\n" written as plain text, the end is cut, both are equal and no text is sent.
  const changesOf = ({ began, now }: Draft) => ({
    ...(now.text !== began.text && withoutEmptyEnd(now) !== began.text && { text: withoutEmptyEnd(now) }),
    ...(now.textType !== began.textType && { textType: now.textType }),
  })
  /** A text of another type can't be joined with what others have written meanwhile. */
  function saveDraft(draft: Draft): Promise<boolean> {
    const { began, now, wasArchived } = draft
    const changes = changesOf(draft)
    // Empty if the text is unchanged or was cleared: then there are no words to offer back.
    const written = changes.text && toPlainText(changes.text, now.textType)
    if (written) {
      // The right to change it was taken away meanwhile.
      if (peek(readOnly$)) offerText(scope, written, text('CONTROLS.NOT_SAVED'))
      else if (!wasArchived && peek(cell$).entry.deprecated_at)
        void offerArchivedText(scope, peek(cell$).entry, written)
    }
    // The text from the beginning goes along as the common base for joining, but only if the type
    // is still the same.
    return save(changes, now.textType === began.textType ? { text: began.text } : undefined)
  }
  function close(): Draft | undefined {
    const draft = peek(draft$)
    draft?.life.end()
    draft$.setValue(undefined)
    return draft
  }
  let buttons: ButtonInterface | undefined
  const isSaving$ = ObservableValue(false)
  async function finish(): Promise<void> {
    // Waiting has to come before `close`: text that the editor hands over later would find no
    // draft in `change` and be lost. Once the scope has ended, the draft is saved as it stands.
    if (!scope.isEnded) {
      isSaving$.setValue(true)
      await buttons?.waitForText()
      isSaving$.setValue(false)
    }
    const draft = close()
    if (!draft) return
    // Before the save, files that the final text no longer names are taken out of the entry.
    uploads.settle(draft.now.text)
    await saveDraft(draft)
  }
  async function giveUp(): Promise<void> {
    const draft = peek(draft$)
    if (!draft) return
    if (Object.keys(changesOf(draft)).length) {
      // Keeps presses on the question from counting as presses elsewhere, which would save before
      // somebody has decided.
      isAsking = true
      const decision = await decideOnChanges(scope.service('TavrikConfirmService').confirmUnsavedChanges())
      isAsking = false
      if (decision === 'stay') return
      if (decision === 'save') return finish()
    }
    close()
    // The old text stays, so files uploaded during this editing go, unless that text names them.
    uploads.settle(draft.began.text)
  }
  // Leaving the page part saves as well. Without a draft `finish` does nothing.
  scope.own(() => void finish())
  scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))
  function hasChanges(): boolean {
    const draft = peek(draft$)
    return draft !== undefined && Object.keys(changesOf(draft)).length > 0
  }

  const uploads = uploadIntoText(scope, () => peek(cell$).entry)
  const change = (changed: Partial<Text>) => {
    const draft = peek(draft$)
    // The draft is changed in place and `draft$` is not set, so typing doesn't redraw the row.
    if (draft) draft.now = { ...draft.now, ...changed }
  }
  const textApi: TextApi = {
    getText: () => peek(draft$)?.now.text,
    setText: written => change({ text: written }),
    getTextType: () => peek(draft$)?.now.textType,
    setTextType: textType => change({ textType }),
    uploadFile: uploads.file,
  }
  async function enlarge(): Promise<void> {
    await buttons?.waitForText()
    // The draft is closed before the dialog opens, so presses in the dialog no longer end the
    // editing here. From now on this function alone holds what was written.
    const draft = close()
    if (!draft) return
    const { element, entry } = peek(cell$)
    const list = peek(props.list$)
    const input = { ...draft.now, title: element.name, upload: uploads, list, listEntry: entry }
    const edited = await scope.service('TavrikUiDialogService').show('RichTextEditorDialog', input)
    // What was written before the dialog opened is kept, even if somebody leaves it at once.
    uploads.settle((edited ?? draft.now).text)
    // `began` is still the text from before the row was edited, so changes from the row and from
    // the dialog are saved as one.
    await saveDraft({ ...draft, now: edited ?? draft.now })
  }

  const press = (event: KeyboardEvent) => {
    const isSave = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
    // During composition Enter and Escape belong to the input method, which uses them to accept or
    // drop its suggestion.
    if (event.isComposing || (!isSave && event.key !== 'Escape')) return
    event.preventDefault()
    // Otherwise Escape would also reach whatever surrounds the row, such as the dialog it stands
    // in.
    event.stopPropagation()
    void (isSave ? finish() : giveUp())
  }
  const startByClick = (event: MouseEvent) => {
    const isOther = (event.target as Element).closest('a, button, .tavrik-embed') !== null
    // Links, buttons and embeds have their own use for a click, and a selection means that
    // somebody is marking text, not starting to write.
    if (!event.defaultPrevented && !isOther && !getSelection()?.toString())
      begin({ x: event.clientX, y: event.clientY })
  }
  const attach = directive((element: HTMLElement) => {
    row = element
    // An iPhone’s own “Done” is no press on the page.
    return scope.listen(element, 'tavrik-typing-done', () => {
      // The focus is still in the editor, so the editing goes on.
      if (element.contains(document.activeElement)) return
      isFocusAwaited = false
      void finish()
    })
  })
  const takesFocusBack = directive((button: HTMLElement) => {
    // Runs when the button is drawn again after the editor. The flag starts as false, so a row
    // that was just opened doesn't grab the focus, and it is reset so that later drawings don't
    // either.
    if (isFocusAwaited) button.focus({ preventScroll: true })
    isFocusAwaited = false
    return undefined
  })
  const measures = directive(observeSize({ outerHeight$: height$ }))

  const { getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
  const drawHint = () =>
    !tavrikIsOnMobile &&
    !getUserSettings().textfieldInfoDismissed && (
      <p class="tavrik-text-row__hint ui-muted">
        {text('CONTROLS.TEXTFIELD.HINT', { keys: device.isMacOS ? '⌘\u00a0Enter' : 'Ctrl\u00a0Enter' })}
        <Button
          kind="quiet"
          size="s"
          icon="x"
          label={text('UI.DIALOG.CLOSE')}
          onPress={() => void updateUserSettings({ textfieldInfoDismissed: true })}
        />
      </p>
    )

  const drawEditor = ({ element, entry }: CellProps, { place }: Draft) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys that end the editing inside it
    <div ref={attach} class="tavrik-text-row__editor" onKeyDown={press}>
      <RichTextEditor
        textApi={textApi}
        label={element.name}
        placeholder={emptyText('CONTROLS.TEXTFIELD.ENTER_A_TEXT')}
        list={props.list$.getValue()}
        listEntry={entry}
        canEnlarge
        onEnlarge={() => void enlarge()}
        autofocus={place}
        onButtonInterface={given => (buttons = given)}
      >
        <Button kind="quiet" onPress={() => void giveUp()}>
          {text('BUTTONS.CANCEL')}
        </Button>
        <Button kind="primary" isBusy={isSaving$.getValue()} onPress={() => void finish()}>
          {text('BUTTONS.SAVE')}
        </Button>
      </RichTextEditor>
      {drawHint()}
    </div>
  )
  return () => {
    const cell = cell$.getValue()
    const draft = draft$.getValue()
    if (draft) return drawEditor(cell, draft)
    const { text: written, textType } = readText(cell)
    const isReadOnly = readOnly$.getValue()
    // The inner element is measured, not the one that gets the class for cutting. At 650 pixels
    // the text is long and cut; after a press on the button it is still long but whole, and the
    // button offers to show less.
    const isLong = height$.getValue() > maxHeightPx
    const isCut = isLong && !isExpanded$.getValue()
    return (
      <div class="tavrik-text-row">
        <PropertyValue
          kind="text"
          isFixed={isReadOnly}
          class={classes('tavrik-text-row__value', isCut && 'tavrik-text-row__value--cut')}
          onClick={startByClick}
        >
          {!isReadOnly && (
            <KeyboardButton
              ref={takesFocusBack}
              label={text('CONTROLS.EDIT', { name: cell.element.name })}
              onPress={() => begin()}
              onKeyDown={beginsByKey(begin)}
            />
          )}
          {written ? (
            <div ref={measures}>
              <RichText text={written} textType={textType} />
            </div>
          ) : (
            <span class="ui-muted">{emptyText('CONTROLS.TEXTFIELD.ENTER_A_TEXT')}</span>
          )}
        </PropertyValue>
        {isLong && (
          <Button kind="quiet" size="s" onPress={() => isExpanded$.setValue(!peek(isExpanded$))}>
            {text(isCut ? 'CONTROLS.TEXTFIELD.SHOW_ALL' : 'CONTROLS.TEXTFIELD.SHOW_LESS')}
          </Button>
        )}
      </div>
    )
  }
})
