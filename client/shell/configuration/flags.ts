/** What products can have and leave out. A feature that is switched off is absent, not disabled. */
import { type ListViewType, viewTypes } from '#shared/views/view-types'

/** Where no product says otherwise. A dot in a name is part of it. */
const defaults = {
  /** Keeps lists on the device, and answers from there. */
  offlineFirst: true,

  // Kinds of lists, workspaces and views
  supportsDatabases: false,
  supportsTaskLists: false,
  supportsProjects: false,
  supportsFolders: false,
  supportsViewContainers: false,
  supportsDocuments: false,
  supportsNotebooks: false,
  supportsFormViews: false,
  supportsUserViews: true,
  supportsUserTags: false,
  /** The home screen with widgets. */
  supportsUserDashboard: false,
  supportsDefaultListView: true,
  supportsPrivateLists: true,
  supportsPrivateListViews: true,
  isListViewTypeSupported: (_type: ListViewType): boolean => true,
  isWorkspaceDocument: (_workspace: object): boolean => false,

  // Lists, fields and entries
  supportsListEntryBulkActions: true,
  supportsCreatingCustomElements: true,
  supportsEditingElements: true,
  supportsMovingEntriesBetweenLists: true,
  supportsCustomEntryNames: true,
  supportsListFilters: true,
  supportsSavingFiltersInListViews: true,
  supportsOtherUsersInUserAssignmentsView: true,
  'EntryDetailsDialog.collapsed': false,
  'EntryDetailsDialog.scrollDownInitially': false,
  'EntryDetailsDialog.supportsMultipleChecklists': true,

  // Chats, following and notifications
  supportsChats: false,
  /** Never on phones and tablets. */
  supportsDockedChats: false,
  supportsListSubscriptions: false,
  supportsListEntrySubscriptions: false,
  supportsListFilterSubscriptions: false,
  supportsListsInWorkspaceChats: false,
  supportsNewsletter: false,
  supportsListNotificationsDialog: true,

  // Sharing, access and automations
  supportsInvitingNewUsers: true,
  supportsPasswordAccesses: true,
  supportsPublicListAccess: true,
  supportsAutomations: true,
  supportsMSTeamsIntegration: false,
  supportsWebhooks: true,

  // Import, export and what can be added to a list
  supportsListImporter: (_importer: object): boolean => false,
  supportsWorkspaceJSONExport: false,
  supportsListJSONExport: false,
  supportsListCSVExport: true,
  supportsListCSVPrint: true,
  supportsSimpleExport: false,
  'supportsListAddon.themes': true,
  'supportsListAddon.calendarSync': true,
  'supportsListAddon.iCalLink': true,
  'supportsListAddon.colorfulEntries': false,
  'supportsListAddon.emailToList': true,
  'supportsListAddon.tasks': true,

  // Navigation, sign-in and help
  supportsGlobalSearchShortcut: true,
  supportsGlobalAddEntryShortcut: true,
  /** The desktop app's menus name all lists. */
  supportsDesktopWorkspaceListsMenu: true,
  /** Where the help menu leads; without one it doesn't offer to. */
  documentationURL: '',
  /** Where first steps are reported; without one they are not. */
  trackEventsAPIUrlPath: null as string | null,
  offerSwitchingApps: true,
  'SelectedOrganizationService.alwaysShowAllResources': false,
  /** People who registered before this day switch between one organization and all of them. */
  'SelectedOrganizationService.useLegacyModeForUsersRegisteredBefore': null as string | null,
  'tavrikHomeScreenWorkspaceLists.showCreateListButton': true,
  'tavrikNestedNavigationWorkspaces.openWorkspaceState': true,
  'LoginAndRegisterDialog.showThirdPartyOptions': true,
  'LoginDialog.showRegisterButton': true,
  'UsernavigationDirective.showBookDemoButton': true,
  'WorkspaceDialog.showArchive': true,
  showActivitiesInWorkspaceDialog: true,
  showActivitiesInListDialog: true,
  translationTransformer: null,

  // The kit
  'TavrikUiFilePreviewDialog.renderEntryAsBadge': true,
  'TavrikUiDialogService.defaultDockSettings': {},
  'TavrikUiDialogService.dockSettingsMiddleware': <Settings>(settings: Settings): Settings => settings,
  'ShortcutService.transformShortcutScopes': <Scopes>(scopes: Scopes): Scopes => scopes,
}

type KnownFlags = typeof defaults
/** Areas may add flags of their own, and give them a value in their configuration. */
export interface Flags extends KnownFlags {}

export const defaultFlags = defaults as Flags

/** What the base app has besides. */
export const baseFlags: Partial<Flags> = {
  supportsDatabases: true,
  supportsTaskLists: true,
  supportsProjects: true,
  supportsFolders: true,
  supportsViewContainers: true,
  supportsDocuments: true,
  supportsFormViews: true,
  supportsUserTags: true,
  supportsUserDashboard: true,
  isListViewTypeSupported: type => type !== viewTypes.OUTLINE,
  supportsChats: true,
  supportsDockedChats: true,
  supportsListEntrySubscriptions: true,
  supportsListFilterSubscriptions: true,
  supportsNewsletter: true,
  supportsMSTeamsIntegration: true,
  supportsListImporter: () => true,
  supportsWorkspaceJSONExport: true,
  supportsListJSONExport: true,
  'supportsListAddon.colorfulEntries': true,
  trackEventsAPIUrlPath: 'users/me/onboarding/events',
  'SelectedOrganizationService.useLegacyModeForUsersRegisteredBefore': '2023-03-31',
}
