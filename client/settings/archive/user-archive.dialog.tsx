import './user-archive.css'
import { ObservableValue, peek, text } from '#client/core'
import { type ArchivedPlace, ArchivedPlaces } from '#client/dialogs'
import { DialogContent, defineDialog, Input, Tab, Tabs } from '#client/ui'
import {
  isWorkspaceDocument,
  isWorkspaceFolder,
  isWorkspaceGroupChat,
  isWorkspaceViewContainer,
} from '#shared/lists/resource-types'
import { ArchivedEntries } from './archived-entries'

interface UserArchiveInput {
  hideEntriesTab?: boolean
  hideListsTab?: boolean
  hideWorkspacesTab?: boolean
  hideDashboardsTab?: boolean
  hideDocumentsTab?: boolean
  hideGroupChatTabs?: boolean
}

const ofWorkspace =
  (isKind: (workspace: Extract<ArchivedPlace, { kind: 'workspace' }>['record']) => boolean) =>
  (place: ArchivedPlace): boolean =>
    place.kind === 'workspace' && isKind(place.record)

/** Everything archived that this person can bring back. All kinds share what is searched. */
export const UserArchiveDialog = defineDialog<UserArchiveInput>(
  'UserArchiveDialog',
  { isForm: false, title: () => text('GLOBAL_SEARCH.ARCHIVE') },
  (props, scope) => {
    const { get } = scope.service('appConfig')
    const query$ = ObservableValue('')
    const workspaces = (workspaceType: string) => text('WORKSPACES', { workspaceType })
    /** Entries are searched; of the others it says which of them are shown. */
    const kinds: readonly {
      id: string
      title: () => string
      isOffered: boolean
      isShown?: (place: ArchivedPlace) => boolean
    }[] = [
      { id: 'entry-archive', title: () => text('USER_ARCHIVE.ENTRIES'), isOffered: !peek(props.hideEntriesTab$) },
      {
        id: 'list-archive',
        title: () => text('LISTS', { listType: 'none' }),
        isOffered: !peek(props.hideListsTab$),
        isShown: ({ kind }) => kind === 'list',
      },
      {
        id: 'workspace-archive',
        title: () => workspaces('folder'),
        isOffered: !peek(props.hideWorkspacesTab$),
        isShown: ofWorkspace(isWorkspaceFolder),
      },
      {
        id: 'view-container-archive',
        title: () => workspaces('viewContainer'),
        isOffered: !peek(props.hideDashboardsTab$) && get('supportsViewContainers'),
        isShown: ofWorkspace(isWorkspaceViewContainer),
      },
      {
        id: 'document-archive',
        title: () => workspaces('document'),
        isOffered: !peek(props.hideDocumentsTab$) && get('supportsDocuments'),
        isShown: ofWorkspace(isWorkspaceDocument),
      },
      {
        id: 'group-chats',
        title: () => text('USER_ARCHIVE.GROUP_CHATS'),
        isOffered: !peek(props.hideGroupChatTabs$) && get('supportsChats'),
        isShown: ofWorkspace(isWorkspaceGroupChat),
      },
    ]
    const tabs = kinds.filter(({ isOffered }) => isOffered)
    const tab$ = ObservableValue(tabs[0]?.id)
    return () => {
      const chosen = tabs.find(({ id }) => id === tab$.getValue())
      return (
        <DialogContent class="tavrik-user-archive">
          <Input label={text('GLOBAL_SEARCH.SEARCH')} placeholder={text('GLOBAL_SEARCH.SEARCH')} value$={query$} />
          <Tabs label={text('GLOBAL_SEARCH.ARCHIVE')} value$={tab$}>
            {tabs.map(({ id, title }) => (
              <Tab key={id} of={id}>
                {title()}
              </Tab>
            ))}
          </Tabs>
          {chosen?.isShown && (
            <ArchivedPlaces
              key={chosen.id}
              isShown={chosen.isShown}
              query$={query$}
              onClearQuery={() => query$.setValue('')}
            />
          )}
          {chosen && !chosen.isShown && <ArchivedEntries query$={query$} />}
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserArchiveDialog: typeof UserArchiveDialog
  }
}
