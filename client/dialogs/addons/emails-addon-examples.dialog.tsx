import { copyToClipboardWithToast, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import type { UserWithAccess } from '#contract/accesses'
import type { List } from '#contract/lists'
import { maxEmailExamples } from '#shared/lists/list-email'
import { makeAddressWriter } from './list-email'

interface Input {
  list: List
  hash: string
  members: readonly UserWithAccess[]
}

/** An address for each of the first people to whom an entry can be assigned. A press copies it. */
export const EmailsAddonExamplesDialog = defineDialog<Input>(
  'EmailsAddonExamplesDialog',
  { size: 'medium', isForm: false },
  ({ list$, hash$, members$ }, scope, $dialog) => {
    const toasts = scope.service('ToastService')
    const listId = peek(list$).id
    const writeAddress = makeAddressWriter(scope, listId)

    async function emailExamplesToUser(): Promise<void> {
      try {
        await scope
          .service('HttpService')
          .ask('POST users/me/lists/:listAllId/email-address', { hash: peek(hash$) }, { listAllId: listId })
        toasts.success(text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.EMAIL_HAS_BEEN_SENT'))
        await $dialog.cancel()
      } catch {
        const title = text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.SENDING_EMAIL_FAILED')
        toasts.create({ type: 'error', title, showOkayButton: true })
      }
    }

    return () => (
      <>
        <DialogHeader title={text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.HEADING')} />
        <DialogContent>
          <ListSection footer={text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.HINT')}>
            {members$
              .getValue()
              .slice(0, maxEmailExamples)
              .map(({ id, username, displayname }) => {
                const address = writeAddress(hash$.getValue(), username)
                return (
                  <ListRow
                    key={id}
                    icon="copy"
                    title={displayname ?? username}
                    subTitle={address}
                    onPress={() => void copyToClipboardWithToast(address, toasts)}
                  />
                )
              })}
          </ListSection>
          <Button icon="mail" onPress={emailExamplesToUser}>
            {text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.SEND')}
          </Button>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EmailsAddonExamplesDialog: typeof EmailsAddonExamplesDialog
  }
}
