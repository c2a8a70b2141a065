import './texts.css'
import { pick } from 'es-toolkit'
import { uploadIntoSettings } from '#client/controls'
import { component, ignoreCancel, peek, text } from '#client/core'
import { RichText, type TextType } from '#client/rich-text'
import { Button, Empty } from '#client/ui'
import { joinParts } from '#shared/utils/join-parts'
import type { WidgetProps } from '../framework/widgets'
import { settingOf } from '../reading/widget-filter'

/** Text of the dashboard itself, written with the usual editor. */
export const RichTextWidget = component<WidgetProps>('tavrikRichTextWidget', (props, scope) => {
  const { widget$, update } = props
  const { canEdit$ } = peek(props.dashboard$)
  const dialogs = scope.service('TavrikUiDialogService')
  const written$ = scope.ComputedObservableValue(() => {
    const { settings } = widget$.getValue()
    return {
      text: settingOf<string>(settings, 'text') ?? '',
      textType: settingOf<TextType>(settings, 'textType') ?? ('markdown' as const),
    }
  })
  async function openEditor(): Promise<void> {
    const upload = uploadIntoSettings(scope)
    const seen = peek(written$)
    const input = { title: peek(widget$).title, ...seen, allowSwitchingTextType: true, upload }
    const edited = await dialogs.createDialog('RichTextEditorDialog', input).open().catch(ignoreCancel)
    if (edited) update({ settings: joinParts(peek(written$), seen, pick(edited, ['text', 'textType'])) })
  }
  return () => {
    const { text: shown, textType } = written$.getValue()
    const edit = canEdit$.getValue() && (
      <Button
        kind="quiet"
        size="s"
        icon="pencil"
        class="tavrik-widget__corner"
        label={text('WIDGETS.TEXT.EDIT')}
        onPress={() => void openEditor()}
      />
    )
    if (!shown.trim()) {
      return (
        <Empty icon="text-caption" title={text('WIDGETS.TEXT.EMPTY')}>
          {canEdit$.getValue() && <Button onPress={() => void openEditor()}>{text('WIDGETS.TEXT.EDIT')}</Button>}
        </Empty>
      )
    }
    return (
      <>
        {edit}
        <div class="tavrik-text-widget ui-prose ui-scroll" dir="auto">
          <RichText text={shown} textType={textType} />
        </div>
      </>
    )
  }
})
