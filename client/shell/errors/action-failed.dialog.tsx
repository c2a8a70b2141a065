import './errors.css'
import { copyToClipboardWithToast, type Needs, ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogFooter, defineDialog, Field, Form, makeForm, PasswordInput } from '#client/ui'
import type { ActionErrorDetails, QueuedAction } from '#contract/store'
import { errorKeyOf, TavrikError } from '#shared/errors/errors'
import { textEllipsis } from '#shared/formats/entries'
import { getTranslatedErrorMessage } from './error-words'
import { dropOrSayWhy } from './failed-actions'
import { isByPerson } from './follow-queue'
import { findAllTyped, nameChange } from './queued-changes'

export type Decision = { is: 'drop' } | { is: 'wait' } | { is: 'retry'; secrets?: Record<string, string> }

interface ActionFailedInput {
  action: QueuedAction
  details: Partial<ActionErrorDetails>
}

const listIdOf = ({ identifiers }: QueuedAction) => (identifiers as { listId?: number }).listId

/**
 * With its list go all changes of it: after a day without a connection nobody wants to be asked about each. One that is
 * shared by a link lies in none of the user's folders, and is there all the same.
 */
async function findOthersOfList(
  { TavrikStore }: Needs<'TavrikStore'>,
  action: QueuedAction,
): Promise<readonly QueuedAction[] | null> {
  const listId = listIdOf(action) as number
  const isGone = await TavrikStore.list({ id: listId })
    .load()
    .then(
      list => Boolean(list.deprecated_at),
      error => TavrikError.from(error).key !== 'NOT_AVAILABLE_OFFLINE',
    )
  if (!isGone) return null
  return TavrikStore.getQueue().filter(
    other => other.uuid !== action.uuid && isByPerson(other) && listIdOf(other) === listId,
  )
}

/** With the entry go also the ones that were made below it. */
function findOthersOfEntry({ TavrikStore }: Needs<'TavrikStore'>, action: QueuedAction): readonly QueuedAction[] {
  const gone = new Set([action.about?.uuid])
  return TavrikStore.getQueue().filter(other => {
    if (!isByPerson(other) || !other.about || !gone.has(other.about.uuid)) return false
    const { subentry, subentryWrappers = [] } = (other.payload ?? {}) as {
      subentry?: { uuid: string }
      subentryWrappers?: readonly { entry: { uuid: string } }[]
    }
    for (const each of [subentry, ...subentryWrappers.map(({ entry }) => entry)]) if (each) gone.add(each.uuid)
    return other.uuid !== action.uuid
  })
}

const findDroppedWith = (
  { TavrikStore }: Needs<'TavrikStore'>,
  uuids: ActionErrorDetails['droppedWith'] = [],
): readonly QueuedAction[] => TavrikStore.getQueue().filter(other => isByPerson(other) && uuids.includes(other.uuid))

/**
 * Closes by its buttons alone: a key or a click that was meant for something else must not decide about somebody's
 * work.
 */
export const ActionFailedDialog = defineDialog<ActionFailedInput, Decision>(
  'ActionFailedDialog',
  { mode: 'alert', size: 'small', showHeader: false, swipeToDismiss: false, title: () => text('ACTION_FAILED.TITLE') },
  ({ action$, details$ }, scope, $dialog) => {
    const action = peek(action$)
    const { isListGone, isEntryGone, droppedWith, code } = peek(details$)
    const names = action.missingSecrets ?? []
    // The answer to a captcha holds once, and only the form that showed it has another.
    const canRetry = !names.includes('captcha') && !isEntryGone
    const secrets = canRetry ? names.map(name => ({ name, value$: ObservableValue('') })) : []
    const form = makeForm(scope)
    const needed = { TavrikStore: scope.service('TavrikStore'), Injector: scope.service('Injector') }
    const { isOnline$ } = needed.TavrikStore
    /** Nothing is gained by trying again before there is a connection, and then the store does it. */
    const canWait = () => errorKeyOf(code) === 'NOT_AVAILABLE_OFFLINE' && !isOnline$.getValue()
    /** Undefined while that is not known. Else there is nothing to wait for. */
    const others$ = ObservableValue<readonly QueuedAction[] | undefined>(
      isEntryGone ? findOthersOfEntry(needed, action) : isListGone ? undefined : findDroppedWith(needed, droppedWith),
    )
    let isGoneForUser = false
    if (!peek(others$))
      void findOthersOfList(needed, action).then(others => {
        // Of a list that is gone nobody knows the name any more, nor which field held that of the entry.
        isGoneForUser = Boolean(others)
        others$.setValue(others ?? [])
      })

    $dialog.setCloseHandler(async ({ reasonToClose, resolve, reject }) => {
      const typed = Object.fromEntries(secrets.map(({ name, value$ }) => [name, peek(value$)]))
      if (reasonToClose === 'decided') reject()
      if (reasonToClose === 'drop') {
        // The last one first: the one that failed holds back all behind it.
        for (const { uuid } of (peek(others$) ?? []).toReversed()) await dropOrSayWhy(needed, uuid)
        resolve({ is: 'drop' })
      }
      if (reasonToClose === 'wait') resolve({ is: 'wait' })
      if (reasonToClose === 'retry' && form.check()) {
        resolve({ is: 'retry', ...(secrets.length && { secrets: typed }) })
        // They were shown together, so one press counts for all.
        const shown = new Set(peek(others$)?.map(({ uuid }) => uuid))
        for (const { uuid, error } of needed.TavrikStore.getQueue())
          if (error && shown.has(uuid)) void needed.TavrikStore.retryAction({ uuid })
      }
    })
    const retry = () => void $dialog.submit('retry')
    const typed$ = ObservableValue(peek(details$).typed)
    // Whoever is still typing when the first word is refused loses none of the others.
    if (peek(typed$))
      scope.own(
        needed.TavrikStore.onQueueChange(() =>
          needed.TavrikStore.getActionErrorDetails({ uuid: action.uuid }).then(
            ({ typed }) => typed && typed$.setValue(typed),
            // It was decided meanwhile.
            () => {},
          ),
        ),
      )
    function findWords(change: QueuedAction): string {
      const words = (change === action && typed$.getValue()) || findAllTyped(change)
      const title = change.about?.title
      // Of many numbers nobody knows any more what each was of.
      return isGoneForUser && title && words && !words.includes(title) ? `${title} · ${words}` : words
    }
    const isCopied$ = ObservableValue(false)
    /** The button tells of it, too: on phones this dialog lies over the toast. */
    const copy = async (changes: readonly QueuedAction[]) => {
      const words = changes.map(findWords).filter(Boolean).join('\n')
      isCopied$.setValue(await copyToClipboardWithToast(words, scope.service('ToastService')))
    }

    function explain(): string {
      if (isEntryGone) return text('ACTION_FAILED.ENTRY_GONE', { name: action.about?.title || textEllipsis })
      if (isGoneForUser) return text('ACTION_FAILED.LIST_GONE')
      return canWait() ? text('ACTION_FAILED.OFFLINE') : getTranslatedErrorMessage(details$.getValue())
    }

    return () => {
      const known = others$.getValue()
      const others = known ?? []
      return (
        <>
          <DialogContent class="tavrik-action-failed">
            <h2 class="tavrik-ui-dialog__question">
              {others.length ? text('SHELL.NOT_SAVED', { count: others.length + 1 }) : text('ACTION_FAILED.TITLE')}
            </h2>
            <p class="ui-secondary" dir="auto">
              {explain()}
            </p>
            <div class="tavrik-action-failed__change">
              {[action, ...others].map(each => (
                <p key={each.uuid} dir="auto">
                  <span class="ui-muted">{nameChange(each)}</span> {findWords(each) || each.about?.title}
                </p>
              ))}
            </div>
            {secrets.length > 0 && (
              <Form of={form} onSubmit={retry}>
                {secrets.map(({ name, value$ }) => (
                  <Field key={name} label={text('ACTION_FAILED.SECRET', { name })} isRequired>
                    <PasswordInput value$={value$} />
                  </Field>
                ))}
              </Form>
            )}
          </DialogContent>
          {known && (
            <DialogFooter class="tavrik-action-failed__answers">
              {/* First, so that the focus is on what does no harm. */}
              {canRetry && (
                <Button size="l" kind="primary" onPress={canWait() ? () => void $dialog.submit('wait') : retry}>
                  {text(canWait() ? 'ACTION_FAILED.WAIT' : 'BUTTONS.TRY_AGAIN')}
                </Button>
              )}
              {(isEntryGone || isListGone || typed$.getValue()) && [action, ...others].some(findWords) && (
                <Button size="l" kind={canRetry ? undefined : 'primary'} onPress={() => copy([action, ...others])}>
                  {text(isCopied$.getValue() ? 'COPY_TO_CLIPBOARD_SUCCESS' : 'CONTROLS.COPY_TEXT')}
                </Button>
              )}
              <Button size="l" kind="quiet-danger" onPress={() => void $dialog.submit('drop')}>
                {text(others.length ? 'ACTION_FAILED.DROP_ALL' : 'ACTION_FAILED.DROP')}
              </Button>
            </DialogFooter>
          )}
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ActionFailedDialog: typeof ActionFailedDialog
  }
}
