import { component, peek } from '#client/core'
import { DrawingCanvas, DrawingToolbar, TavrikUiDrawingLogic } from '#client/files'
import { FormRunContext } from '../../run/form-run'
import type { ControlProps } from '../control-view'
import { missing, Question } from '../question'
import { uploadAnswers } from '../upload-answers'

/** Draws right on the page; the picture is brought along when the form is sent. */
export const DrawingControl = component<ControlProps>(
  'tavrikFormViewDrawingInputControl',
  ({ control$, entry$ }, scope) => {
    const run = scope.find(FormRunContext)
    const { key } = peek(control$)
    const drawingLogic = TavrikUiDrawingLogic(scope, {
      lineColor: '#000',
      shortcuts: run !== undefined,
      objects: run?.drawings.get(key),
      onLeft: drawn => run?.drawings.set(key, drawn),
    })
    const { hasContent$ } = drawingLogic
    const tools$ = scope.ComputedObservableValue(() => control$.getValue().tools ?? [])
    const error$ = scope.ComputedObservableValue(() => missing(control$, hasContent$.getValue()))
    /** The same file for the same strokes, so that a second try does not send it again. */
    let last: { strokes: unknown; file: File } | undefined
    let strokes = 0
    scope.own(hasContent$.onChange(() => strokes++))
    uploadAnswers(scope, {
      control$,
      entry$,
      hasFiles: () => peek(hasContent$),
      async getFiles() {
        if (!hasContent$.getValue()) return []
        const { file } = await drawingLogic.buildResult()
        if (last?.strokes !== strokes || last.file.size !== file.size) last = { strokes, file }
        return [last.file]
      },
    })
    return () => (
      <Question control$={control$} error$={error$}>
        <DrawingToolbar drawingLogic={drawingLogic} show$={tools$} />
        <div class="tavrik-form-drawing">
          <DrawingCanvas drawingLogic={drawingLogic} />
        </div>
      </Question>
    )
  },
)
