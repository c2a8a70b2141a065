/**
 * Keeps a copy of what stands unsaved in the fields of each window on the device: a browser that crashes, or a battery
 * that is empty, leaves no time to save. The next window that opens offers the texts to their author.
 */
import { throttle } from 'es-toolkit'
import { type DBSchema, openDB } from 'idb'
import {
  copyToClipboardWithToast,
  getPlainTextValueOfContentEditableElement,
  type Needs,
  peek,
  text,
} from '#client/core'
import { typedInVain, typedUnheard } from '#client/ui'
import { createUUID } from '#shared/utils/random'
import { typedInto } from './unsaved-text'
import { readUnsentMessages } from './unsent-messages'

interface Copies extends DBSchema {
  windows: { key: string; value: { userUuid: string; texts: readonly string[] } }
}

/** What was typed for longer than this is safe. */
const maxLossMs = 500
/** Each window holds its own, so that the others know which ones are gone. */
const windowLock = 'tavrik-typing '

/** Fields of codes and passwords. */
const secret = '[type=password], [spellcheck=false], [autocomplete]:not([autocomplete=off])'
/** What is typed in here stays unsaved when the focus goes elsewhere. */
const keepsText = '.tavrik-ui-dialog-window'
/** The store has each key of a document already, and the tab each one of a message. */
const savesByItself = '.tavrik-document__text, .ui-composer'

/** What would be lost of fields if the page were gone now. */
const readUnsavedTexts = (): string[] =>
  [...typedInto]
    .filter(
      field =>
        field.isConnected &&
        (field === document.activeElement || field.closest(keepsText)) &&
        !field.matches(secret) &&
        !field.closest(savesByItself),
    )
    .map(field =>
      ('value' in field ? String(field.value) : getPlainTextValueOfContentEditableElement({ element: field }))
        // Browsers write the second of two spaces like this.
        .replace(/\u00a0/g, ' ')
        .trim(),
    )
    .filter(Boolean)

const open = () => openDB<Copies>('tavrik-typing', 1, { upgrade: opened => void opened.createObjectStore('windows') })

/** For whoever signs out, in all windows. What others have typed waits for them. */
export async function deleteTypedCopies(ofUser: string): Promise<void> {
  // A browser that keeps nothing has no copies either.
  const database = await open().catch(() => undefined)
  if (!database) return
  const { store, done } = database.transaction('windows', 'readwrite')
  const deleteAll = async () => {
    for (const key of await store.getAllKeys()) if ((await store.get(key))?.userUuid === ofUser) await store.delete(key)
  }
  await Promise.all([deleteAll(), done]).finally(() => database.close())
}

type Dependencies = Needs<'AuthenticationService' | 'TavrikGlobalEventService' | 'ToastService' | 'Areas' | 'PageScope'>

export async function keepTypedCopies({
  AuthenticationService: { currentUser$, isAuthenticated$ },
  TavrikGlobalEventService: { hasChangesNobodyWasAskedAbout },
  ToastService,
  Areas,
  PageScope,
}: Dependencies): Promise<void> {
  const offer = (message: string, onClose?: () => void) =>
    ToastService.create({
      type: ToastService.ERROR,
      title: text('CONTROLS.NOT_SAVED'),
      message,
      showCustomButton: true,
      customButtonText: text('CONTROLS.COPY_TEXT'),
      onCustomButtonClicked: () => void copyToClipboardWithToast(message, ToastService),
      ...(onClose && { onClose }),
    })
  PageScope.listen<CustomEvent<string>>(window, typedInVain, event => {
    event.preventDefault()
    offer(event.detail)
  })
  for (const typed of typedUnheard.splice(0)) offer(typed)
  // Without locks nobody could tell a window that is gone from one in which somebody still writes.
  if (!navigator.locks) return
  let database = await open()
  PageScope.own(() => database.close())
  const ownWindow = createUUID()
  await new Promise<void>((resolve, reject) => {
    const hold = () =>
      new Promise<void>(letGo => {
        PageScope.own(letGo)
        resolve()
      })
    navigator.locks.request(windowLock + ownWindow, hold).catch(reject)
  })

  let written = '[]'
  /** Commits at once: the page may be gone before it hears an answer. */
  async function write(texts: readonly string[]): Promise<void> {
    const userUuid = peek(currentUser$)?.uuid
    const next = JSON.stringify(texts)
    if (next === written || !userUuid) return
    // This page still knows who has signed out.
    if (texts.length && !peek(isAuthenticated$)) return
    written = next
    const transaction = database.transaction('windows', 'readwrite')
    const { store } = transaction
    const change = texts.length ? store.put({ userUuid, texts }, ownWindow) : store.delete(ownWindow)
    transaction.commit()
    await Promise.all([change, transaction.done])
  }
  /** Phones close the databases of an app in the background. Where there is no room, the store says so. */
  async function beginAnew(): Promise<void> {
    database.close()
    database = await open()
    written = ''
  }
  const writeNow = (texts: readonly string[]) =>
    void write(texts)
      .catch(beginAnew)
      .catch(() => {})
  const readMessages = () => readUnsentMessages(peek(currentUser$)?.id)
  const writeSoon = throttle(
    () => {
      const texts = [...readMessages(), ...readUnsavedTexts()]
      writeNow(texts)
      // No event tells that a field was emptied or taken away because its text was sent or saved.
      if (texts.length) PageScope.after(maxLossMs, writeSoon)
    },
    maxLossMs,
    { edges: ['trailing'] },
  )
  for (const type of ['input', 'focusout'] as const) PageScope.listen(window, type, writeSoon, { capture: true })
  // Whoever was asked about what is not saved has answered. Nobody is asked about a message: it goes with the tab.
  PageScope.listen(window, 'pagehide', () => {
    writeSoon.cancel()
    writeNow([...readMessages(), ...(hasChangesNobodyWasAskedAbout() ? readUnsavedTexts() : [])])
  })

  async function offerTextsOfGoneWindows(userUuid: string): Promise<void> {
    const windows = await database.getAllKeys('windows')
    const { held = [] } = await navigator.locks.query()
    const open = new Set(held.map(({ name }) => name))
    const gone = windows.filter(each => !open.has(windowLock + each))
    // Mostly none: home then does without what the areas bring.
    if (gone.length) await Areas.addAfterHome()
    for (const key of gone) {
      const copy = await database.get('windows', key)
      if (copy?.userUuid !== userUuid) continue
      const drop = () => void database.delete('windows', key).catch(() => {})
      // A tab that is loaded anew still has its messages.
      const drafts = new Set(Object.values(sessionStorage).map(draft => String(draft).trim()))
      const lost = copy.texts.filter(typed => !drafts.has(typed))
      if (lost.length) offer(lost.join('\n\n'), drop)
      else drop()
    }
  }
  PageScope.own(
    currentUser$.onChange((user, before) => {
      if (user && user.uuid !== before?.uuid) void offerTextsOfGoneWindows(user.uuid).catch(() => {})
    }),
  )
  const user = peek(currentUser$)
  if (user) await offerTextsOfGoneWindows(user.uuid)
}
