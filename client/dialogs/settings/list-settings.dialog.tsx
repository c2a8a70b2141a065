/*
 * Draws the settings page of one list, where a change is sent to the store as soon as it is made
 * and there is no common save button. The dialog calls three render helpers once while it is set
 * up; they fetch services and start subscriptions there, and hand back functions that the dialog
 * calls again whenever it draws. The current list and the user's rights on it are read in these
 * inner functions, so rows come and go with them. Changes to the list's own record run through one
 * shared update function, while larger steps open further dialogs in the same container.
 */
import { toDialogDates, toFieldValue } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { pathOfWorkspace, rightsOnList } from '#client/lists'
import {
  DialogContent,
  DialogHeader,
  type DialogOptions,
  DialogToggle,
  defineDialog,
  findDialog,
  iconOf,
  List,
  ListRow,
  ListSection,
  ResourceIconSettings,
  SavedTextRow,
  SwitchRow,
  selectDialog,
} from '#client/ui'
import type { List as ListRecord } from '#contract/lists'
import { canTransferListToApp, getEntryTranslateType } from '#shared/apps/app-rules'
import { apps } from '#shared/apps/apps'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { belowItsRow, PlaceRow } from '../place-row'
import { followOffline } from './follow-offline'
import { pickApp, WordRows } from './place-settings'

/**
 * Settings are read as a loose record, so a reader has to say itself which type it expects under a
 * key.
 */
type ListSettings = Readonly<Record<string, unknown>>

/** What a list is called, how it opens, and what is done with it as a whole. Each setting is saved by itself. */
export const ListSettingsDialog = defineDialog<{ list$: Observable<ListRecord> }>(
  'ListSettingsDialog',
  { size: 'medium', isForm: false, title: () => text('LIST_SETTINGS_DIALOG.TABS.SETTINGS') },
  ({ list$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const actions = scope.service('ListActionsService')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    // The accessor is bound to the id that the list has at set-up. Later values of list$ change
    // what is drawn, not which list is written to.
    const accessor = store.list({ id: peek(list$).id })
    // Hands back the promise of the dispatch, so that a row which saves can wait for the outcome.
    const update = (changes: Parameters<typeof accessor.update>[0]) => store.dispatch(accessor.update(changes))
    // Sharing the container key puts the dialogs opened from here into the container of this one.
    const asPage: DialogOptions = { containerKey: $dialog.containerKey, size: 'medium' }
    const isOnline = () => store.isOnline$.getValue()
    // These three calls belong here and not in the function below: they send requests and
    // subscribe, which would otherwise happen again at every drawing.
    const personal = renderPersonal(scope, list$)
    const opening = renderOpening(scope, list$, update, asPage)
    const commands = renderCommands(scope, list$, asPage)

    return () => {
      const list = list$.getValue()
      const known = allWorkspacesById$.getValue()
      const { canUpdate, canMove, canArchive } = rightsOnList(scope, list)
      // Names for one entry and for several are offered just where the entries of this kind of
      // list are called by the general word. Where getEntryTranslateType gives something other
      // than 'entry', both text rows are left out.
      const areEntriesNamed = getEntryTranslateType(list.resourceType) === 'entry'
      return (
        <>
          <DialogHeader title={text('LIST_SETTINGS_DIALOG.TABS.SETTINGS')} />
          <DialogContent>
            <List>
              <ListSection>
                <WordRows place={list} canUpdate={canUpdate} update={update} />
                <PlaceRow
                  title={text('CREATE.FOLDER')}
                  place={pathOfWorkspace(known[list.workspaceId], known) || text('PLACES.TOP_LEVEL')}
                  {...(canMove && { opens: 'page', onPress: () => void actions.moveList(list) })}
                />
              </ListSection>
              {canUpdate && <ResourceIconSettings resource={list} resourceType="list" />}
              {canUpdate && areEntriesNamed && (
                <ListSection footer={text('LIST_SETTINGS_DIALOG.ITEM_NAME_HINT')}>
                  <SavedTextRow
                    label={text('LIST_SETTINGS_DIALOG.ITEM_NAME')}
                    value={list.itemName ?? ''}
                    onSave={itemName => update({ itemName })}
                  />
                  <SavedTextRow
                    label={text('LIST_SETTINGS_DIALOG.ITEM_NAME_PLURAL')}
                    value={list.itemNamePlural ?? ''}
                    onSave={itemNamePlural => update({ itemNamePlural })}
                  />
                </ListSection>
              )}
              {canUpdate && opening()}
              {personal()}
              {commands()}
              {canArchive && (
                <ListSection>
                  <ListRow
                    kind="destructive"
                    icon="archive"
                    title={text('PLACE_SETTINGS.ARCHIVE_LIST')}
                    isDisabled={!isOnline()}
                    onPress={() => void actions.deprecateList(list)}
                  />
                </ListSection>
              )}
            </List>
          </DialogContent>
        </>
      )
    }
  },
)

/** What concerns this user alone. */
function renderPersonal(scope: Scope, list$: Observable<ListRecord>) {
  const follows = scope.service('SubscriptionService')
  const { isGuest } = scope.service('AuthenticationService')
  const listId = peek(list$).id
  const isFollowed$ = ObservableValue(false)
  // Asks the service for the state instead of working it out from the change. The same function
  // therefore serves for the first value and for later ones.
  const ask = () => void follows.isUserSubscribedToList(listId).then(isFollowed => isFollowed$.setValue(isFollowed))
  ask()
  // The handler ignores what has changed and asks again for this list. Owned by the scope, the
  // subscription ends together with the dialog.
  scope.own(follows.onChange(ask))
  const offline = followOffline(scope, listId)
  const canFollow = scope.service('appConfig').get('supportsListSubscriptions')

  // Gives the switch either the promise of the request or a plain false. The value shown comes
  // from isFollowed$, which is set by ask and not here.
  const follow = (isOn: boolean) => {
    // A guest is sent to the registration in a new tab, and no subscription is requested. The
    // false returned stands for a switch that was not carried out.
    if (isGuest()) {
      const urls = scope.service('TavrikUrlService')
      urls.openInNewTab(urls.convertToNonPublicHref(urls.getAbsolutePathOfState('register')))
      return false
    }
    return isOn ? follows.subscribeMeToList(listId) : follows.unsubscribeMeFromList(listId)
  }
  return () => (
    <ListSection header={text('LIST_SETTINGS_DIALOG.FOR_ME')}>
      {canFollow && (
        <SwitchRow
          title={text('LIST_SETTINGS_DIALOG.FOLLOW')}
          subTitle={text('LIST_SETTINGS_DIALOG.FOLLOW_HINT')}
          value={isFollowed$.getValue()}
          onChange={follow}
        />
      )}
      <SwitchRow
        title={text('LIST_SETTINGS_DIALOG.OFFLINE')}
        subTitle={text('LIST_SETTINGS_DIALOG.OFFLINE_HINT')}
        value={offline.isActive$.getValue()}
        onChange={offline.set}
      />
    </ListSection>
  )
}

/** Of which kind the list is, and what it begins with. */
function renderOpening(
  scope: Scope,
  list$: Observable<ListRecord>,
  update: (changes: { defaultViewModus?: number; settings?: object }) => Promise<unknown>,
  asPage: DialogOptions,
) {
  const dialogs = scope.service('TavrikUiDialogService')
  const formats = scope.service('FormatService')
  const timezone = () => scope.service('AuthenticationService').getTimezone()
  const { getMigratableListTypesForApp } = scope.service('AppRules')
  // Worked out once at set-up. A view that is not supported is missing both from the choice and
  // from the lookup of the present one.
  const views = scope
    .service('getTranslatedListViewModes')()
    .filter(({ isSupported }) => isSupported)
  // A list without settings counts as one with empty settings, so readers need no check of their
  // own.
  const settingsOf = (list: ListRecord): ListSettings => list.settings ?? {}

  // Runs when the row is pressed, hence peek: it takes the view that the list has at that moment.
  // If that view is not among the supported ones, the choice opens with nothing selected.
  const pickView = () =>
    selectDialog(
      dialogs,
      {
        titleTranslateId: 'LIST_SETTINGS_DIALOG.DEFAULT_VIEW.HEADING',
        options: views,
        initialOption: views.find(({ type }) => type === peek(list$).defaultViewModus),
        key: 'type',
        displayKey: 'title',
        getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
      },
      belowItsRow,
    )

  // Brings a missing date and an emptied one to the same form. Settings with a startDate of
  // '2024-03-01' and no endDate give that date and null; no settings at all give null twice.
  const datesOf = (list: ListRecord) => {
    const { startDate, endDate } = settingsOf(list) as Record<string, string | null | undefined>
    return { date: startDate ?? null, endDate: endDate ?? null }
  }
  // The start decides: without it the placeholder is shown, even if there is an end. With a start
  // alone, the filter drops the null and one date is left without a dash; with both, the two are
  // joined as start - end.
  function getTimelineSummary(list: ListRecord): string {
    const { date, endDate } = datesOf(list)
    if (!date) return text('CONTROLS.DATE.DATE_PLACEHOLDER')
    return [date, endDate]
      .filter(Boolean)
      .map(each => formats.formatDate(each as string))
      .join(' - ')
  }
  // Built anew at each opening, so that it begins with the dates saved by then. The timeline knows
  // whole days, a start and an end; time, duration and reminder are switched off.
  const getTimelineDialog = () =>
    dialogs.createDialog(
      'DateEditDialog',
      {
        ...toDialogDates({ ...datesOf(peek(list$)), hasTime: false }, timezone()),
        title: text('TIMELINE'),
        hasTime: false,
        showHasTime: false,
        showEndDate: true,
        duration: null,
        showDuration: false,
        reminder: null,
        showReminder: false,
      },
      { mode: 'dropdown' },
    )

  return () => {
    const list = list$.getValue()
    // Undefined when the list has no default view or one that is not offered here. The row then
    // shows the general word for the default and gets its icon from nothing.
    const shown = views.find(({ type }) => type === list.defaultViewModus)
    // The row for changing the kind needs at least one kind to change to. The dialog behind it
    // relies on this, as it takes the first kind when the present one is not among them.
    const canMigrate = getMigratableListTypesForApp({ list }).length > 0
    return (
      <ListSection header={text('LIST_SETTINGS_DIALOG.OPENING')}>
        {canMigrate && (
          <ListRow
            title={text('MIGRATE_LIST_TYPE')}
            right={text('LIST', { listType: list.resourceType })}
            opens="page"
            isDisabled={!scope.service('TavrikStore').isOnline$.getValue()}
            onPress={() => void dialogs.show('MigrateListTypeDialog', { list }, asPage)}
          />
        )}
        <DialogToggle opens={pickView} onResult={({ type }) => update({ defaultViewModus: type })}>
          <ListRow
            tag="button"
            title={text('LIST_SETTINGS_DIALOG.DEFAULT_VIEW.HEADING')}
            icon={iconOf(shown?.iconClassNames)}
            right={shown?.title ?? text('DEFAULT')}
            opens="dropdown"
          />
        </DialogToggle>
        {isListSomeKindOfTaskList(list) && (
          <DialogToggle
            opens={getTimelineDialog}
            onResult={dates => {
              // The way back from toDialogDates. The time is switched off once more, so that the
              // result is read as whole days whatever the dialog returned.
              const { date, endDate } = toFieldValue({ ...dates, hasTime: false })
              // Both keys are sent each time, with null for a date that was taken away. Leaving
              // out an undefined one would not tell the store that it has been cleared.
              return update({ settings: { startDate: date ?? null, endDate: endDate ?? null } })
            }}
          >
            <ListRow tag="button" title={text('TIMELINE')} right={getTimelineSummary(list)} opens="dropdown" />
          </DialogToggle>
        )}
      </ListSection>
    )
  }
}

/**
 * One row is drawn for each, in this order. The same word goes into the title and to the export
 * dialog as its mode.
 */
const exportFormats = ['CSV', 'PDF', 'JSON'] as const

/** What is done with the list as a whole. */
function renderCommands(scope: Scope, list$: Observable<ListRecord>, asPage: DialogOptions) {
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const collection = scope.service('CollectionService')
  // May find nothing, in which case the export rows are left out below.
  const exportDialog = findDialog(scope, 'ListExportDialog')

  /** Of this list, whichever is open on the screen. */
  async function setValues(): Promise<void> {
    const list = peek(list$)
    const listId = list.id
    // The collection belongs to the list on the screen, which can be another one than the list of
    // this dialog. Its id decides which count may be used further down.
    const isOpen = collection.getList()?.id === listId
    // Neither request needs the other, so they run side by side. If one of them fails, the dialog
    // for setting values is not opened.
    const [elements, { listEntries }] = await Promise.all([
      store.elements({ listId }).load(),
      store.list({ id: listId }).loadStatistics(),
    ])
    // The total comes from the collection just when this list is the open one. Say another list
    // with 12 selectable entries is on the screen and the statistics of this one tell 40: then 40
    // is passed, not 12.
    await scope.service('BulkOperationService').openModalAndSetValues({
      list,
      filter: collection.getSelectableFilter({ listId }),
      listEntriesFilteredTotal: isOpen ? collection.countSelectableEntries() : listEntries,
      availableListElementsInDialog: elements,
    })
  }

  return () => {
    const list = list$.getValue()
    const { canUpdate, canClone, canRead } = rightsOnList(scope, list)
    const isDisabled = !store.isOnline$.getValue()
    // Without the right to update, there are no targets and the row for the transfer disappears.
    // The same happens when no app can take this list.
    const targets = canUpdate
      ? Object.values(apps).filter(({ type }) => canTransferListToApp({ list, targetAppType: type }))
      : []
    return (
      <ListSection>
        {canUpdate && <ListRow icon="pencil" title={text('FIELD_COMMANDS.SET_VALUES')} onPress={setValues} />}
        {canClone && (
          <ListRow
            icon="copy"
            title={text('DETAILS_VIEW.ACTIONS.DUPLICATE')}
            isDisabled={isDisabled}
            opens="page"
            onPress={() => void dialogs.show('CloneListDialog', { list }, asPage)}
          />
        )}
        {canRead &&
          exportDialog &&
          exportFormats.map(mode => (
            <ListRow
              key={mode}
              icon="download"
              title={text('LIST_SETTINGS_DIALOG.EXPORT', { format: mode })}
              isDisabled={isDisabled}
              onPress={() => exportDialog({ mode, list, filter: collection.getFilterFor({ listId: list.id }) }).open()}
            />
          ))}
        {canUpdate && (
          <ListRow
            icon="webhook"
            title={text('LIST_SETTINGS_DIALOG.WEBHOOKS.TITLE')}
            isDisabled={isDisabled}
            opens="page"
            onPress={() => void dialogs.show('ListWebhooksDialog', { list }, asPage)}
          />
        )}
        {targets.length > 0 && (
          <DialogToggle
            opens={() => pickApp(scope, targets)}
            onResult={app => scope.service('ListActionsService').transferListAppOwnership({ app, list })}
          >
            <ListRow tag="button" icon="apps" title={text('UNIVERSE.TRANSFER_APP_OWNERSHIP')} opens="dropdown" />
          </DialogToggle>
        )}
      </ListSection>
    )
  }
}

/**
 * Merged into the dialogs known to the types, under the same name that defineDialog was given
 * above. It has no effect when the program runs.
 */
declare module '#client/ui' {
  interface Dialogs {
    ListSettingsDialog: typeof ListSettingsDialog
  }
}
