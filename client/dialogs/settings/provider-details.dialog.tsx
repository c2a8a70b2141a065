import { uniq } from 'es-toolkit'
import { joinSentences, keepTrying, ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, DialogContent, DialogHeader, defineDialog, isConfirmed, ListRow, ListSection } from '#client/ui'
import type { List } from '#contract/lists'
import type { Webhook } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { TavrikError } from '#shared/errors/errors'
import type { ProviderWithWebhooks } from './list-webhooks.dialog'

type TriggerName = keyof typeof triggerTypes
const nameTrigger = ({ triggerType }: Webhook): string => {
  const name = (Object.keys(triggerTypes) as TriggerName[]).find(each => triggerTypes[each] === triggerType)
  return text(name ? `TRIGGER_TYPES.${name}` : 'TRIGGER_TYPES.OTHER')
}

const nameMaker = (user: string | undefined): string =>
  user
    ? text('LIST_SETTINGS_DIALOG.WEBHOOKS.CREATED_BY', { user })
    : text('LIST_SETTINGS_DIALOG.WEBHOOKS.CREATED_BY_UNKNWON')

/** What one service outside is told of a list. Whoever made a webhook can delete it. */
export const ProviderDetailsDialog = defineDialog<{ provider: ProviderWithWebhooks; list: List }>(
  'ProviderDetailsDialog',
  { size: 'medium', isForm: false },
  ({ provider$, list$ }, scope) => {
    const store = scope.service('TavrikStore')
    const formats = scope.service('FormatService')
    const { currentUser$, isGuest } = scope.service('AuthenticationService')
    const { name, webhooks } = peek(provider$)
    const webhooks$ = ObservableValue(webhooks)
    const names$ = ObservableValue<ReadonlyMap<number, string>>(new Map())
    for (const id of uniq(webhooks.map(({ created_by }) => created_by))) {
      keepTrying(scope, async () => {
        const user = await store.user({ id }).load()
        names$.setValue(new Map(peek(names$)).set(id, user?.displayname ?? ''))
      })()
    }

    async function remove(webhook: Webhook): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('LIST_SETTINGS_DIALOG.WEBHOOKS.DELETE_TITLE'),
        text: text('LIST_SETTINGS_DIALOG.WEBHOOKS.DELETE_TEXT', { list: peek(list$).name }),
      })
      if (!(await isConfirmed(question))) return
      const index = peek(webhooks$).indexOf(webhook)
      webhooks$.setValue(peek(webhooks$).filter(({ uuid }) => uuid !== webhook.uuid))
      try {
        await store.deleteThirdPartyWebhook(webhook.id)
      } catch (error) {
        webhooks$.setValue(peek(webhooks$).toSpliced(index, 0, webhook))
        scope
          .service('ToastService')
          .error(text('LIST_SETTINGS_DIALOG.WEBHOOKS.NOT_DELETED'), { message: describeError(TavrikError.from(error)) })
      }
    }

    const nameTrouble = ({ failing_at }: Webhook): string =>
      failing_at ? text('LIST_SETTINGS_DIALOG.WEBHOOKS.FAILING', { date: formats.formatDateTime(failing_at) }) : ''

    return () => (
      <>
        <DialogHeader title={name} />
        <DialogContent>
          <ListSection>
            {webhooks$.getValue().map(webhook => (
              <ListRow
                key={webhook.uuid}
                title={nameTrigger(webhook)}
                subTitle={joinSentences([nameTrouble(webhook), nameMaker(names$.getValue().get(webhook.created_by))])}
                actions={
                  !isGuest() &&
                  currentUser$.getValue()?.id === webhook.created_by && (
                    <Button
                      kind="quiet"
                      icon="trash"
                      label={text('BUTTONS.DELETE')}
                      onPress={() => void remove(webhook)}
                    />
                  )
                }
              />
            ))}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ProviderDetailsDialog: typeof ProviderDetailsDialog
  }
}
