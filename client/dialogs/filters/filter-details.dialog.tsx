import { cloneDeep, isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DefaultListFilter, type ListFilter } from '#client/filters'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  isConfirmed,
  ListSection,
  SwitchRow,
} from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { FilterEditor } from './filter-editor'

interface FilterDetailsInput {
  list: List
  elements: readonly ListElement[]
  filter: ListFilter
}

const reasons = { clone: 'filter-details-dialog-clone', deprecate: 'filter-details-dialog-deprecate' } as const

/** One saved filter. However it is left, what was changed is saved, and it answers with the filter that is to count now. */
export const FilterDetailsDialog = defineDialog<FilterDetailsInput, ListFilter>(
  'FilterDetailsDialog',
  { size: 'medium', isForm: false, maxWidthInDropdownMode: 540 },
  ({ list$, elements$, filter$ }, scope, $dialog) => {
    const filter = peek(filter$)
    const listId = peek(list$).id
    const filters = scope.service('FilterDialogService')
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissions } = scope.service('TavrikStore').currentUser()
    const isOwner = filters.hasOwnerRightsForFilter(filter)
    let clone: ListFilter | undefined
    const before = cloneDeep(filter.serializeToJSON())

    $dialog.setCloseHandler(async ({ reasonToClose, resolve }) => {
      if (reasonToClose === reasons.clone) return clone && resolve(clone)
      if (reasonToClose === reasons.deprecate) {
        if (!(await isConfirmed(filters.deprecateFilter(filter)))) return undefined
        return resolve(
          DefaultListFilter({
            currentUser: peek(scope.service('AuthenticationService').currentUser$),
            list: peek(list$),
          }),
        )
      }
      const isChanged = !isEqual(filter.serializeToJSON(), before)
      const canSave =
        isChanged && !filter.isStatic && (await hasPermissions({ listId, permissions: ['updateListFilters'] }))
      return resolve(canSave ? await filters.updateFilter(filter, before) : filter)
    })

    // ---- Following
    const isFollowed$ = ObservableValue<boolean | undefined>(undefined)
    const subscriptions = scope.service('SubscriptionService')
    const canFollow =
      isOwner && filter.id !== undefined && scope.service('appConfig').get('supportsListFilterSubscriptions')
    const updateFollowed = () =>
      subscriptions.isUserSubscribedToFilter(listId, filter.id as number).then(
        isFollowed => isFollowed$.setValue(isFollowed),
        // Without an answer it is not offered.
        () => {},
      )
    if (canFollow) void updateFollowed()
    const follow = async (isFollowed: boolean) => {
      const change = isFollowed ? subscriptions.subscribeMeToFilter : subscriptions.unsubscribeMeFromFilter
      await change(listId, filter.id as number)
      await updateFollowed()
    }

    const { can } = scope.service('UserAccessService')
    const canClone = () => can('CREATE_LIST_FILTER', { listId })
    const makeClone = () => dialogs.createDialog('SaveFilterDialog', { filter }, { mode: 'dropdown' })
    return () => (
      <>
        <DialogHeader title={filter.name} />
        <DialogContent class="tavrik-filter-dialog">
          <FilterEditor
            filter={filter}
            list={list$.getValue()}
            listElements={elements$.getValue()}
            dialogContainerKey={$dialog.containerKey}
          />
          <ListSection>
            {isOwner && can('UPDATE_LIST_FILTER', { listId }) && (
              <SwitchRow
                title={text('FILTERS.PUBLIC')}
                value={filter.isPublic}
                onChange={isPublic => void Object.assign(filter, { isPublic })}
              />
            )}
            {isFollowed$.getValue() !== undefined && (
              <SwitchRow
                title={text('FILTERS.FOLLOW')}
                value$={isFollowed$ as ObservableValue<boolean>}
                onChange={follow}
              />
            )}
          </ListSection>
          <footer class="tavrik-filter-editor__foot">
            {canClone() && (
              <DialogToggle
                opens={makeClone}
                onResult={saved => {
                  clone = saved
                  void $dialog.submit(reasons.clone)
                }}
              >
                <Button kind="quiet" icon="copy">
                  {text('FILTERS.CLONE')}
                </Button>
              </DialogToggle>
            )}
            <span class="ui-push" />
            {isOwner && can('DEPRECATE_LIST_FILTER', { listId }) && (
              <Button kind="quiet-danger" icon="trash" onPress={() => void $dialog.submit(reasons.deprecate)}>
                {text('BUTTONS.DELETE')}
              </Button>
            )}
          </footer>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FilterDetailsDialog: typeof FilterDetailsDialog
  }
}
