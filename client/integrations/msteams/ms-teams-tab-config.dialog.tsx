import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection, SkeletonRows } from '#client/ui'
import type { List } from '#contract/lists'
import { ChosenListRow } from './list-row'
import type { PageConfiguration } from './teams-sdk'

/** Which list a tab of a channel shows. Teams has the button that saves it. */
export const MSTeamsTabConfigDialog = defineDialog('MSTeamsTabConfigDialog', { isForm: false }, (_, scope) => {
  const teams = scope.service('MSTeamsService')
  const list$ = ObservableValue<List | undefined>(undefined)
  const channelName$ = ObservableValue('')
  const isInitialized$ = ObservableValue(false)

  async function findList(): Promise<void> {
    const id = Number((await teams.getSettings())?.entityId)
    if (id) list$.setValue(await scope.service('TavrikStore').list({ id }).load())
  }
  async function findChannel(): Promise<void> {
    const { channelName, channel } = await teams.getContext()
    channelName$.setValue(channelName ?? channel?.displayName ?? '')
  }
  // A list that is gone, or hidden from this person, counts as none.
  void Promise.allSettled([findList(), findChannel()]).then(() => isInitialized$.setValue(true))

  const configuration$ = scope.ComputedObservableValue((): PageConfiguration | undefined => {
    const list = list$.getValue()
    return (
      list && {
        entityId: String(list.id),
        suggestedDisplayName: list.name,
        contentUrl: teams.getListTabContentUrl({ listShortId: list.shortId ?? list.uuid }),
      }
    )
  })
  scope.own(configuration$.stream(found => void teams.updateReadyState(Boolean(found)).catch(() => {})))
  void teams
    .registerSettingsProvider(() => {
      const configuration = peek(configuration$)
      if (!configuration) throw new Error('Invalid tab settings.')
      return configuration
    })
    .catch(() => {})

  async function create(): Promise<void> {
    const name = peek(channelName$) || text('INTEGRATIONS.MSTEAMS.TAB_CONFIG.DEFAULT_LIST_NAME')
    const made = await scope
      .service('TavrikUiDialogService')
      .show('CreateListDialog', { showWorkspaces: true, listPrototype: { name, resourceType: 'database' } })
    if (made) list$.setValue(made)
  }
  return () => (
    <>
      <DialogHeader title={text('BUTTONS.SETTINGS')} />
      <DialogContent>
        {isInitialized$.getValue() ? (
          <ListSection footer={text('INTEGRATIONS.MSTEAMS.TAB_CONFIG.HINT')}>
            <ChosenListRow list$={list$} />
            <ListRow kind="action" icon="plus" title={text('UI.PICKER.CREATE_LIST')} onPress={() => void create()} />
          </ListSection>
        ) : (
          <SkeletonRows count={2} />
        )}
      </DialogContent>
    </>
  )
})

declare module '#client/ui' {
  interface Dialogs {
    MSTeamsTabConfigDialog: typeof MSTeamsTabConfigDialog
  }
}
