import { makeAttempts, Problem } from '#client/account'
import { copyToClipboardWithToast, ignoreCancel, joinSentences, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  ListRow,
  ListSection,
  Loaded,
  load,
  SubmitButton,
  TextField,
} from '#client/ui'

/** Switches the second factor on, with the codes for the day when the phone is gone, or off. */
export const TwoFactorAuthenticationDialog = defineDialog<{ verifiedPassword: string }>(
  'TwoFactorAuthenticationDialog',
  { isForm: false, size: 'small' },
  ({ verifiedPassword$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { currentUser$ } = scope.service('AuthenticationService')
    const isOnAtFirst = peek(currentUser$)?.isTwoFactorAuthenticationEnabled === true
    const backupCodes$ = ObservableValue<readonly string[]>([])
    const token$ = ObservableValue('')
    const isEnding$ = ObservableValue(false)
    const setup = load(scope, async () =>
      isOnAtFirst ? null : scope.service('HttpService').ask('GET users/me/twofactor/setup'),
    )
    const { attempt, sayProblem } = makeAttempts({ TWO_FA_INVALID_TOKEN: '2FA.ERROR_INVALID_TOKEN' })

    const finish = () =>
      attempt(async () => {
        const token = peek(token$).trim()
        if (!token) return
        const answer = await store.finish2FASetup({ token, password: peek(verifiedPassword$) })
        backupCodes$.setValue(answer.backupCodes)
      })
    async function disable(): Promise<void> {
      const token = await scope.service('TavrikConfirmService').prompt({
        title: text('2FA.TITLE'),
        text: joinSentences([text('2FA.PLEASE_ENTER_2FA_CODE'), text('2FA.DISABLE_CONFIRMATION')]),
        inputPlaceholder: text('2FA.TOKEN_PLACEHOLDER'),
        okButtonText: text('BUTTONS.DISABLE'),
        okButtonClass: 'tavrik-button--danger',
      })
      if (!token) return
      isEnding$.setValue(true)
      try {
        await store.dispatch(store.currentUser().disable2FA({ token, password: peek(verifiedPassword$) }), {
          waitForServerResponse: true,
        })
        void $dialog.finish(null)
      } finally {
        isEnding$.setValue(false)
      }
    }

    const drawBackupCodes = (codes: readonly string[]) => (
      <ListSection header={text('2FA.BACKUP_CODES')} footer={text('2FA.BACKUP_CODES_HINT')}>
        {codes.map(code => (
          <ListRow key={code} title={<code>{code}</code>} />
        ))}
        <ListRow
          kind="action"
          icon="copy"
          title={text('2FA.COPY_BACKUP_CODES')}
          onPress={() => void copyToClipboardWithToast(codes.join('\n'), scope.service('ToastService'))}
        />
      </ListSection>
    )
    const drawSetup = ({ secret, qrcode }: { secret: string; qrcode: string }) => (
      <>
        <p>{text('2FA.SCAN')}</p>
        <img class="tavrik-two-factor__code" src={qrcode} alt={text('2FA.SCAN')} width={200} height={200} />
        <ListSection footer={text('2FA.SECRET_HINT')}>
          <ListRow
            title={<code>{secret}</code>}
            actions={
              <Button
                kind="quiet"
                icon="copy"
                label={text('2FA.COPY_SECRET')}
                onPress={() => void copyToClipboardWithToast(secret, scope.service('ToastService'))}
              />
            }
          />
        </ListSection>
        <Form onSubmit={finish}>
          <TextField
            label={text('2FA.TOKEN_PLACEHOLDER')}
            value$={token$}
            attributes={{ inputMode: 'numeric', autocomplete: 'one-time-code' }}
          />
          <Problem>{sayProblem()}</Problem>
          <SubmitButton>{text('BUTTONS.ENABLE')}</SubmitButton>
        </Form>
      </>
    )
    return () => {
      const codes = backupCodes$.getValue()
      const isOn = currentUser$.getValue()?.isTwoFactorAuthenticationEnabled === true
      return (
        <>
          <DialogHeader title={text('2FA.TITLE')} />
          <DialogContent class="tavrik-two-factor">
            {codes.length > 0 && drawBackupCodes(codes)}
            {isOn ? (
              <ListSection footer={text('2FA.IS_ON')}>
                <ListRow
                  kind="destructive"
                  icon="shield-off"
                  title={text('BUTTONS.DISABLE')}
                  isDisabled={isEnding$.getValue()}
                  onPress={() => void disable().catch(ignoreCancel)}
                />
              </ListSection>
            ) : (
              <Loaded of={setup}>{data => data && drawSetup(data)}</Loaded>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TwoFactorAuthenticationDialog: typeof TwoFactorAuthenticationDialog
  }
}
