import { ObservableValue, peek, text } from '#client/core'
import { nextListColor } from '#client/lists'
import { CheckboxRow, defineDialog, FormErrorMessage, ListSection } from '#client/ui'
import type { PayloadOf } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import { isListProject } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { makeFolderChoice } from './choose-folder'
import { answered, creating, reveal, sharing } from './creating'

interface CreateListInput {
  /** Proposed, if lists can be made in it. */
  workspace?: Workspace | null
  showWorkspaces?: boolean
  /** People are led into the list, and begin with its first entry. */
  opensList?: boolean
  listPrototype: Partial<Omit<PayloadOf<'CREATE_LIST'>, 'workspaceId'>> & { resourceType: string }
}

export const CreateListDialog = defineDialog<CreateListInput, List>(
  'CreateListDialog',
  { size: 'small', isWizard: true },
  (props, scope, $dialog) => {
    const prototype = peek(props.listPrototype$)
    const canFollow = scope.service('appConfig').get('supportsListSubscriptions')
    const subscribeToList$ = ObservableValue(canFollow)

    const folders = makeFolderChoice(scope, () => props.workspace$.getValue())
    const selectedWorkspace$ = folders.folder$

    const others = sharing(scope, {
      resource: 'LIST',
      organizationId$: scope.ComputedObservableValue(() => selectedWorkspace$.getValue()?.organizationId),
      folder$: selectedWorkspace$,
    })

    const store = scope.service('TavrikStore')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    /** So that there is something to switch between. The table is there by itself. */
    const addViews = (listId: number) =>
      Promise.allSettled(
        (['KANBAN', 'LIST'] as const).map(type => {
          const view = { type: viewTypes[type], name: text(`VIEW_MODI.${type}`), isPublic: true }
          return store.dispatch(store.listView({ listId, uuid: createUUID() }).create(view), { addToUndoStack: false })
        }),
      )

    const drawPage = creating<'CREATE_LIST'>(scope, $dialog, {
      name: prototype.name,
      beginsWithWriting: peek(props.opensList$),
      async getAction(values) {
        const id = (await folders.findFolder(creation => store.dispatch(creation, answered)))?.id
        const iconColor = nextListColor(Object.values(peek(allListsById$)).flatMap(list => list ?? []))
        return id === undefined ? undefined : store.workspace({ id }).createList({ iconColor, ...prototype, ...values })
      },
      async onCreated(list) {
        const { uuid, name, workspaceId } = list
        if (isListProject(list)) void addViews(list.id)
        reveal(scope, peek(selectedWorkspace$)?.organizationId, workspaceId)
        await others.addPeople({ list })
        if (!peek(subscribeToList$)) return
        const tell = () =>
          scope
            .service('ToastService')
            .error(text('CREATE.NOT_FOLLOWED', { name }), { message: text('CREATE.LIST_IS_THERE') })
        await scope.service('SubscriptionModelService').createListSubscriptionForMe(uuid).catch(tell)
      },
    })

    return () => {
      const values = scope.service('AppRules').getTranslateValues({ list: { name: '', ...prototype } })
      return drawPage(
        text('CREATE_LIST', { ...values }),
        <>
          <ListSection>
            {folders.renderFolderRow(props.showWorkspaces$.getValue() === true)}
            {canFollow && <CheckboxRow title={text('CREATE.FOLLOW')} value$={subscribeToList$} />}
          </ListSection>
          <FormErrorMessage message$={folders.missing$} />
          {others.draw()}
        </>,
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateListDialog: typeof CreateListDialog
  }
}
