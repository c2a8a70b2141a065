import './rich-text-editor.css'
import { delay } from 'es-toolkit'
import type { ComponentChildren, FunctionComponent } from 'preact'
import {
  component,
  directive,
  insertTextAtCaretPosition,
  isSomeKindOfInput,
  normalizeUrl,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  text,
  uniqueName,
} from '#client/core'
import { dataURItoBlob, getFileFromBlob } from '#client/files'
import { classes, insertTyped, Loaded, load, type MenuItems, markOfPasted, plainTyped } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import { textTypes } from '#shared/constants/data-model/fields'
import { TavrikError } from '#shared/errors/errors'
import { mimetypeIs } from '#shared/files/mimetypes'
import { escapeHtml } from '#shared/text/escape'
import type { TextType } from '../texts/text-service'
import type { CaretPlace, EngineProps, TextEngine, UploadFile } from './engine'
import { SourceEditor } from './source-editor'
import { type Insertion, Toolbar } from './toolbar'

/** Where the text comes from and goes to. Read once; told of every change that somebody makes, and of no other. */
export interface TextApi {
  getText(): string | null | undefined
  setText(text: string): void
  getTextType(): TextType | null | undefined
  setTextType(textType: TextType): void
  /** Stores files that are put into the text. Without it pictures are taken by their address only. */
  uploadFile?: UploadFile
}

export interface ButtonInterface {
  /** Keys that are typed before the editor is there are kept for it. */
  focus(place?: CaretPlace): void
  /** For whoever closes the editor: what was just typed or put into the text stands in it then, unless that takes too long. */
  waitForText(): Promise<void>
}

export interface RichTextEditorProps {
  textApi: TextApi
  /** Names it where no label does. */
  label: string
  placeholder?: string
  /** With a place the caret goes there. */
  autofocus?: boolean | CaretPlace
  /** Unless they say false: the buttons, and the choice of the text's type. */
  showButtons?: boolean
  allowSwitchingTextType?: boolean
  onButtonInterface?: (buttons: ButtonInterface) => void
  /** Opens the same text in a larger editor. */
  onEnlarge?: () => void
  canEnlarge?: boolean
  /** To which the text belongs: their files can be put into it. */
  list?: List
  listEntry?: ListEntry
  /** At the end of the buttons: Cancel and Save. */
  children?: ComponentChildren
}

const { PLAIN, HTML } = textTypes
/** In pixels. Below it the bar holds the most needed tools only. */
const narrowWidth = 520
const maxWaitMs = 30_000
/** In letters. Smaller pictures, such as faces and signs, stay in the text itself. */
const maxEmbedded = 20_000

async function loadHtmlEditor(): Promise<FunctionComponent<EngineProps>> {
  try {
    return (await import('./html-editor')).HtmlEditor
  } catch (error) {
    throw navigator.onLine ? error : new TavrikError('NOT_AVAILABLE_OFFLINE')
  }
}

/** Edits plain text, markdown as its source, and HTML as people see it. */
export const RichTextEditor = component<RichTextEditorProps>('richTextEditor', (props, scope) => {
  const { label$, placeholder$, showButtons$, allowSwitchingTextType$, autofocus$, list$, listEntry$ } = props
  const api = props.textApi$.getValue()
  const texts = scope.service('TextfieldControlService')
  const confirms = scope.service('TavrikConfirmService')
  const dialogs = scope.service('TavrikUiDialogService')
  const type$ = ObservableValue<TextType>(api.getTextType() ?? PLAIN)
  /** With which the present editor began. */
  let opened = api.getText() ?? ''
  const engine$ = ObservableValue<TextEngine | undefined>(undefined)
  const htmlEditor = load(scope, [type$], type => (type === HTML ? loadHtmlEditor() : Promise.resolve(undefined)))
  const hasFailed$ = scope.ComputedObservableValue(() => htmlEditor.state$.getValue().at === 'failed')

  // What people type while the editor is on its way stands in a field of its own, input methods included.
  let early: HTMLTextAreaElement | undefined
  /** They have gone on to another field meanwhile, and type there. */
  let isLeft = false
  /** Until the editor puts it where the caret was meant to be, it stands at the end: whoever leaves now keeps it. */
  function keepEarlyText(event: Event): void {
    const typed = plainTyped((event.currentTarget as HTMLTextAreaElement).value)
    const added = peek(type$) === HTML ? escapeHtml(typed).replaceAll('\n', '<br>') : typed
    changeText(typed ? opened.replace(/(<\/p>)?$/, end => added + end) : opened)
  }
  const wanted = autofocus$.getValue()
  let wantedPlace = wanted === true ? 'end' : wanted || undefined
  const focus = (place: CaretPlace = 'end'): void => {
    const engine = peek(engine$)
    wantedPlace = engine ? undefined : place
    if (engine) engine.focus(place)
    else early?.focus({ preventScroll: true })
  }
  async function takeEngine(engine: TextEngine): Promise<void> {
    const field = early
    if (field?.matches(':focus') && field.hasAttribute('data-is-composing'))
      await new Promise(resolve => field.addEventListener('compositionend', resolve, { once: true }))
    const next = isLeft && document.activeElement
    engine$.setValue(engine)
    if ((wantedPlace && !next) || field?.value) {
      engine.focus(wantedPlace ?? 'end')
      if (field?.value) insertTyped(field.value, engine.insertText)
      if (next instanceof HTMLElement) next.focus({ preventScroll: true })
    }
    wantedPlace = undefined
  }
  /** With its formats and files, which only the editor can take. */
  function keepEarlyPaste(event: ClipboardEvent): void {
    if (!event.clipboardData) return
    event.preventDefault()
    insertTextAtCaretPosition(markOfPasted(event.clipboardData))
  }
  const holdEarly = directive<HTMLTextAreaElement>(element => {
    early = element
    if (wantedPlace) element.focus({ preventScroll: true })
    return undefined
  })
  // At once: on a busy machine somebody may save before a timer has run.
  props.onButtonInterface({ focus, waitForText })

  const changeText = (changed: string) => api.setText(changed)

  async function changeType(type: TextType): Promise<void> {
    const from = peek(type$)
    const read = () => api.getText() ?? ''
    if (type === from) return
    if (type === PLAIN && read() && !(await mayLoseContent(read(), from))) return
    let source: string
    let converted: string
    // The converter may have to be fetched, and people write on until it has answered.
    do {
      source = read()
      // What stood there as a word is one afterwards too.
      const given = from === PLAIN && type === HTML ? escapeHtml(source) : source
      converted = await texts.convertRichText(given, from, type)
    } while (source !== read())
    api.setTextType(type)
    if (converted !== source) api.setText(converted)
    opened = converted
    engine$.setValue(undefined)
    wantedPlace = 'end'
    type$.setValue(type)
  }
  async function mayLoseContent(source: string, from: TextType): Promise<boolean> {
    const { body } = new DOMParser().parseFromString(
      await texts.renderTextAsHTML({ text: source, textType: from }),
      'text/html',
    )
    if (!body.querySelector('table, img, video, audio, svg, a[tavrik-inline]')) return true
    return confirms.confirmAsBoolean({
      title: text('RICH_TEXT_EDITOR.LOSES_CONTENT.TITLE'),
      text: text('RICH_TEXT_EDITOR.LOSES_CONTENT.TEXT'),
      okButtonText: text('RICH_TEXT_EDITOR.LOSES_CONTENT.CONFIRM'),
    })
  }
  const typeItems = (): MenuItems =>
    allowSwitchingTextType$.getValue() === false
      ? []
      : texts.getTextTypeOptions().map(({ type, displayString }) => ({
          title: displayString,
          isSelected: type === type$.getValue(),
          onPress: () => void changeType(type),
        }))

  const { uploadFile } = api
  /** Files that are being stored, and stand in the text only then. */
  const arriving = new Set<Promise<void>>()
  function takeFiles(files: readonly File[]): boolean {
    const engine = peek(engine$)
    if (!uploadFile || !engine) return false
    const insertThere = engine.holdPlace()
    const insertion = Promise.allSettled(files.map(uploadFile)).then(results => {
      arriving.delete(insertion)
      const present = peek(engine$)
      if (scope.isEnded || !present) return
      // Whoever stores files says what became of those that are not.
      const stored = results.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
      const insertAll = () => stored.forEach(file => void insertFile(present, file))
      // The text may have changed its type meanwhile, and with it its editor.
      if (present === engine) insertThere(insertAll)
      else insertAll()
    })
    arriving.add(insertion)
    return true
  }
  function insertFile(engine: TextEngine, { id, shortId, listId, fileName, mimetype }: StoredFile): void {
    if (mimetypeIs.image(mimetype)) {
      const url = scope.service('TavrikFileService').imageUrl({ fileShortId: shortId, relative: true })
      engine.insertImage({ url, alt: fileName })
    } else {
      const url = scope.service('TavrikUrlService').fileUrl({ fileId: id, listId })
      engine.insertLink({ url, text: fileName, isMarked: true })
    }
  }
  /** Mails hold their pictures in the HTML itself, and with a few photos a text would be too long to be saved. */
  function storeEmbeddedPictures(html: string): void {
    if (!uploadFile || !peek(engine$)?.replacePictures || !html.includes('data:image/')) return
    const { images } = new DOMParser().parseFromString(html, 'text/html')
    const embedded = new Map([...images].map(picture => [picture.getAttribute('src') ?? '', picture.alt]))
    const isLarge = ([address]: [string, string]) =>
      /^data:image\/[^,]*;base64,/i.test(address) && address.length > maxEmbedded
    const pictures = [...embedded].filter(isLarge)
    const storing = Promise.allSettled(
      pictures.map(async ([address, name]) => {
        const { shortId } = await uploadFile(getFileFromBlob({ blob: dataURItoBlob(address), name: name || 'Image' }))
        const url = scope.service('TavrikFileService').imageUrl({ fileShortId: shortId, relative: true })
        peek(engine$)?.replacePictures?.(address, url)
      }),
    ).then(() => void arriving.delete(storing))
    arriving.add(storing)
  }
  async function waitForText(): Promise<void> {
    const whenSet = ($: Observable<unknown>) => new Promise<void>(resolve => ObservableValue.when($, () => resolve()))
    if (early?.value) await Promise.race([whenSet(engine$), whenSet(hasFailed$), delay(maxWaitMs)])
    if (arriving.size && navigator.onLine) await Promise.race([Promise.all(arriving), delay(maxWaitMs)])
  }

  /** The address of an entry, a list or a file shows what it leads to. */
  const { localEmbedProviders } = scope.service('TavrikEmbedRenderService')
  const isLocalAddress = (url: string): boolean =>
    /^https?:\/\/\S+$/.test(url) && localEmbedProviders.some(({ urlParser }) => urlParser(url))
  function takeTransfer(data: DataTransfer): boolean {
    const areFilesMeant = data.files.length && !scope.service('TavrikFileService').shouldPastedFilesBeIgnored(data)
    if (areFilesMeant) {
      const isTaken = takeFiles([...data.files])
      // Of a picture that was copied out of a page its address is left.
      if (!isTaken && !data.getData('text/html'))
        scope.service('ToastService').create({ type: 'warning', title: text('RICH_TEXT_EDITOR.TAKES_NO_FILES') })
      return isTaken
    }
    storeEmbeddedPictures(data.getData('text/html'))
    const url = data.getData('text/plain').trim()
    const engine = peek(engine$)
    if (!engine || peek(type$) === PLAIN || !isLocalAddress(url)) return false
    const selected = engine.getSelectedText()
    engine.insertLink({ url, text: selected || url, isMarked: !selected })
    return true
  }

  const ask = (title: string, placeholder?: string) =>
    confirms.prompt({ title, inputPlaceholder: placeholder }).catch(() => '')
  const insertions: Record<Insertion, (engine: TextEngine, button: Element | null) => unknown> = {
    async link(engine) {
      const selected = engine.getSelectedText()
      const url = normalizeUrl(
        await ask(text('RICH_TEXT_EDITOR.ADD_LINK.HEADING'), text('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER')),
      )
      if (url) engine.insertLink({ url, text: selected || url, isMarked: !selected && isLocalAddress(url) })
    },
    async image(engine) {
      if (uploadFile) return void choosePictures()
      const url = normalizeUrl(
        await ask(text('RICH_TEXT_EDITOR.ADD_IMAGE.URL_LABEL'), text('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER')),
      )
      if (url) engine.insertImage({ url, alt: '' })
    },
    async entry(engine, toggleElement) {
      const input = { initialText: engine.getSelectedText(), list: peek(list$), listEntry: peek(listEntry$) }
      const link = await dialogs.show(
        'RichTextAddTavrikDialog',
        input,
        toggleElement ? { toggleElement } : { mode: 'modal' },
      )
      if (link?.isImage) engine.insertImage({ url: link.linkUrl, alt: link.linkName })
      else if (link) engine.insertLink({ url: link.linkUrl, text: link.linkName, isMarked: true })
    },
    table: engine => engine.editTable(),
    async formula(engine) {
      const formula = await ask(text('RICH_TEXT_EDITOR.FORMULA'), 'a^2 + b^2 = c^2')
      if (formula.trim()) engine.insertFormula(formula.trim())
    },
    async emoji(engine, toggleElement) {
      const emoji = await dialogs.show('TavrikEmojiPicker', {}, toggleElement ? { toggleElement } : { mode: 'modal' })
      if (emoji) engine.insertText(emoji)
    },
  }
  const insert = async (insertion: Insertion, button: Element | null = null) => {
    const engine = peek(engine$)
    if (!engine) return
    await insertions[insertion](engine, button)
    if (!scope.isEnded) engine.focus()
  }
  function choosePictures(): void {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*', multiple: true })
    input.onchange = () => takeFiles([...(input.files ?? [])])
    input.click()
  }

  // What is typed here is nobody else's shortcut, but for the keys that save and leave.
  const identifier = uniqueName('tavrik-rich-text-editor')
  const events = scope.service('TavrikGlobalEventService')
  const isOurs = (event: Event) =>
    !(event instanceof KeyboardEvent) ||
    !(event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey)))
  const letKeysGo = () => events.releaseExclusiveKeyListenerAccess(identifier)
  scope.own(letKeysGo)
  const press = (event: KeyboardEvent) => {
    if (event.key.toLowerCase() !== 'k' || !(event.ctrlKey || event.metaKey) || event.shiftKey) return
    event.preventDefault()
    void insert('link')
  }

  const width$ = ObservableValue(narrowWidth)
  const measures = directive(observeSize({ outerWidth$: width$ }))

  const drawEditor = () => {
    const type = type$.getValue()
    const engineProps = {
      text: opened,
      label: label$.getValue(),
      placeholder: placeholder$.getValue(),
      onText: changeText,
      onReady: (engine: TextEngine) => void takeEngine(engine),
      onTransfer: takeTransfer,
    }
    if (type !== HTML) return <SourceEditor key={type} {...engineProps} isPlain={type === PLAIN} />
    const state = htmlEditor.state$.getValue()
    // An empty field would look as if the text were gone.
    if (state.at === 'failed') return <Loaded of={htmlEditor}>{() => null}</Loaded>
    const HtmlEditor = state.at === 'loaded' && state.value
    return HtmlEditor && <HtmlEditor key={type} {...engineProps} />
  }
  const offered = (): readonly Insertion[] =>
    type$.getValue() === PLAIN ? ['emoji'] : ['link', 'image', 'entry', 'table', 'formula', 'emoji']

  return () => {
    const type = type$.getValue()
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the fields inside it
      <div
        class={classes('tavrik-rich-text-editor', `tavrik-rich-text-editor--${type}`)}
        onFocusIn={() => events.requestExclusiveKeyListenerAccess(identifier, isOurs)}
        onFocusOut={letKeysGo}
        onKeyDown={press}
      >
        {!engine$.getValue() && (
          <textarea
            class="tavrik-rich-text-editor__early"
            ref={holdEarly}
            aria-label={label$.getValue()}
            onInput={keepEarlyText}
            onPaste={keepEarlyPaste}
            onFocus={() => (isLeft = false)}
            onBlur={({ relatedTarget }) =>
              (isLeft = relatedTarget instanceof Element && isSomeKindOfInput(relatedTarget))
            }
            onCompositionStart={({ currentTarget }) => currentTarget.setAttribute('data-is-composing', '')}
            onCompositionEnd={({ currentTarget }) => currentTarget.removeAttribute('data-is-composing')}
          />
        )}
        {drawEditor()}
        {(showButtons$.getValue() !== false || props.children$.getValue()) && (
          <div class="tavrik-rich-text-editor__foot" ref={measures}>
            {showButtons$.getValue() !== false && (
              <Toolbar
                engine={engine$.getValue()}
                isPlain={type === PLAIN}
                isNarrow={width$.getValue() < narrowWidth}
                insertions={offered()}
                onInsert={(insertion, button) => void insert(insertion, button)}
                typeItems={typeItems}
                canEnlarge={props.canEnlarge$.getValue() ?? false}
                onEnlarge={() => props.onEnlarge()}
              />
            )}
            <span class="tavrik-rich-text-editor__actions">{props.children$.getValue()}</span>
          </div>
        )}
      </div>
    )
  }
})
