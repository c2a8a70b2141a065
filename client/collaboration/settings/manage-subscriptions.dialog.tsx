import { getEntryDisplayString, text, writeWithName } from '#client/core'
import { Button, DialogRecords, defineDialog, Empty, isConfirmed, ListRow, load } from '#client/ui'
import type { List } from '#contract/lists'
import type { Subscription } from '#contract/subscriptions'

const kindOf = ({ filterId, listEntryId }: Subscription) =>
  filterId ? ('FILTER' as const) : listEntryId ? ('LIST_ENTRY' as const) : ('LIST' as const)

/** The lists, saved filters and entries whose changes the user hears of. */
export const ManageSubscriptionsDialog = defineDialog<object, null>(
  'ManageSubscriptionsDialog',
  { size: 'small', isForm: false },
  (_, scope) => {
    const service = scope.service('SubscriptionService')
    const subscriptions = load(scope, service.getSubscriptionsForMe)

    const ends = {
      FILTER: ({ listId, filterId }: Subscription) => service.unsubscribeMeFromFilter(listId, filterId as number),
      LIST_ENTRY: ({ listId, listEntryId }: Subscription) =>
        service.unsubscribeMeFromEntry(listId, listEntryId as number),
      LIST: ({ listId }: Subscription) => service.unsubscribeMeFromList(listId),
    }
    async function unfollow(subscription: Subscription): Promise<void> {
      const kind = kindOf(subscription)
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('LIST_UNSUBSCRIBE_DROPDOWN.HEADING'),
        text: text(`${kind}_UNSUBSCRIBE_DROPDOWN.TEXT`),
        okButtonText: text('BUTTONS.UNFOLLOW'),
      })
      if (!(await isConfirmed(question))) return
      const state = subscriptions.state$.getValue()
      if (state.at === 'loaded') subscriptions.setValue(state.value.filter(({ id }) => id !== subscription.id))
      await ends[kind](subscription)
      // What could not be ended is there again.
      subscriptions.reload()
    }
    function subtitleOf(subscription: Subscription): string | undefined {
      const { list, filter, filterId, listEntry } = subscription
      const kind = kindOf(subscription)
      if (kind === 'FILTER') return writeWithName(text('FILTER'), filter?.name ?? filterId)
      if (kind === 'LIST') return list ? undefined : text('ERRORS.FORBIDDEN.NAME')
      const name = listEntry && list ? getEntryDisplayString(listEntry, list as List) : subscription.listEntryId
      return writeWithName(text('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR', { entryType: 'entry' }), name)
    }

    return () => (
      <DialogRecords
        title={text('MANAGE_SUBSCRIPTIONS')}
        of={subscriptions}
        empty={
          <Empty
            icon="bell"
            title={text('NOTIFICATIONS.SUBSCRIPTIONS.NONE')}
            text={text('NOTIFICATIONS.SUBSCRIPTIONS.HOW')}
          />
        }
      >
        {all =>
          all.map(subscription => (
            <ListRow
              key={subscription.id}
              title={subscription.list?.name ?? `${text('LIST', { listType: 'list' })} ${subscription.listId}`}
              subTitle={subtitleOf(subscription)}
              actions={
                <Button kind="quiet" size="s" onPress={() => void unfollow(subscription)}>
                  {text('BUTTONS.UNFOLLOW')}
                </Button>
              }
            />
          ))
        }
      </DialogRecords>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ManageSubscriptionsDialog: typeof ManageSubscriptionsDialog
  }
}
