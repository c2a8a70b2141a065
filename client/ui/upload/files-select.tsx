/*
 * Gathers files from the browser's own choice, drops, pastes and the listed sources, and sends
 * them all through one `take`, which filters them by the rules and calls `onFilesSelected` with
 * what is left. Rules and sources are worked out once at set-up, while the returned render
 * function reads `isOver$` and `allowMultiple$` anew. Inside the device app neither the zone nor
 * the paste listener exists, so the source rows carry the choice there. `followPastes` needs only
 * a scope and a callback, so it works without the component too.
 */
import './upload.css'
import {
  component,
  directive,
  ObservableValue,
  peek,
  type Scope,
  tavrikIsOnMobile,
  text,
  uniqueName,
} from '#client/core'
import { Icon } from '../icons/icon'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { classes } from '../styles/classes'
import { rulesOf, type UploadConditions } from './accept'
import { fileDragAndDrop, pastedFiles } from './file-drop'
import { FileInput } from './file-input'
import type { SelectedFile } from './selected-file'
import { sourcesOf, type UploadSource } from './sources'

interface FilesSelectProps extends UploadConditions {
  /** Never without a file. */
  onFilesSelected: (files: SelectedFile[]) => void
  allowMultiple?: boolean
}

/** The one place where people bring files, from every source there is. What it takes is read once. */
export const FilesSelect = component<FilesSelectProps>('tavrikUiFilesSelect', (props, scope) => {
  const { onFilesSelected, allowMultiple$ } = props
  // Later changes of these props have no effect: `take`, the sources and the input's `accept` all
  // hold on to this one result.
  const rules = rulesOf({
    accept: peek(props.accept$),
    imageOnly: peek(props.imageOnly$),
    allowImages: peek(props.allowImages$),
    allowDrawings: peek(props.allowDrawings$),
    allowLinks: peek(props.allowLinks$),
    allowVideos: peek(props.allowVideos$),
    allowAudio: peek(props.allowAudio$),
  })
  const toasts = scope.service('ToastService')
  const sources = sourcesOf(scope, rules)
  const isInApp = scope.service('DeviceShell') !== undefined
  const isOver$ = ObservableValue(false)

  function take(files: readonly SelectedFile[]): void {
    const accepted = files.filter(rules.accepts)
    if (accepted.length) onFilesSelected(accepted)
    else if (files.length)
      toasts.error(text('UI.FILES.NOT_ACCEPTED'), {
        message: text('UI.FILES.USE_FORMATS', { accept: rules.accept ?? '' }),
      })
  }
  // The rejection handler is the second argument of `then`, so it hears only the source itself.
  // What `take` throws is not reported as a source that failed.
  const ask = ({ selectFiles, title }: UploadSource) =>
    selectFiles().then(take, reason => {
      // A cancelled picker rejects with no reason and ends here in silence.
      if (reason instanceof Error)
        toasts.error(text('UI.FILES.SOURCE_FAILED', { source: title() }), {
          message: text('UI.FILES.SOURCE_FAILED_TEXT'),
        })
    })
  const takesDrops = directive(fileDragAndDrop(scope, take, { filesDraggedOver$: isOver$ }))
  if (!isInApp) followPastes(scope, take)

  return () => (
    <div class="tavrik-ui-files-select" ref={takesDrops}>
      {!isInApp && (
        <div
          class={classes('tavrik-ui-files-select__zone', isOver$.getValue() && 'tavrik-ui-files-select__zone--over')}
        >
          <Icon name="cloud-upload" size="l" />
          {!tavrikIsOnMobile && text('UI.FILES.DROP_OR_PASTE')}
          <FileInput accept={rules.accept} allowMultiple={allowMultiple$.getValue()} onChange={take}>
            {text(allowMultiple$.getValue() ? 'UI.FILES.CHOOSE' : 'FILES.UPLOAD.SELECT_FILE')}
          </FileInput>
        </div>
      )}
      {sources.length > 0 && (
        <ListSection>
          {sources.map(source => (
            <ListRow key={source.id} icon={source.icon} title={source.title()} onPress={() => void ask(source)} />
          ))}
        </ListSection>
      )}
    </div>
  )
})

/**
 * The newest one that is open takes what is pasted, unless a dialog has come in front of it. Keys stay with those who
 * had them.
 */
export function followPastes(scope: Scope, take: (files: File[]) => void): void {
  const events = scope.service('TavrikGlobalEventService')
  // Two instances on one page need different names, or each would pass for the holder of the
  // other's access.
  const identifier = uniqueName('tavrik-ui-files-select')
  // A dialog around it asks for the keyboard as it opens, and must come first.
  scope.after(0, () => scope.own(events.requestExclusiveKeyListenerAccess(identifier, ({ type }) => type === 'paste')))
  scope.listen<ClipboardEvent>(document, 'paste', event => {
    const files = events.hasKeyListenerAccess(identifier, event) ? pastedFiles(event) : []
    if (!files.length) return
    // Reached only when the paste brought files, so pasted text still goes to the field that has
    // the focus.
    event.preventDefault()
    take(files)
  })
}
