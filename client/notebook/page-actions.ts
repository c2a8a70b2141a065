/** What can be done to whole pages, from the table, the open page and the selection. */
import { allIdOf, carryOut, getLocale, ignoreCancel, peek, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { findDialog, type MenuItems } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { getUniversalDateTime } from '#shared/dates/zones'
import { toValue } from '#shared/entries/rules'
import { isPage, pageUuidOf } from '#shared/notebook/outline'
import { planRename } from '#shared/notebook/save-text'
import { isSameTitle, toPageTitle } from '#shared/notebook/titles'
import { createUUID } from '#shared/utils/random'

export type PageActions = ReturnType<typeof makePageActions>

export function makePageActions(
  scope: Scope,
  { list$, commands, rights }: Pick<ListViewContext, 'list$' | 'commands' | 'rights'>,
) {
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const toasts = scope.service('ToastService')
  const dialogs = scope.service('TavrikUiDialogService')
  const entries = scope.service('QuillbrookEntriesService')
  const { selectedWorkspace$ } = scope.service('QuillbrookCurrentNotebookService')
  const keys = () => peek(entries.keys$)
  const listId = peek(list$).id

  const open = (entry: Pick<ListEntry, 'uuid' | 'shortId' | 'displayString'>) =>
    urls.goToEntryState({ entryAllId: allIdOf(entry), entryName: entry.displayString ?? undefined })

  const typing = scope.service('QuillbrookTypingAheadService')
  /** Its outline may not have come by then: the first line that was typed for it is its title all the same. */
  function nameLeftPage(uuid: string): void {
    const title = toPageTitle(typing.takeTitle())
    typing.giveUp()
    if (!title) return
    if (entries.findPageByTitle(title))
      toasts.create({ type: 'warning', message: text('DUPLICATE_PAGE_NAME', { pageName: title }) })
    else carryOut(store.dispatch(store.entry({ listId, uuid }).update(toValue(keys().text, title))))
  }
  /** Until people leave the page that was made last. */
  let leaveNewPage = () => {}

  /** A title that there is already leads to its page. */
  async function createPage(title = ''): Promise<void> {
    const present = title.trim() ? entries.findPageByTitle(title) : undefined
    if (present) {
      await open(present)
      return
    }
    leaveNewPage()
    if (!title.trim()) typing.hold()
    const uuid = createUUID()
    const values = { ...toValue(keys().text, title.trim()), ...toValue(keys().connected, true) }
    try {
      await store.dispatch(store.entry({ listId, uuid }).create(values))
      const stop = urls.onceLeft(urls.getEntryState({ entryAllId: uuid }), () => leaveNewPage())
      leaveNewPage = () => {
        stop()
        leaveNewPage = () => {}
        nameLeftPage(uuid)
      }
      await open({ uuid, displayString: title })
    } catch (error) {
      typing.giveUp()
      throw error
    }
  }

  /** The title that a day has as a page of the diary. */
  const titleOfDay = (date: string) =>
    new Intl.DateTimeFormat(getLocale(), {
      dateStyle: 'long',
      timeZone: 'UTC',
    }).format(Date.parse(date.slice(0, 10)))

  async function askForDiaryDate(page: ListEntry, toggleElement?: Element): Promise<void> {
    const element = peek(entries.elements$).diaryDateElement
    if (!element) return
    const before = page[keys().diaryDate] ?? null
    const timezone = scope.service('AuthenticationService').getTimezone()
    const result = await dialogs.show(
      'DateEditDialog',
      {
        title: page.displayString ?? undefined,
        date: before ? getUniversalDateTime({ timezone })(before) : null,
        hasTime: false,
        showHasTime: false,
        showEndDate: false,
        showDuration: false,
        showReminder: false,
        showClearDate: true,
      },
      toggleElement ? { mode: 'dropdown', toggleElement } : {},
    )
    if (!result) return
    const updates = scope
      .service('DateControlService')
      .convertDateEditDialogResultToEntryUpdates({ result, listElementUUID: element.uuid })
    const after = updates[keys().diaryDate] ?? null
    if (after === before) return
    const isNamedByDay = before !== null && isSameTitle(page[keys().text], titleOfDay(before))
    await saveDate(page, updates, after && isNamedByDay ? titleOfDay(after) : undefined)
  }
  /** A page that is named by its day is renamed with it, and its references follow, in one step. */
  async function saveDate(page: ListEntry, updates: object, title: string | undefined): Promise<void> {
    const other = title === undefined ? undefined : entries.findPageByTitle(title)
    const isFree = title !== undefined && (!other || other.uuid === page.uuid)
    const byUuid = peek(entries.connectedListEntriesByUuid$)
    const referring = (page[keys().mentionedBy] ?? []).flatMap(uuid => byUuid.get(uuid) ?? [])
    const own = { ...updates, ...(isFree && toValue(keys().text, title)) }
    const changes = [
      ...(isFree ? planRename({ page, title }, referring, keys()) : []),
      { uuid: page.uuid, values: own },
    ]
    await store.dispatchTogether(
      changes.map(({ uuid, values }) => store.entry({ listId, uuid }).update(values)),
      { isDivisible: true },
    )
  }

  async function confirmContent(uuids: readonly string[]): Promise<void> {
    const contentVerifiedAtElement = peek(entries.elements$).contentVerifiedAtElement
    const byUuid = peek(entries.connectedListEntriesByUuid$)
    const pages = uuids.filter(uuid => {
      const entry = byUuid.get(uuid)
      return entry && isPage(entry, keys())
    })
    if (!contentVerifiedAtElement || !pages.length) return
    await scope
      .service('QuillbrookPageExpirationService')
      .verifyContentOfListEntries({ listEntryUuids: pages, contentVerifiedAtElement })
    toasts.success(text('NOTEBOOK.CONFIRMED', { count: pages.length }))
  }

  /** Blocks stand for their pages there. */
  function showInGraph(uuids: readonly string[]): void {
    const byUuid = peek(entries.connectedListEntriesByUuid$)
    const pages = uuids.flatMap(uuid => {
      const entry = byUuid.get(uuid)
      return entry ? pageUuidOf(entry, keys()) : []
    })
    const focusedListEntryUuids = [...new Set(pages)].join(',') || null
    void urls.goToState({ name: 'outlineGraph', params: { listShortId: allIdOf(peek(list$)), focusedListEntryUuids } })
  }

  const exportPage = (entry: ListEntry) =>
    void dialogs.show('QuillbrookPDFExportDialog', { workspace$: selectedWorkspace$, entry }).catch(ignoreCancel)

  return {
    open,
    createPage,
    askForDiaryDate,
    confirmContent,
    showInGraph,
    exportPage,
    archive: (pages: readonly ListEntry[]) => commands.archive(pages),
    /** The same wherever a page has a menu. */
    menuOf(page: ListEntry): MenuItems {
      const canEdit = rights.canEdit$.getValue()
      const { diaryDateElement, contentVerifiedAtElement } = entries.elements$.getValue()
      return [
        !tavrikIsOnMobilePhone && {
          title: text('OPEN_IN_SIDEPANEL'),
          icon: 'layout-sidebar-right',
          onPress: () => scope.service('QuillbrookDockedSidebarService').addEntryToSidebar(page.uuid),
        },
        { title: text('NOTEBOOK.SHOW_IN_GRAPH'), icon: 'sitemap', onPress: () => showInGraph([page.uuid]) },
        { title: text('NOTEBOOK.EXPORT_PDF'), icon: 'file-type-pdf', onPress: () => exportPage(page) },
        'line',
        canEdit &&
          diaryDateElement && {
            title: text(page[keys().diaryDate] ? 'NOTEBOOK.CHANGE_DIARY_DATE' : 'NOTEBOOK.SET_DIARY_DATE'),
            icon: 'calendar',
            onPress: () => void askForDiaryDate(page).catch(ignoreCancel),
          },
        canEdit &&
          contentVerifiedAtElement && {
            title: text('NOTEBOOK.CONFIRM'),
            icon: 'rosette-discount-check',
            onPress: () => carryOut(confirmContent([page.uuid])),
          },
        'line',
        rights.canArchive$.getValue() && {
          title: text('NOTEBOOK.ARCHIVE'),
          icon: 'archive',
          isDanger: true,
          onPress() {
            void commands.archive([page])
            if (peek(urls.state$).name === urls.getEntryStateName()) void urls.goToViewState()
          },
        },
      ]
    },
    canExport: () => findDialog(scope, 'QuillbrookPDFExportDialog') !== undefined,
  }
}
