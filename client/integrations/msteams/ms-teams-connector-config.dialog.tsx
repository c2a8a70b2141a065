import { ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  Notice,
  SkeletonRows,
  selectDialog,
} from '#client/ui'
import type { List } from '#contract/lists'
import type { Webhook } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { TavrikError } from '#shared/errors/errors'
import { ChosenListRow } from './list-row'
import type { PageConfiguration } from './teams-sdk'

const { NEW_NOTIFICATIONS: _, ENTRIES_CHANGED_FOR_ELEMENT: __, ...offered } = triggerTypes
const triggers = Object.entries(offered).map(([key, type]) => ({ key: key as keyof typeof offered, type }))
type Trigger = (typeof triggers)[number]
const usualTrigger = triggers[0] as Trigger

/** Which events of a list a channel hears of, and in which language. Teams has the button that saves it. */
export const MSTeamsConnectorConfigDialog = defineDialog(
  'MSTeamsConnectorConfigDialog',
  { isForm: false },
  (_input, scope) => {
    const teams = scope.service('MSTeamsService')
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { availableLanguages, getSelectedLanguage } = scope.service('TavrikLanguageService')
    const settings$ = ObservableValue<PageConfiguration | undefined>(undefined)
    const list$ = ObservableValue<List | undefined>(undefined)
    const trigger$ = ObservableValue(usualTrigger)
    const language$ = ObservableValue(getSelectedLanguage())
    const isForbidden$ = ObservableValue(false)
    const isInitialized$ = ObservableValue(false)

    async function findWebhook(): Promise<Webhook | undefined> {
      const settings = await teams.getSettings()
      if (!settings) throw new Error('Microsoft Teams settings could not be loaded.')
      settings$.setValue(settings)
      const id = Number.parseInt(settings.entityId ?? '', 10)
      if (!id) return undefined
      return store.getThirdPartyWebhook(id).catch(error => {
        isForbidden$.setValue(TavrikError.from(error).key === 'FORBIDDEN')
        return undefined
      })
    }
    const webhook = findWebhook()
    async function showWebhook(): Promise<void> {
      const found = await webhook
      trigger$.setValue(triggers.find(({ type }) => type === found?.triggerType) ?? usualTrigger)
      language$.setValue(availableLanguages.find(({ key }) => key === found?.locale) ?? getSelectedLanguage())
      const list =
        found &&
        (await store
          .list({ id: found.listId })
          .load()
          .catch(() => undefined))
      if (list) list$.setValue(list)
      isInitialized$.setValue(true)
    }
    // Teams says itself what it can't do.
    showWebhook().catch(error => console.error(error))

    const isReady$ = scope.ComputedObservableValue(() => Boolean(settings$.getValue() && list$.getValue()))
    scope.own(isReady$.stream(isReady => void teams.updateReadyState(isReady).catch(() => {})))

    /** The channel hears on while its webhook is replaced. */
    async function save(): Promise<PageConfiguration> {
      const list = peek(list$)
      const url = peek(settings$)?.webhookUrl
      if (!list || !url) throw new Error('Invalid connector config.')
      const former = await webhook
      const made = await store.createThirdPartyWebhook({
        provider: 'msteams',
        listId: list.id,
        triggerType: peek(trigger$).type,
        locale: peek(language$).key,
        url,
      })
      try {
        if (former) await store.deleteThirdPartyWebhook(former.id)
      } catch (error) {
        await store.deleteThirdPartyWebhook(made.id)
        throw error
      }
      return {
        entityId: String(made.id),
        configName: text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.CONFIG_NAME', { list: list.name }),
        contentUrl: scope
          .service('TavrikUrlService')
          .getAbsolutePathOfState('msteams.connector-config', { iframesource: 'msteams' }),
      }
    }
    void teams.registerSettingsProvider(save).catch(() => {})

    const chooseTrigger = () =>
      selectDialog(dialogs, {
        title: text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.TRIGGER_TYPE'),
        options: triggers,
        key: 'key',
        initialOption: peek(trigger$),
        getTitleForOption: ({ key }) => text(`TRIGGER_TYPES.${key}`),
        getSubTitleForOption: ({ key }) => text(`TRIGGER_TYPE_DESCRIPTIONS.${key}`),
      })
    const chooseLanguage = () =>
      selectDialog(dialogs, {
        title: text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.LOCALE'),
        options: availableLanguages,
        key: 'key',
        displayKey: 'name',
        initialOption: peek(language$),
      })
    return () => (
      <>
        <DialogHeader title={text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.HEADING')} />
        <DialogContent>
          {isInitialized$.getValue() ? (
            <div class="ui-stack">
              {isForbidden$.getValue() && (
                <Notice kind="warning">{text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.FORBIDDEN')}</Notice>
              )}
              <ListSection>
                <ChosenListRow list$={list$} />
                <DialogToggle opens={chooseTrigger} onResult={chosen => trigger$.setValue(chosen)}>
                  <ListRow
                    tag="button"
                    icon="bell"
                    title={text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.TRIGGER_TYPE')}
                    right={text(`TRIGGER_TYPES.${trigger$.getValue().key}`)}
                    opens="dropdown"
                  />
                </DialogToggle>
                <DialogToggle opens={chooseLanguage} onResult={chosen => language$.setValue(chosen)}>
                  <ListRow
                    tag="button"
                    icon="language"
                    title={text('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.LOCALE')}
                    right={language$.getValue().name}
                    opens="dropdown"
                  />
                </DialogToggle>
              </ListSection>
            </div>
          ) : (
            <SkeletonRows count={3} />
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MSTeamsConnectorConfigDialog: typeof MSTeamsConnectorConfigDialog
  }
}
