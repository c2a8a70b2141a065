/**
 * A saved view while it is open. What people change of it shows at once and stays here until `save`; whoever may not
 * save can still arrange it for as long as they look. While anybody listens it follows the stored view: a setting that
 * has changed there replaces an unsaved one, and all others stay as they are here.
 */
import { cloneDeep, isEqual, omit, pick, pickBy, toMerged, union } from 'es-toolkit'
import {
  getIconClassNamesForViewType,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  type Stop,
} from '#client/core'
import type { ActionObject } from '#contract/define'
import type { ListElement } from '#contract/lists'
import type { SavedView } from '#contract/views'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { changeWidgets, findSeenWidgets, findWidgetChanges } from '#shared/views/changed-widgets'
import { normalizeViewSettings } from '#shared/views/former-keys'
import { isHiddenAtFirst } from '#shared/views/hidden-fields'
import { changeViewSettings, mapNodeSettings, settingsOfParts } from '#shared/views/map-nodes'
import type { ViewType } from '#shared/views/view-types'

/** Settings of the whole view by their names, those of single fields by the fields' uuids. */
export type ViewSettings = Readonly<Record<string, unknown>>
export interface ElementConfig {
  isHidden?: boolean
  /** As CSS writes it: "120px". */
  width?: string
  [option: string]: unknown
}

type AnyView = Omit<SavedView, 'settings'> & { settings?: ViewSettings | null; listId?: number; workspaceId?: number }
type Field = Pick<ListElement, 'uuid'> & Partial<ListElement>

const named = ['name', 'description', 'isPublic'] as const
const savable = ['settings', ...named] as const
type Savable = Pick<SavedView, (typeof savable)[number]>
/** The nodes of a mind map and the pages of a form are saved by themselves: what this page knows of them may be old. */
const savedApart: readonly string[] = [...mapNodeSettings, 'pages']

/** What leads from one state to the other. Of two who change the same view, each sends only their own. */
function findChanges(before: Savable, after: Savable, usualWidgets?: object[]) {
  const [{ widgets: ownWidgets }, { widgets }] = [before.settings, after.settings]
  const widgetsBefore = ownWidgets ?? usualWidgets
  const hasWidgets = Boolean(widgetsBefore && widgets)
  const changedWidgets = hasWidgets ? findWidgetChanges(widgetsBefore, widgets) : {}
  const settings: ViewSettings = omit(after.settings, hasWidgets ? [...savedApart, 'widgets'] : savedApart)
  const changedSettings = union(Object.keys(before.settings), Object.keys(settings)).filter(
    name =>
      !savedApart.includes(name) &&
      !(hasWidgets && name === 'widgets') &&
      !isEqual(settings[name], before.settings[name]),
  )
  const seen = settingsOfParts.filter(name => changedSettings.includes(name) && before.settings[name])
  return {
    ...pickBy(pick(after, named), (value, name) => !isEqual(value, before[name])),
    ...(changedSettings.length && {
      settings,
      changedSettings,
      ...(seen.length && { base: { values: { settings: pick(before.settings, seen) } } }),
    }),
    ...(Object.keys(changedWidgets).length && {
      changedWidgets,
      seenWidgets: findSeenWidgets(widgetsBefore, changedWidgets),
      ...(!ownWidgets && { usualWidgets }),
    }),
  }
}
type ViewChanges = ReturnType<typeof findChanges>

function changeSaved(saved: Savable, changes: ViewChanges): Savable {
  const settings = changeViewSettings(saved.settings, changes)
  const { changedWidgets, usualWidgets } = changes
  return {
    ...saved,
    ...pick(changes, named),
    settings: changedWidgets
      ? { ...settings, widgets: changeWidgets(settings.widgets ?? usualWidgets, changedWidgets) }
      : settings,
  }
}

export const viewModelNeeds = ['TavrikStore', 'AuthenticationService', 'WorkspacesAndListsLiveCache'] as const
type Dependencies = Needs<(typeof viewModelNeeds)[number]>

export class View {
  declare id?: number
  declare uuid: string
  declare shortId?: string
  declare listId?: number
  declare workspaceId?: number
  declare userId?: number | null
  declare type: ViewType
  declare name: string
  declare description?: string | null
  declare isPublic?: boolean
  declare sortOrder?: number
  declare deprecated_at?: string | null
  declare settings: ViewSettings
  declare iconClassNames: string
  /** As the store has them, as far as this model knows. */
  declare lastSavedValues: Savable
  /** Of a dashboard: what it shows as long as it has no widgets of its own. */
  usualWidgets?: object[]

  readonly #services: Dependencies
  readonly #settings$ = ObservableValue.withOptions<ViewSettings>({}, { distinctUntilChanged: true })
  /** For drawings. It follows the store only while somebody listens through `onChange`. */
  readonly settings$: Observable<ViewSettings> = this.#settings$.readOnly()
  /** What is on its way is not sent a second time. */
  #beingSent: Savable | undefined
  #stored: AnyView | undefined
  #stopFollowing: Stop | undefined
  readonly #listeners = ChangeCallbackMixin({
    onFirstSubscription: () => {
      this.#stopFollowing = this.getModel().subscribe((view: AnyView) => {
        // It was only loaded anew.
        if (isEqual(view, this.#stored)) return
        this.#apply(view)
        this.triggerChange()
      })
    },
    onLastSubscriptionRemoved: () => this.#stopFollowing?.(),
  })

  constructor(values: AnyView, services: Dependencies) {
    this.#services = services
    this.#apply(values)
    this.#settings$.setValue(this.settings)
  }

  #apply(values: AnyView): void {
    this.#stored = values
    const given = cloneDeep(values.settings ?? {})
    const stored = Number.isFinite(values.listId) ? given : normalizeViewSettings(given)
    const unsaved = this.#findUnsaved({ ...values, settings: stored })
    const { settings: present } = this
    Object.assign(this, values, { settings: stored })
    this.iconClassNames = getIconClassNamesForViewType(this.type)
    this.lastSavedValues = this.#copySavable()

    const settings = pickBy({ ...stored, ...unsaved?.settings }, value => value !== undefined)
    // Its own change comes back from the store: nothing is to be drawn or sorted anew for that.
    const kept = Object.entries(settings).map(([name, value]) => [
      name,
      isEqual(value, present?.[name]) ? present?.[name] : value,
    ])
    Object.assign(this, unsaved, { settings: isEqual(settings, present) ? present : Object.fromEntries(kept) })
  }
  /** What was changed here and is as before in the store. A setting that was taken away is undefined. */
  #findUnsaved(stored: Savable): Partial<Savable> | undefined {
    const saved = this.lastSavedValues
    if (!saved) return undefined
    const isOwn = (value: unknown, before: unknown, next: unknown) => !isEqual(value, before) && isEqual(next, before)
    const settings = union(Object.keys(this.settings), Object.keys(saved.settings)).flatMap(name =>
      !savedApart.includes(name) && isOwn(this.settings[name], saved.settings[name], stored.settings[name])
        ? [[name, this.settings[name]]]
        : [],
    )
    return {
      ...pickBy(pick(this as View, named), (value, name) => isOwn(value, saved[name], stored[name])),
      settings: Object.fromEntries(settings),
    }
  }
  #copySavable(): Savable {
    return cloneDeep(pick(this as View, savable))
  }

  onChange = (callback: () => void): Stop => this.#listeners.onChange(callback)
  triggerChange(): void {
    this.#settings$.setValue(this.settings)
    this.#listeners.triggerChange()
  }

  getModel() {
    const { TavrikStore } = this.#services
    const { listId, workspaceId, uuid } = this
    if (typeof listId === 'number') return TavrikStore.listView({ listId, uuid })
    return typeof workspaceId === 'number'
      ? TavrikStore.workspaceView({ workspaceId, uuid })
      : TavrikStore.userView({ uuid })
  }

  getSettings(): ViewSettings {
    return this.settings
  }
  setSettings(settings: ViewSettings): void {
    this.settings = settings
    this.triggerChange()
  }
  extendSettings(settings: ViewSettings): void {
    this.setSettings({ ...this.settings, ...settings })
  }

  #findConfig({ uuid }: Field): ElementConfig | undefined {
    return this.settings[uuid] as ElementConfig | undefined
  }
  /** A field that the view does not know yet gets its entry by this. */
  getElementConfig(element: Field, defaultConfig?: ElementConfig): ElementConfig {
    if (!this.#findConfig(element))
      defaultConfig ? this.setElementConfig(element, defaultConfig) : this.setDefaultElementConfig(element)
    return this.#findConfig(element) as ElementConfig
  }
  setElementConfig(element: Field, options: ElementConfig): void {
    this.extendSettings({ [element.uuid]: toMerged(this.#findConfig(element) ?? {}, options) })
  }
  setDefaultElementConfig(element: Field): void {
    this.extendSettings({ [element.uuid]: { isHidden: isHiddenAtFirst(this.type, element) } })
  }
  getVisibleElements<Element extends Field>(elements: readonly Element[]): Element[] {
    return elements.filter(element => !(this.#findConfig(element)?.isHidden ?? isHiddenAtFirst(this.type, element)))
  }
  getWidthOfElement(element: Field): string | undefined {
    return this.#findConfig(element)?.width
  }
  setWidthOfElement(element: Field, width: string): void {
    if (this.getElementConfig(element).width !== width) this.setElementConfig(element, { width })
  }
  getElementOrder(): readonly (number | string)[] | undefined {
    return this.settings.elementOrder as readonly (number | string)[] | undefined
  }
  setElementOrder(elementOrder: readonly (number | string)[]): void {
    this.extendSettings({ elementOrder })
  }

  async #maySave(): Promise<boolean> {
    const { TavrikStore, AuthenticationService, WorkspacesAndListsLiveCache } = this.#services
    const { listId, workspaceId, userId } = this
    if (userId === AuthenticationService.getCurrentUserId()) return true
    const { hasPermissions } = TavrikStore.currentUser()
    if (listId === undefined)
      return workspaceId === undefined || hasPermissions({ workspaceId, permissions: ['updateWorkspaceViews'] })
    const list = peek(WorkspacesAndListsLiveCache.allListsById$)[listId]
    return (
      list !== undefined && hasPermissions({ listId, workspaceId: list.workspaceId, permissions: ['updateListViews'] })
    )
  }

  /**
   * Sends what has changed, if this person may. What was refused or has failed still counts as unsaved.
   * `addToUndoStack` is false for what the person did not change themselves.
   */
  async save({
    addToUndoStack = true,
    undoAs,
  }: {
    addToUndoStack?: boolean
    undoAs?: { step: string } | undefined
  } = {}): Promise<this> {
    const values = this.#copySavable()
    if (this.#services.AuthenticationService.isGuest() || isEqual(values, this.#beingSent ?? this.lastSavedValues))
      return this
    // Now: what others save while this waits is none of it.
    const changes = findChanges(this.lastSavedValues, values, this.usualWidgets)
    this.#beingSent = values
    try {
      // A later save has taken over while the answer was awaited, with these changes among its own.
      if (!(await this.#maySave()) || this.#beingSent !== values) return this
    } finally {
      if (this.#beingSent === values) this.#beingSent = undefined
    }
    if (!Object.keys(changes).length) return this
    const before = this.lastSavedValues
    const after = changeSaved(before, changes)
    this.lastSavedValues = after
    try {
      await this.#services.TavrikStore.dispatch(this.getModel().update(changes) as ActionObject, {
        addToUndoStack,
        ...(undoAs && { undoAs }),
      })
    } catch (error) {
      if (this.lastSavedValues === after) this.lastSavedValues = before
      throw error
    }
    return this
  }

  reset(): void {
    Object.assign(this, cloneDeep(this.lastSavedValues))
    this.triggerChange()
  }
}

/** `new ViewModel(record)`, with the class that the service of this name is. */
export type ViewModel = View
export type ViewModelClass = new (values: AnyView) => ViewModel

export const makeViewModel = (services: Dependencies): ViewModelClass =>
  class extends View {
    constructor(values: AnyView) {
      super(values, services)
    }
  }

declare module '#client/core' {
  interface Services {
    ViewModel: ViewModelClass
  }
}
