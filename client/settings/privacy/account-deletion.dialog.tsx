import { makeAttempts, Problem } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Form, ListSection, Notice, TextAreaField } from '#client/ui'
import { ChoiceRow } from '../choice-row'
import { makeProof } from './proof'

const reasons = ['OTHER_TAVRIK_ACCOUNT', 'JUST_EVALUATING', 'OTHER_TOOL', 'NEED_MORE_FEATURES', 'OTHER'] as const
type Reason = (typeof reasons)[number]

/** Deletes the account for good, and leaves nothing of it on this device. */
export const AccountDeletionDialog = defineDialog<object, null>(
  'AccountDeletionDialog',
  { size: 'medium' },
  (_, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const authentication = scope.service('AuthenticationService')
    const urls = scope.service('TavrikUrlService')
    const proof = makeProof(scope, () => text('DELETE_ACCOUNT_CONFIRMATION.CONFIRMATION_TEXT'))
    const reason$ = ObservableValue<Reason | null>(null)
    const ownReason$ = ObservableValue('')
    const isDeleting$ = ObservableValue(false)
    const { attempt, failure$, sayProblem } = makeAttempts({
      PASSWORD_MISMATCH: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
      NOT_ELIGIBLE: 'LEAVING.STILL_SHARED',
      FORBIDDEN_BY_ORGANIZATION: 'LEAVING.NOT_ALLOWED',
    })
    const nameReason = (reason: Reason) => text(`DELETE_ACCOUNT_CONFIRMATION.REASONS.${reason}`)
    function readReason(): string | undefined {
      const reason = peek(reason$)
      if (reason === 'OTHER') return peek(ownReason$).trim()
      return reason ? nameReason(reason) : undefined
    }

    $dialog.setCloseHandler(async ({ isCancel, reject }) => {
      if (peek(isDeleting$)) return
      if (isCancel) return reject()
      if (!proof.isGiven()) return
      isDeleting$.setValue(true)
      const reason = readReason()
      const action = store
        .currentUser()
        .delete({ password: proof.readPassword(), ...(reason !== undefined && { reason }) })
      await attempt(() =>
        // What the store tells of it is this page's doing, not that of another device.
        authentication.startActiveUserAuth(async () => {
          await store.dispatch(action, {
            waitForServerResponse: true,
            manualErrorHandling: true,
            addToUndoStack: false,
          })
          // Only now: a wrong password must not cost what is not sent yet.
          await store.clearAccessToken()
        }),
      )
      if (peek(failure$)) isDeleting$.setValue(false)
      else location.assign(urls.getAbsolutePathOfState('accountHasBeenDeleted'))
    })

    const drawReasons = () => {
      const reason = reason$.getValue()
      return (
        <ListSection>
          <ChoiceRow
            title={text('DELETE_ACCOUNT_CONFIRMATION.REASONS.HEADING')}
            value={reason ? nameReason(reason) : text('NO_SELECTION')}
            items={() =>
              [null, ...reasons].map(each => ({
                title: each ? nameReason(each) : text('NO_SELECTION'),
                isSelected: each === reason,
                onPress: () => reason$.setValue(each),
              }))
            }
          />
        </ListSection>
      )
    }
    return () => (
      <>
        <DialogHeader
          title={text('DELETE_ACCOUNT_CONFIRMATION.HEADING')}
          submit={
            <Button
              kind="danger"
              disabled={!proof.isGiven()}
              isBusy={isDeleting$.getValue()}
              onPress={() => void $dialog.submit()}
            >
              {text('DELETE_ACCOUNT_CONFIRMATION.DELETE_MY_ACCOUNT')}
            </Button>
          }
          cancel={text('BUTTONS.CANCEL')}
        />
        <DialogContent>
          <Form onSubmit={() => $dialog.submit()}>
            <Notice kind="error">{text('DELETE_ACCOUNT_CONFIRMATION.CANNOT_BE_UNDONE')}</Notice>
            {proof.draw()}
            <Problem>{sayProblem()}</Problem>
            {drawReasons()}
            {reason$.getValue() === 'OTHER' && (
              <TextAreaField label={text('DELETE_ACCOUNT_CONFIRMATION.REASONS.HEADING')} value$={ownReason$} />
            )}
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AccountDeletionDialog: typeof AccountDeletionDialog
  }
}
