/** What goes wrong in the store beside every request, told in a notice. */
import { joinSentences, text } from '#client/core'
import type { ToastOptions } from '#client/ui'
import type { LeftBehind, LostValue, TooMany, WorkerErrorType } from '#contract/store'
import { textEllipsis } from '#shared/formats/entries'
import { shorten } from '#shared/text/shorten'
import { noSpaceLeft } from './error-words'

/**
 * What the wording needs from the page. The caller passes it in, so nothing here looks up a
 * service.
 */
interface ErrorContext {
  /** The phone app or the desktop app. */
  isApp: boolean
  isUsingSharedWorker: boolean
  findWorkspaceName(id: number | undefined): string | undefined
  /**
   * Answers at once, because the wording is synchronous. A list that has to be loaded must be
   * there before the wording starts, and undefined leads to words without its name.
   */
  findListName(id: number | undefined): string | undefined
  copy(text: string): void
  openArchive(listId: number): void
}
/**
 * One shape for the data of all kinds. Everything is optional, as the data arrives unchecked and
 * each kind fills only its own part, so every reader needs a fallback.
 */
interface WorkerErrorDetail extends Partial<LostValue>, Partial<LeftBehind>, Partial<TooMany> {
  name?: string
  message?: string
  error?: { name?: string; message?: string; description?: string }
  incomingMessage?: { data?: { workspaceId?: number } }
}

/**
 * The name stands under two keys because the texts differ in which one they use. Line breaks and
 * the space around them become one separator: "Logo \n\n Paper" reads "Logo · Paper". Only the
 * notice gets this shortened value.
 */
const nameLost = ({ entry, value }: WorkerErrorDetail) => ({
  name: entry || textEllipsis,
  entry: entry || textEllipsis,
  value: shorten(value?.replace(/\s*\n\s*/g, ' · ')),
})
/**
 * The buttons come after the given words and so win over them. The key contains the message, so
 * notices with different words have different keys.
 */
const offerValue = ({ value = '' }: WorkerErrorDetail, { copy }: ErrorContext, words: ToastOptions): ToastOptions => ({
  ...words,
  showCustomButton: true,
  customButtonText: text('CONTROLS.COPY_TEXT'),
  // Copies the whole value with its line breaks, not the shortened one from the message. Where
  // showWorkerError extends a notice, it has to take over this handler together with the message,
  // or the button would copy only the earlier value.
  onCustomButtonClicked: () => copy(value),
  showOkayButton: true,
  uniqueKey: `tavrik-lost-value ${words.message}`,
})

/**
 * The type demands an entry for each kind, so a new kind without words does not compile. A kind
 * that sets no type of its own is shown as an error.
 */
const toasts: Record<WorkerErrorType, (data: WorkerErrorDetail, surroundings: ErrorContext) => ToastOptions> = {
  QUOTA_EXCEEDED: noSpaceLeft,
  SOCKET_ERROR(data) {
    // The error comes either wrapped or as the data itself.
    const { name, message } = data.error ?? data
    return { title: name, message, showOkayButton: true, uniqueKey: `tavrik-socket-error ${message}` }
  },
  INDEXED_DB_INVALID_STATE(_, { isApp, isUsingSharedWorker }) {
    // The app is looked at first, so an app that uses a shared worker still gets the advice for
    // apps.
    const place = isApp ? 'APP' : isUsingSharedWorker ? 'WEB_SHARED_WORKER' : 'WEB'
    return {
      message: joinSentences([
        text('STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE'),
        text(`STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE_SUGGESTION_${place}`),
      ]),
      showReloadButton: true,
      uniqueKey: 'tavrik-indexed-db-invalid-state',
    }
  },
  SHARED_WORKER_ALIVE_REQUEST_FAILED: () => ({
    message: text('STORE.ERROR_MESSAGES.SHARED_WORKER_ALIVE_REQUEST_FAILED'),
    showReloadButton: true,
    uniqueKey: 'tavrik-sdk-shared-worker-alive-request-failed',
  }),
  FIELD_GONE: (told, surroundings) =>
    offerValue(told, surroundings, {
      title: text('CONTROLS.NOT_SAVED'),
      message: text('ACTION_FAILED.FIELD_GONE', { field: told.field || textEllipsis, ...nameLost(told) }),
    }),
  ENTRY_ARCHIVED(told, surroundings) {
    // There are three wordings: moved to a list whose name is known, moved to one that cannot be
    // named, and archived without a move.
    const list = surroundings.findListName(told.movedTo?.listId)
    const lost = nameLost(told)
    if (list) return offerValue(told, surroundings, { message: text('ACTION_FAILED.ENTRY_MOVED', { list, ...lost }) })
    const message = text(told.movedTo ? 'ACTION_FAILED.ENTRY_MOVED_AWAY' : 'ACTION_FAILED.ENTRY_ARCHIVED', lost)
    return offerValue(told, surroundings, { message })
  },
  TEXT_REPLACED: (told, surroundings) =>
    offerValue(told, surroundings, { message: text('ACTION_FAILED.TEXT_REPLACED', nameLost(told)) }),
  NAME_REPLACED: (told, surroundings) =>
    offerValue(told, surroundings, { message: text('ACTION_FAILED.NAME_REPLACED', nameLost(told)) }),
  VALUE_REPLACED: (told, surroundings) =>
    offerValue(told, surroundings, {
      message: text('ACTION_FAILED.VALUE_REPLACED', { field: told.field || textEllipsis, ...nameLost(told) }),
    }),
  // Only a count of exactly 1 gets the wording for one entry. A missing count is worded as many,
  // unlike in ENTRIES_LEFT_BEHIND, where it is taken as 1.
  CHANGED_SINCE: told => ({
    type: 'warning',
    message:
      told.count === 1
        ? text('ACTION_FAILED.CHANGED_SINCE', { name: told.entries || textEllipsis })
        : text('ACTION_FAILED.MANY_CHANGED_SINCE', { names: told.entries || textEllipsis }),
    showOkayButton: true,
  }),
  ENTRIES_GONE: (told, surroundings) => {
    const words: ToastOptions = {
      title: text('CONTROLS.NOT_SAVED'),
      message: text('ACTION_FAILED.ENTRIES_GONE', { count: told.count ?? 1, names: told.entries || textEllipsis }),
    }
    // Of what was chosen or moved there is nothing to copy.
    return told.value ? offerValue(told, surroundings, words) : { ...words, showOkayButton: true }
  },
  ENTRIES_LEFT_BEHIND: ({ count = 1, entries, listId }, { openArchive }) => ({
    type: 'warning',
    message:
      count === 1
        ? text('ACTION_FAILED.LEFT_BEHIND', { name: entries || textEllipsis })
        : text('ACTION_FAILED.MANY_LEFT_BEHIND', { names: entries || textEllipsis }),
    showLinkButton: true,
    linkText: text('SHELL.SHOW_CHANGES'),
    // Compared with undefined and not just tested for truth, so an id of 0 would open too. Without
    // an id the link does nothing.
    onLinkButtonClicked: () => listId !== undefined && openArchive(listId),
    showOkayButton: true,
  }),
  VIEW_GONE: ({ name }) => ({
    type: 'warning',
    message: text('ACTION_FAILED.VIEW_GONE', { name: name || textEllipsis }),
    showOkayButton: true,
  }),
  TOO_MANY_TOGETHER: ({ count = 0, most = 0 }) => ({
    title: text('CONTROLS.NOT_SAVED'),
    message: text('ACTION_FAILED.TOO_MANY_TOGETHER', { count, most }),
    showOkayButton: true,
  }),
  LEFT_TOO_SOON: () => ({
    title: text('CONTROLS.NOT_SAVED'),
    message: text('ACTION_FAILED.LEFT_TOO_SOON'),
    showOkayButton: true,
    uniqueKey: 'tavrik-left-too-soon',
  }),
  // Name and description are added only where they are known. With the workspace "Sales" and the
  // description "timeout" the text ends in ' "Sales": timeout', and with neither it is the bare
  // sentence. The key is the same for all workspaces.
  DOCUMENT_SYNC_ERROR({ error, incomingMessage }, { findWorkspaceName }) {
    const name = findWorkspaceName(incomingMessage?.data?.workspaceId)
    return {
      message: `${text('DOCUMENT_SYNC_ERROR')}${name ? ` "${name}"` : ''}${error?.description ? `: ${error.description}` : ''}`,
      showOkayButton: true,
      uniqueKey: 'tavrik-document-sync-error',
    }
  },
}

/** Nothing for a kind that this page does not know: the store may be of a newer build. */
export const wordWorkerError = (
  type: WorkerErrorType,
  data: unknown,
  surroundings: ErrorContext,
): ToastOptions | undefined =>
  Object.hasOwn(toasts, type)
    ? { type: 'error', ...toasts[type]((data ?? {}) as WorkerErrorDetail, surroundings) }
    : undefined
