import { device, ObservableValue, text } from '#client/core'
import { DialogHeader, decideOnChanges, defineDialog } from '#client/ui'
import { DrawingCanvas } from './drawing-canvas'
import { type DrawingResult, TavrikUiDrawingLogic } from './drawing-logic'
import { type DrawingTool, DrawingToolbar } from './drawing-toolbar'

interface DrawInput {
  /** A picture to draw on. */
  backgroundImageUrl?: string
  /** Its answer becomes that of the dialog. While it takes its time, so does the button. */
  transformResult?: (result: DrawingResult) => unknown
}

/** Draws on an empty sheet or on a picture, and answers with a PNG. */
export const TavrikUiDrawDialog = defineDialog<DrawInput, DrawingResult>(
  'TavrikUiDrawDialog',
  // No form: else the field for the width would have the caret, and on a tablet the keyboard would cover half the paper.
  { windowClassNames: ['tavrik-ui-dialog-window--full-screen'], swipeToDismiss: false, isForm: false },
  ({ backgroundImageUrl$, transformResult }, scope, $dialog) => {
    const drawingLogic = TavrikUiDrawingLogic(scope, { backgroundImageUrl: backgroundImageUrl$.getValue() })
    const { cancelButtonClicked, clickOutside, stateChange } = $dialog.reasonsToClose
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit) {
        const hasContent = drawingLogic.hasContent$.getValue()
        if (!hasContent || reasonToClose === cancelButtonClicked) return reject()
        // A press beside it, or another screen, is no decision about a drawing.
        if (reasonToClose === clickOutside || reasonToClose === stateChange) return undefined
        const decision = await decideOnChanges(scope.service('TavrikConfirmService').confirmUnsavedChanges())
        if (decision === 'stay') return undefined
        if (decision === 'discard') return reject()
      }
      const result = await drawingLogic.buildResult()
      return resolve(((await transformResult(result)) ?? result) as DrawingResult)
    })
    const hidden$ = ObservableValue<readonly DrawingTool[]>(device.isPhone ? ['size'] : [])
    return () => (
      <>
        <DialogHeader title={text('FILES.DRAWING')} submit={text('BUTTONS.SAVE')} />
        <DrawingToolbar drawingLogic={drawingLogic} hide$={hidden$} />
        <DrawingCanvas drawingLogic={drawingLogic} isResizable={!backgroundImageUrl$.getValue()} />
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiDrawDialog: typeof TavrikUiDrawDialog
  }
}
