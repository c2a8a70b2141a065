import './widget-dialogs.css'
import { directive, EventKeyCodes, ignoreCancel, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Icon,
  Loaded,
  load,
  NothingFound,
  openUnderNotice,
  SearchField,
  Tab,
  Tabs,
} from '#client/ui'
import type { Dashboard, PresetGroupId, WidgetPreset, WidgetRecord } from './widgets'

interface CreateWidgetInput {
  /** The new one stands below them. */
  widgets$: Observable<readonly WidgetRecord[]>
  dashboard: Dashboard
}

/** Ready-made widgets with pictures. The chosen one is set up before it is there. */
export const TavrikCreateWidgetDialog = defineDialog<CreateWidgetInput, WidgetRecord>(
  'TavrikCreateWidgetDialog',
  { size: 'large', isForm: false },
  ({ widgets$, dashboard$ }, scope, $dialog) => {
    const dashboard = peek(dashboard$)
    const service = scope.service('WidgetService')
    const dialogs = scope.service('TavrikUiDialogService')
    const appConfig = scope.service('appConfig')
    const query$ = ObservableValue('')
    const group$ = ObservableValue<PresetGroupId | 'all'>('all')
    const presets = load(scope, [dashboard.fields$, dashboard.virtualElements$], async (fields, virtualElements) => {
      const [list] = dashboard.scope === 'listView' ? peek(dashboard.lists$) : []
      const question = {
        virtualElements: virtualElements ?? [],
        workspaceId: peek(dashboard.workspaceId$),
        list,
        getUsualPresets: (context: never) => appConfig.getInContext('getWidgetPresets', context) as WidgetPreset[],
        listElements: (list && openUnderNotice(fields)?.[list.id]) ?? [],
      }
      return service
        .getWidgetDefinitions(dashboard.scope)
        .flatMap(({ getPresets }) => getPresets?.(question, service.getWidgetImageUrl) ?? [])
        .map(preset => ({
          preset,
          title: text(preset.translateId, preset.translateValues as never),
          description: text(preset.descriptionTranslateId),
        }))
    })

    let choosing: Promise<void> | undefined
    /** A second press while the first is carried out opens nothing more. */
    function choose(preset: WidgetPreset): void {
      choosing ??= add(preset).finally(() => (choosing = undefined))
    }
    async function add(preset: WidgetPreset): Promise<void> {
      const definition = service.getWidgetDefinitionFor(preset.widgetType)
      if (!definition) return
      const widget = service.buildWidgetForPreset({ widgets: peek(widgets$), preset })
      const made = definition.settingsComponent
        ? await dialogs
            .createDialog('TavrikWidgetEditorDialog', { widget, definition, dashboard, isNewWidget: true })
            .open()
            .catch(ignoreCancel)
        : widget
      if (made) await $dialog.finish(made)
    }

    const groups = service.getPresetGroupsForScope(dashboard.scope)
    const shown$ = scope.ComputedObservableValue(() => {
      const query = query$.getValue().trim().toLowerCase()
      const group = group$.getValue()
      const state = presets.state$.getValue()
      const all = state.at === 'loaded' ? state.value : []
      const found = all.filter(({ title, description }) => `${title}\n${description}`.toLowerCase().includes(query))
      return groups
        .map(each => ({ ...each, presets: found.filter(({ preset }) => preset.groupId === each.id) }))
        .filter(({ id, presets }) => presets.length && (group === 'all' || group === id))
    })
    /** What Enter chooses: the first that a search finds. */
    const active$ = scope.ComputedObservableValue(() =>
      query$.getValue().trim() ? shown$.getValue()[0]?.presets[0]?.preset : undefined,
    )
    const choosesByEnter = directive((tools: HTMLElement) =>
      scope.listen<KeyboardEvent>(tools, 'keydown', event => {
        const active = peek(active$)
        const isInSearch = event.target instanceof HTMLInputElement
        if (!isInSearch || event.keyCode !== EventKeyCodes.Enter || event.repeat || !active) return
        event.preventDefault()
        choose(active)
      }),
    )
    return () => (
      <>
        <DialogHeader title={text('ADD_WIDGET')} />
        <div class="tavrik-create-widget__tools" ref={choosesByEnter}>
          <SearchField value$={query$} placeholder={text('GLOBAL_SEARCH.SEARCH')} autofocus />
          <Tabs label={text('WIDGETS')} value$={group$}>
            <Tab of="all">{text('WIDGETS.ALL')}</Tab>
            {groups.map(({ id, translateId }) => (
              <Tab key={id} of={id}>
                {text(translateId)}
              </Tab>
            ))}
          </Tabs>
        </div>
        <DialogContent>
          <Loaded of={presets}>
            {() => {
              const shown = shown$.getValue()
              if (!shown.length) return <NothingFound onClear={() => [query$.setValue(''), group$.setValue('all')]} />
              return shown.map(({ id, translateId, icon, presets }) => (
                <section key={id} class="tavrik-create-widget__group">
                  <h3>
                    <Icon name={icon} />
                    {text(translateId)}
                  </h3>
                  <div class="tavrik-create-widget__presets">
                    {presets.map(({ preset, title, description }) => (
                      <button
                        key={title}
                        type="button"
                        class="tavrik-create-widget__preset"
                        aria-current={preset === active$.getValue() || undefined}
                        onClick={() => choose(preset)}
                      >
                        <img src={preset.imageSrc} alt="" width="240" height="150" loading="lazy" />
                        <strong dir="auto">{title}</strong>
                        <span class="ui-muted ui-small">{description}</span>
                      </button>
                    ))}
                  </div>
                </section>
              ))
            }}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikCreateWidgetDialog: typeof TavrikCreateWidgetDialog
  }
}
