import './texts.css'
import type { TargetedEvent } from 'preact'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { Button, ColorPicker, DialogToggle, selectDialog, typingFor, whenComposed } from '#client/ui'
import { keepBothTexts } from '#shared/text/join-texts'
import type { WidgetProps } from '../framework/widgets'
import { settingOf } from '../reading/widget-filter'
import { fontOf, StickyNoteFonts } from './note-fonts'

const papers = ['#fff9c6', '#fff8e4', '#feff9c', '#fff740', '#7afcff', '#ff65a3', '#ff7eb9']
/** In milliseconds: what is typed is kept soon, and not only when the note is left. */
const pause = 1000

/** A note that is written on. */
export const StickyNoteWidget = component<WidgetProps>('tavrikStickyNoteWidget', (props, scope) => {
  const { widget$, update } = props
  const { canEdit$ } = peek(props.dashboard$)
  const dialogs = scope.service('TavrikUiDialogService')
  const read = <T,>(key: string) => settingOf<T>(widget$.getValue().settings, key)
  const change = (settings: object) => update({ settings: { ...peek(widget$).settings, ...settings } })

  /** While somebody types, it is theirs: what arrives from elsewhere waits. */
  const typed$ = ObservableValue<string | null>(null)
  /** What the next typing is a change of. */
  let began = ''
  let stopWaiting = () => {}
  function save(): void {
    stopWaiting()
    const typed = peek(typed$)
    if (typed === null) return
    const present = read<string>('text') ?? ''
    const joined = keepBothTexts(began, present, typed)
    began = typed
    if (joined !== present) change({ text: joined })
  }
  function type(value: string): void {
    if (peek(typed$) === null) began = read<string>('text') ?? ''
    typed$.setValue(value)
    stopWaiting()
    stopWaiting = scope.after(pause, save)
  }
  scope.own(save)
  const events = scope.service('TavrikGlobalEventService')
  scope.own(events.confirmUnsavedChangesBeforeUnload(() => ![null, began].includes(peek(typed$))))
  scope.own(events.saveBeforeUnload(save))

  const beginsWriting = directive<HTMLTextAreaElement>(field => {
    const typing = typingFor(peek(widget$).uuid)
    if (!typing) return undefined
    whenComposed(() => {
      field.focus({ preventScroll: true })
      typing.play()
    })
    return undefined
  })

  /** The first note of a dashboard says only this: what is typed takes its place. */
  const isProposal = ({ value, readOnly }: HTMLTextAreaElement) =>
    !readOnly && value === text('NEW_LIST_TEMPLATE.ELEMENTS.NOTES')
  /** The browser would set the caret after the field has the focus, and undo the selection. */
  const focusByPress = (event: TargetedEvent<HTMLTextAreaElement, MouseEvent>) => {
    const field = event.currentTarget
    if (event.button !== 0 || document.activeElement === field || !isProposal(field)) return
    event.preventDefault()
    field.focus({ preventScroll: true })
  }

  const openColors = () => {
    const input = { selected: read<string>('backgroundColor') ?? papers[0], moreColors: papers, extendedPicker: true }
    return dialogs.createDialog('TavrikUiColorSelectDialog', input, { mode: 'dropdown' })
  }
  const openFonts = () =>
    selectDialog(
      dialogs,
      {
        title: text('WIDGETS.NOTE.FONTS'),
        options: Object.values(StickyNoteFonts),
        key: 'id' as const,
        displayKey: 'name' as const,
        initialOption: fontOf(read('font')),
        showSearch: false,
        getStyleForOption: ({ value }) => ({ fontFamily: value, fontSize: '16px' }),
      },
      { mode: 'dropdown' },
    )

  return () => {
    const backgroundColor = read<string>('backgroundColor') ?? '#fff9c6'
    const color = read<string>('textColor') ?? '#000000'
    const canEdit = canEdit$.getValue()
    return (
      <div class="tavrik-note" style={{ backgroundColor, color, fontFamily: fontOf(read('font')).value }}>
        <textarea
          ref={beginsWriting}
          aria-label={widget$.getValue().title}
          value={typed$.getValue() ?? read<string>('text') ?? ''}
          readOnly={!canEdit}
          placeholder={canEdit ? text('WIDGETS.NOTE.PLACEHOLDER') : ''}
          dir="auto"
          onMouseDown={focusByPress}
          onFocus={({ currentTarget }) => isProposal(currentTarget) && currentTarget.select()}
          onInput={event => type(event.currentTarget.value)}
          onBlur={() => {
            save()
            typed$.setValue(null)
          }}
        />
        {canEdit && (
          <div class="tavrik-note__tools">
            <DialogToggle opens={openColors} onResult={backgroundColor => change({ backgroundColor })}>
              <Button kind="quiet" size="s" icon="palette" label={text('WIDGETS.NOTE.COLOR')} />
            </DialogToggle>
            <ColorPicker
              extendedPicker
              label={text('WIDGETS.NOTE.TEXT_COLOR')}
              value={color}
              onChange={textColor => change({ textColor })}
            />
            <DialogToggle opens={openFonts} onResult={font => change({ font: font.id })}>
              <Button kind="quiet" size="s" icon="typography" label={text('WIDGETS.NOTE.FONTS')} />
            </DialogToggle>
          </div>
        )}
      </div>
    )
  }
})
