/** `tavrikWidget`: a sheet with a title, and in it what the widget's type draws. */
import './widget.css'
import type { FunctionComponent } from 'preact'
import { component, directive, ignoreCancel, ObservableValue, observeSize, peek, text } from '#client/core'
import { Button, Empty, inlineEdit, isConfirmed, Loaded, load, type MenuItems, MenuToggle, Skeleton } from '#client/ui'
import { followSourceLists, followSupportedLists } from './source-lists'
import type { Dashboard, WidgetProps, WidgetRecord } from './widgets'

interface WidgetContainerProps {
  widget: WidgetRecord
  dashboard: Dashboard
  update: (updates: Partial<WidgetRecord>) => void
  remove?: () => void
  /** It is only looked at: what somebody changed here would be lost. */
  isPreview?: boolean
}

export const WidgetContainer = component<WidgetContainerProps>(
  'tavrikWidget',
  ({ widget$, dashboard$, update, remove, isPreview$ }, scope) => {
    const dashboard = peek(dashboard$)
    const dialogs = scope.service('TavrikUiDialogService')
    const confirming = scope.service('TavrikConfirmService')
    // It keeps its type for as long as it lives.
    const definition = scope.service('WidgetService').getWidgetDefinitionFor(peek(widget$).type)
    const supportedLists$ = followSupportedLists(scope, dashboard, definition)
    const sourceLists$ = followSourceLists(scope, dashboard, supportedLists$, widget$)
    const body = load(
      scope,
      async (): Promise<FunctionComponent<WidgetProps>> => (await definition?.component()) ?? UnknownWidget,
    )
    const width$ = ObservableValue(0)
    const height$ = ObservableValue(0)
    const measures = directive(observeSize({ width$, height$ }))
    const canEdit = () => !isPreview$.getValue() && dashboard.canEdit$.getValue()

    const edits = directive(
      inlineEdit(scope, {
        on: 'dblclick',
        selectTextInitially: true,
        onEditStart: () => !peek(isPreview$) && peek(dashboard.canEdit$),
        onEditEnd({ newValue, oldValue }) {
          const title = newValue.trim()
          if (title && title !== oldValue) update({ title })
        },
      }),
    )
    async function askToRemove(): Promise<void> {
      const { title } = peek(widget$)
      const question = { title: text('REMOVE_WIDGET'), text: text('REMOVE_WIDGET_CONFIRMATION', { title }) }
      if (await isConfirmed(confirming.confirmDelete(question))) remove()
    }
    async function openSettings(): Promise<void> {
      if (!definition) return
      const edited = await dialogs
        .createDialog('TavrikWidgetEditorDialog', { widget: peek(widget$), definition, dashboard })
        .open()
        .catch(ignoreCancel)
      if (edited === null) remove()
      else if (edited) update(edited)
    }
    const menu = (): MenuItems => [
      definition?.settingsComponent && {
        title: text('WIDGETS.SETTINGS'),
        icon: 'settings',
        hasMore: true,
        onPress: () => void openSettings(),
      },
      'line',
      { title: text('REMOVE_WIDGET'), icon: 'trash', isDanger: true, onPress: () => void askToRemove() },
    ]

    return () => {
      const { title } = widget$.getValue()
      const tools = canEdit() && (
        <>
          {/* For the keyboard; the pointer takes the whole header. */}
          <button
            type="button"
            class="tavrik-widget__move"
            data-drag-handle=""
            aria-label={text('WIDGETS.MOVE', { title })}
          />
          <MenuToggle items={menu} heading={title}>
            <Button kind="quiet" icon="dots" label={text('WIDGETS.MORE', { title })} />
          </MenuToggle>
        </>
      )
      return (
        <section class="tavrik-widget ui-sheet" aria-label={title}>
          {definition?.showHeader === false ? (
            <div class="tavrik-widget__header tavrik-widget__header--over">{tools}</div>
          ) : (
            <header class="tavrik-widget__header tavrik-widget__header--named ui-bar">
              <h2 ref={edits} class="ui-bar__title ui-truncate" dir="auto">
                {title}
              </h2>
              <span class="ui-push" />
              {tools}
            </header>
          )}
          <div class="tavrik-widget__body" ref={measures}>
            <Loaded of={body} skeleton={<Skeleton height="100%" />}>
              {Body => <Body {...{ widget$, dashboard, sourceLists$, width$, height$, update }} />}
            </Loaded>
          </div>
        </section>
      )
    }
  },
)

/** Of another version of the product. Its record stays as it is. */
export const UnknownWidget = component('tavrikUnknownWidget', () => () => (
  <Empty icon="puzzle" title={text('WIDGETS.UNKNOWN.TITLE')} text={text('WIDGETS.UNKNOWN.TEXT')} />
))
