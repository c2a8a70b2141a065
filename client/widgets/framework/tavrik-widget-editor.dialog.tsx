import './widget-dialogs.css'
import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  List,
  ListRow,
  ListRowInput,
  ListSection,
  Loaded,
  load,
} from '#client/ui'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { followSupportedLists } from './source-lists'
import { WidgetContainer } from './widget-container'
import type { Dashboard, WidgetDefinition, WidgetRecord } from './widgets'

interface WidgetEditorInput {
  widget: WidgetRecord
  isNewWidget?: boolean
  definition: WidgetDefinition
  dashboard: Dashboard
}

/** As wide as a column of the grid is on a usual screen, in pixels. */
const columnWidth = 100

/** The title and settings of a widget, with the widget beside them as it will be. The result is null once it is removed. */
export const TavrikWidgetEditorDialog = defineDialog<WidgetEditorInput, WidgetRecord | null>(
  'TavrikWidgetEditorDialog',
  { size: 'extra-large', isForm: true },
  ({ widget$, isNewWidget$, definition$, dashboard$ }, scope, $dialog) => {
    const stored = peek(widget$)
    const definition = peek(definition$)
    const dashboard = peek(dashboard$)
    const isNew = peek(isNewWidget$) === true
    // Of all that is ready-made only this one says nothing of what it will show.
    const isUnnamed = isNew && stored.title === text('CUSTOM_CHART')
    const title$ = ObservableValue(isUnnamed ? '' : stored.title)
    const usualTitle$ = ObservableValue(stored.title)
    const settings$ = ObservableValue<Readonly<Record<string, unknown>>>(stored.settings ?? {})
    const edited$ = scope.ComputedObservableValue(
      (): WidgetRecord => ({
        ...stored,
        title: title$.getValue().trim() || usualTitle$.getValue(),
        settings: settings$.getValue(),
      }),
    )
    const isModified = () => !isEqual(peek(edited$), stored)
    const form = load(scope, async () => definition.settingsComponent?.())
    const supportedLists$ = followSupportedLists(scope, dashboard, definition)

    const removed = 'tavrik-widget-editor-dialog:remove'
    async function askToRemove(): Promise<void> {
      const question = {
        title: text('REMOVE_WIDGET'),
        text: text('REMOVE_WIDGET_CONFIRMATION', { title: peek(edited$).title }),
      }
      if (await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))
        await $dialog.submit(removed)
    }
    $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
      // A click beside it never loses what was set.
      if (reasonToClose === reasonsToCloseDialog.clickOutside) return isModified() ? undefined : reject()
      if (isCancel) return reject()
      if (reasonToClose === removed) return resolve(null)
      return isNew || isModified() ? resolve(peek(edited$)) : reject()
    })

    return () => {
      const { columns = 4, height = 300 } = stored
      return (
        <>
          <DialogHeader title={text('WIDGETS.SETTINGS')} submit={text(isNew ? 'BUTTONS.CREATE' : 'BUTTONS.SAVE')} />
          <div class="tavrik-widget-editor">
            <DialogContent class="tavrik-widget-editor__form">
              <List>
                <ListSection>
                  <ListRowInput label={text('WIDGETS.TITLE')} value$={title$} autofocus={{ selectText: true }} />
                </ListSection>
                <Loaded of={form}>
                  {Settings =>
                    Settings && (
                      <Settings
                        {...{ settings$, dashboard, supportedLists$ }}
                        change={changed => settings$.setValue({ ...peek(settings$), ...changed })}
                        nameAfter={content => isUnnamed && usualTitle$.setValue(content)}
                      />
                    )
                  }
                </Loaded>
                {!isNew && (
                  <ListSection>
                    <ListRow
                      kind="destructive"
                      icon="trash"
                      title={text('REMOVE_WIDGET')}
                      onPress={() => void askToRemove()}
                    />
                  </ListSection>
                )}
              </List>
            </DialogContent>
            <div class="tavrik-widget-editor__preview">
              <div style={{ width: `${columns * columnWidth}px`, height: `${height}px` }}>
                <WidgetContainer widget={edited$.getValue()} dashboard={dashboard} update={() => {}} isPreview />
              </div>
            </div>
          </div>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikWidgetEditorDialog: typeof TavrikWidgetEditorDialog
  }
}
