import { component, ignoreCancel, type ObservableValue, peek, text } from '#client/core'
import { ListRow } from '#client/ui'
import type { List } from '#contract/lists'

/** The list that Teams shows, or hears of. */
export const ChosenListRow = component<{ list$: ObservableValue<List | undefined> }>(
  'tavrikMSTeamsChosenList',
  ({ list$ }, scope) => {
    async function choose(): Promise<void> {
      const makeDialog = scope.service('appConfig').getInContext('SelectListDialog')
      const dialog = await makeDialog?.({ selectedList: peek(list$) })
      const chosen = await dialog?.open().catch(ignoreCancel)
      if (chosen) list$.setValue(chosen as List)
    }
    return () => (
      <ListRow
        icon="list"
        title={text('INTEGRATIONS.MSTEAMS.LIST')}
        right={<span dir="auto">{list$.getValue()?.name ?? text('INTEGRATIONS.MSTEAMS.CHOOSE_LIST')}</span>}
        opens="dropdown"
        onPress={() => void choose()}
      />
    )
  },
)
