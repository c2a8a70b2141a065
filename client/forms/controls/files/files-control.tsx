import { component, directive, ObservableValue, peek, text, writeWithName } from '#client/core'
import { Button, classes, fileDragAndDrop, findDialog, Icon, iconOf, isUpload, type SelectedFile } from '#client/ui'
import { mimetypeIs } from '#shared/files/mimetypes'
import { findFileRules, isFileAccepted } from '#shared/forms/accepted'
import { FormRunContext } from '../../run/form-run'
import type { ControlProps } from '../control-view'
import { missing, Question } from '../question'
import { uploadAnswers } from '../upload-answers'

/** Files wait here until the form is sent. */
export const FilesControl = component<ControlProps>('tavrikFormViewFileInputControl', ({ control$, entry$ }, scope) => {
  const run = scope.find(FormRunContext)
  const { key } = peek(control$)
  const files$ = ObservableValue(run?.files.get(key) ?? [])
  if (run) scope.own(files$.onChange(files => run.files.set(key, files)))
  const isOver$ = ObservableValue(false)
  const kinds = scope.service('TavrikFileService')
  const makeDrawing = findDialog(scope, 'TavrikUiDrawDialog')
  const input = { current: null as HTMLInputElement | null }
  uploadAnswers(scope, { control$, entry$, hasFiles: () => peek(files$).length > 0, getFiles: () => peek(files$) })

  const size = () => kinds.formatFileSize(control$.getValue().maxFileSize ?? 0)
  function findProblem(files: readonly File[]): string | undefined {
    const { maxFileSize = Number.POSITIVE_INFINITY } = control$.getValue()
    const large = files.find(file => file.size > maxFileSize)
    return large && text('FORM.FILE_TOO_LARGE', { name: large.name, size: size() })
  }
  const isAccepted = (file: File) => {
    const control = control$.getValue()
    return isFileAccepted(findFileRules([{ controls: [control] } as never], control.elementId ?? 0), {
      size: 0,
      mimetype: file.type,
    })
  }
  const isOnShow = () =>
    !run ||
    run.opened$
      .getValue()
      .at(-1)
      ?.controls.some(control => control.key === key)
  const isSolved$ = scope.ComputedObservableValue(() => !isOnShow() || !findProblem(files$.getValue()))
  function take(picked: readonly SelectedFile[]): void {
    const accepted = picked.filter(isUpload).filter(isAccepted)
    if (accepted.length < picked.length) {
      const { accept } = peek(control$)
      scope
        .service('ToastService')
        .error(text('UI.FILES.NOT_ACCEPTED'), { message: text('UI.FILES.USE_FORMATS', { accept: accept ?? '' }) })
    }
    if (!accepted.length) return
    files$.setValue(peek(control$).multiple ? [...peek(files$), ...accepted] : accepted.slice(0, 1))
    // The form itself says so only once everything is filled in and sent.
    const problem = findProblem(accepted)
    if (!problem) return
    const notice = scope.service('ToastService').error(text('UI.FILES.NOT_ACCEPTED'), { message: problem, isSolved$ })
    scope.own(notice.dismiss)
  }
  const remove = (file: File) => files$.setValue(peek(files$).filter(each => each !== file))
  async function draw(): Promise<void> {
    const drawing = await makeDrawing?.({})
      .open()
      .catch(() => undefined)
    if (drawing) take([drawing.file])
  }
  const takesDrops = directive(fileDragAndDrop(scope, take, { filesDraggedOver$: isOver$ }))

  const error$ = scope.ComputedObservableValue(() => {
    const files = files$.getValue()
    return findProblem(files) ?? missing(control$, files.length > 0)
  })
  const canDraw = () => {
    const { allowDrawings, accept } = control$.getValue()
    const patterns = accept?.split(',').map(pattern => pattern.trim()) ?? []
    return makeDrawing && allowDrawings !== false && (patterns.length === 0 || patterns.some(mimetypeIs.image))
  }

  return () => {
    const { multiple, placeholder, accept } = control$.getValue()
    const files = files$.getValue()
    return (
      <Question control$={control$} error$={error$} hint={writeWithName(text('FORM.LARGEST_FILE'), size())}>
        {files.map((file, index) => (
          // The same file can be picked twice.
          <div key={index} class="tavrik-question__row">
            <Icon name={iconOf(kinds.getIconForFile({ fileName: file.name, mimetype: file.type })) ?? 'file'} />
            <span class="ui-truncate" dir="auto">
              {file.name}
            </span>
            <span class="ui-meta">{kinds.formatFileSize(file.size)}</span>
            <Button
              kind="quiet"
              size="s"
              icon="x"
              label={text('FORM.REMOVE_FILE', { name: file.name })}
              onPress={() => remove(file)}
            />
          </div>
        ))}
        {(multiple || !files.length) && (
          <div class="tavrik-question__range" ref={takesDrops}>
            <input
              ref={input}
              type="file"
              hidden
              multiple={multiple === true}
              accept={accept ?? undefined}
              onChange={event => {
                const picked = [...(event.currentTarget.files ?? [])]
                event.currentTarget.value = ''
                take(picked)
              }}
            />
            <button
              type="button"
              class={classes('tavrik-form-drop', isOver$.getValue() && 'tavrik-form-drop--over')}
              onClick={() => input.current?.click()}
            >
              <Icon name="paperclip" />
              {placeholder || text(multiple ? 'UI.FILES.CHOOSE' : 'FILES.UPLOAD.SELECT_FILE')}
            </button>
            {canDraw() && <Button size="l" icon="pencil" label={text('FILES.DRAWING')} onPress={() => void draw()} />}
          </div>
        )}
      </Question>
    )
  }
})
