/*
 * Shows the webhooks of a list gathered by provider, one row for each provider with the number of
 * its webhooks. They are loaded when the dialog is set up and grouped again whenever the loaded
 * records are drawn. Pressing a row passes the whole group to the details dialog, and the webhooks
 * are loaded anew after it.
 */
import { groupBy, sortBy } from 'es-toolkit'
import { peek, text } from '#client/core'
import { DialogRecords, defineDialog, Empty, type IconName, ListRow, load } from '#client/ui'
import type { List } from '#contract/lists'
import type { Webhook } from '#contract/webhooks'
import { webhookProviders } from '#shared/constants/data-model/connections'

/**
 * What a row shows and what the details dialog receives. A group arises from its webhooks, so
 * there is at least one in it.
 */
export interface ProviderWithWebhooks {
  id: string
  name: string
  icon: IconName
  webhooks: readonly Webhook[]
}

/**
 * Serves as the key of the group and as the mark by which it is sorted to the end, so it must
 * differ from the ids in webhookProviders.
 */
const unknownProvider = 'unknown-provider'
const icons: Readonly<Record<string, IconName>> = { zapier: 'bolt', msteams: 'brand-teams' }
/**
 * Compares the id inside each provider, not the key under which it is listed.
 */
const findProvider = (id: string) => Object.values(webhookProviders).find(provider => provider.id === id)

/** In the order of their first webhooks. Those that nobody here knows are one group, and come last. */
function groupWebhooks(webhooks: readonly Webhook[]): ProviderWithWebhooks[] {
  // Two webhooks from different providers that are both unknown end up together: their lookups
  // give undefined, and both fall back to the same key.
  const groups = groupBy(webhooks, ({ provider }) => findProvider(provider)?.id ?? unknownProvider)
  const providers = Object.entries(groups).map(([id, ofProvider]) => ({
    id,
    name: findProvider(id)?.name ?? text('LIST_SETTINGS_DIALOG.WEBHOOKS.OTHER_PROVIDERS'),
    icon: icons[id] ?? ('link' as const),
    webhooks: ofProvider,
  }))
  // Known providers get 0 and the unknown group gets 1. The sort is stable, so those with 0 keep
  // the order they came in.
  return sortBy(providers, [({ id }) => Number(id === unknownProvider)])
}

/** The services outside that hear of what happens in a list. They make their webhooks themselves. */
export const ListWebhooksDialog = defineDialog<{ list: List }>(
  'ListWebhooksDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope, $dialog) => {
    const list = peek(list$)
    const dialogs = scope.service('TavrikUiDialogService')
    const webhooks = load(scope, () => scope.service('TavrikStore').getWebhooksForList(list.id))

    async function open(provider: ProviderWithWebhooks): Promise<void> {
      // The reload waits until this call has settled, since webhooks may have changed in the
      // details.
      await dialogs.show('ProviderDetailsDialog', { provider, list }, { containerKey: $dialog.containerKey })
      webhooks.reload()
    }
    return () => (
      <DialogRecords
        title={text('LIST_SETTINGS_DIALOG.WEBHOOKS.TITLE')}
        of={webhooks}
        empty={
          <Empty
            icon="webhook"
            title={text('LIST_SETTINGS_DIALOG.WEBHOOKS.EMPTY.TITLE')}
            text={text('LIST_SETTINGS_DIALOG.WEBHOOKS.EMPTY.TEXT')}
          />
        }
      >
        {all =>
          groupWebhooks(all).map(provider => (
            <ListRow
              key={provider.id}
              icon={provider.icon}
              title={provider.name}
              right={provider.webhooks.length}
              opens="page"
              onPress={() => void open(provider)}
            />
          ))
        }
      </DialogRecords>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListWebhooksDialog: typeof ListWebhooksDialog
  }
}
