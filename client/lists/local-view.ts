/** How one list is shown on this device. Lists do not have saved views yet; what a view does with its settings stays the same then. */
import { toMerged } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'

/** Settings of the whole view by their names, those of single fields by the fields' uuids. */
export type ViewSettings = Readonly<Record<string, unknown>>
export interface ElementConfig {
  isHidden?: boolean
  /** As CSS writes it: "120px". */
  width?: string
}

/** Changes show at once; `save` keeps them. */
export interface ListView {
  settings$: Observable<ViewSettings>
  extendSettings(settings: ViewSettings): void
  setElementConfig(element: Pick<ListElement, 'uuid'>, config: ElementConfig): void
  setWidthOfElement(element: Pick<ListElement, 'uuid'>, width: string): void
  save(): Promise<unknown>
}

export const elementConfigOf = (settings: ViewSettings, { uuid }: Pick<ListElement, 'uuid'>): ElementConfig => (settings[uuid] ?? {}) as ElementConfig

function read(text: string | null): ViewSettings {
  try {
    const settings: unknown = JSON.parse(text ?? '{}')
    return typeof settings === 'object' && settings !== null ? (settings as ViewSettings) : {}
  } catch {
    return {}
  }
}

export function makeLocalView(scope: Scope, listId: number): ListView {
  const storage = scope.service('LocalStorageService')
  const key = `tavrik-view-of-list-${listId}`
  const settings$ = ObservableValue.withOptions(read(storage.getItem(key)), { distinctUntilChanged: true })
  const extendSettings = (settings: ViewSettings) => settings$.setValue({ ...peek(settings$), ...settings })
  const setElementConfig = ({ uuid }: Pick<ListElement, 'uuid'>, config: ElementConfig) =>
    extendSettings({ [uuid]: toMerged(elementConfigOf(peek(settings$), { uuid }), config) })
  return {
    settings$: settings$.readOnly(),
    extendSettings,
    setElementConfig,
    setWidthOfElement: (element, width) => setElementConfig(element, { width }),
    async save() {
      storage.setItem(key, JSON.stringify(peek(settings$)))
    },
  }
}
