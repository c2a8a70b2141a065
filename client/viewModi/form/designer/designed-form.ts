/**
 * A form while it is designed. Each change is saved at once, and can be undone like any other; nothing here is kept
 * besides the settings of the view.
 */
import { isEqual } from 'es-toolkit'
import { allIdOf, joinNames, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import type { FormRunOptions } from '#client/forms'
import type { ListViewContext, OpenListView } from '#client/lists'
import { isConfirmed } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { changeForm, findFormEdits } from '#shared/forms/changes'
import type { FormControl } from '#shared/forms/controls'
import { countProgress, type FormProgress } from '#shared/forms/demands'
import { insertPage, removeControl } from '#shared/forms/editing'
import {
  elementsOf,
  type FormPage,
  type FormSettings,
  findPagesLeadingTo,
  makePage,
  numberControls,
  readPages,
  readSuccessPage,
  type SuccessPage,
  toFirstStoredPages,
  toStoredPages,
} from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { changeViewSettings } from '#shared/views/map-nodes'
import { viewTypes } from '#shared/views/view-types'

export interface DesignedForm {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  settings$: Observable<FormSettings>
  pages$: Observable<readonly FormPage[]>
  successPage$: Observable<SuccessPage>
  numbers$: Observable<Readonly<Record<string, string>>>
  /** As somebody finds it who begins; null when it is not shown. */
  progress$: Observable<FormProgress | null>
  isReadOnly$: Observable<boolean>
  canPublish$: Observable<boolean>
  /** A page that was just made; the screen brings it into view. */
  newPage$: ObservableValue<string | undefined>
  /**
   * Saves what differs. `seen`: the pages as they were when the user began, such as when a dialog was opened; what colleagues
   * have done since then stays.
   */
  change(change: (pages: readonly FormPage[]) => readonly FormPage[], seen?: readonly FormPage[]): Promise<void>
  addPage(behind?: FormPage): Promise<void>
  /** False: it stays, and people know why. */
  deletePage(page: FormPage): Promise<boolean>
  removeControl(control: FormControl): Promise<void>
  /** `seen`: as it was when the user began. */
  changeSuccessPage(changes: Partial<SuccessPage>, seen?: SuccessPage): Promise<void>
  /** To fill it in from here. */
  readOptions(): FormRunOptions
  makeResultsView(): OpenListView
}

export function designForm(scope: Scope, { view, list$, listElements$ }: ListViewContext): DesignedForm {
  const store = scope.service('TavrikStore')
  const users = scope.service('AuthenticationService')
  const confirms = scope.service('TavrikConfirmService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const listId = peek(list$).id
  const settings$ = view.settings$ as Observable<FormSettings>
  /** Fields made for a question just now. The list tells of them later, and until then their questions would ask for one. */
  const madeElements$ = ObservableValue<readonly ListElement[]>([])
  const withoutKnown = (made: readonly ListElement[], known = peek(listElements$)) =>
    made.filter(({ id }) => !known.some(element => element.id === id))
  scope.own(
    listElements$.stream(known => {
      const left = withoutKnown(peek(madeElements$), known)
      if (left.length < peek(madeElements$).length) madeElements$.setValue(left)
    }),
  )
  const pages$ = scope.DistinctObservableValue(() => {
    const listElements = [...madeElements$.getValue(), ...listElements$.getValue()]
    return readPages({ settings: settings$.getValue(), list: list$.getValue(), listElements }, text)
  })
  const successPage$ = scope.ComputedObservableValue(() => readSuccessPage(settings$.getValue().successPage, text))
  const isReadOnly$ = scope.ComputedObservableValue(
    () =>
      users.isGuest() ||
      !(
        view.userId === users.getCurrentUserId() ||
        hasPermissionsInResource({ listId, permissions: ['updateListViews'] })
      ),
  )
  const newPage$ = ObservableValue<string | undefined>(undefined)

  const save = (changes: object) =>
    // The store says what failed.
    Promise.allSettled([store.dispatch(store.listView({ listId, uuid: view.uuid }).update(changes))])
  const change: DesignedForm['change'] = async (change, seen = peek(pages$)) => {
    const changed = change(seen)
    const before = toStoredPages(seen)
    const edits = findFormEdits(before, toStoredPages(changed))
    if (peek(isReadOnly$) || !edits.length) return
    const made = withoutKnown(elementsOf(changed), elementsOf(seen))
    madeElements$.setValue([...peek(madeElements$), ...withoutKnown(made)])
    const { pages: stored } = peek(settings$)
    const formChange = { edits, ...(!stored?.length && { start: toFirstStoredPages(before) }) }
    // The store tells of it a moment later, and until then nothing must jump back.
    view.extendSettings({ pages: changeForm(stored, formChange) })
    await save({ formChange })
  }

  return {
    list$,
    listElements$,
    settings$,
    pages$,
    successPage$,
    isReadOnly$,
    newPage$,
    canPublish$: scope.ComputedObservableValue(
      () => !users.isGuest() && hasPermissionsInResource({ listId, permissions: ['publishList'] }),
    ),
    numbers$: scope.ComputedObservableValue(() =>
      numberControls(pages$.getValue(), settings$.getValue().showNumberingForControls),
    ),
    progress$: scope.ComputedObservableValue(() =>
      settings$.getValue().showProgress ? countProgress(pages$.getValue(), {}) : null,
    ),
    change,
    async addPage(behind) {
      const page = makePage(text)
      newPage$.setValue(page.key)
      await change(pages => insertPage(pages, page, behind))
    },
    async deletePage(page) {
      const pages = peek(pages$)
      if (pages.length < 2) return false
      const leading = findPagesLeadingTo(page, pages)
      if (leading.length) {
        const titles = joinNames(leading.map(({ title }) => title || text('FORM_VIEW.UNTITLED')))
        const told = confirms.alert({
          title: text('FORM_VIEW.PAGE_STAYS'),
          text: text('FORM_VIEW.PAGE_IS_LED_TO', { pages: titles }),
        })
        await Promise.allSettled([told])
        return false
      }
      const question = () =>
        confirms.confirmDelete({
          title: text('FORM_VIEW.DELETE_PAGE_TITLE'),
          text: text('FORM_VIEW.DELETE_PAGE_TEXT'),
        })
      if (page.controls.length && !(await isConfirmed(question()))) return false
      await change(seen => seen.filter(({ key }) => key !== page.key), pages)
      return true
    },
    removeControl: control => change(pages => removeControl(pages, control)),
    async changeSuccessPage(changes, seen = peek(successPage$)) {
      const successPage = { ...seen, ...changes }
      if (peek(isReadOnly$) || isEqual(seen, successPage)) return
      const change = {
        settings: { successPage },
        changedSettings: ['successPage'],
        base: { values: { settings: { successPage: seen } } },
      }
      view.extendSettings(changeViewSettings(view.settings, change))
      await save(change)
    },
    readOptions: () => ({
      ...peek(settings$),
      list: peek(list$),
      pages: peek(pages$),
      formViewId: allIdOf(view),
      hideBranding: true,
      captcha: users.isGuest() ? peek(settings$).captcha : null,
      waitForServerResponse: users.isGuest(),
    }),
    makeResultsView() {
      const ViewModel = scope.service('ViewModel')
      const elementOrder = elementsOf(peek(pages$)).map(({ uuid }) => uuid)
      const table = new ViewModel({
        uuid: createUUID(),
        listId,
        type: viewTypes.TABLE,
        name: view.name,
        settings: { elementOrder },
      } as never)
      return Object.assign(table, { save: async () => table })
    },
  }
}
