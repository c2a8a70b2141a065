import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { applicationScope, setTexts } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { texts, withKit } from '../../catalogue/testing'
import { pageServices, show } from '../../core/testing'
import { getFileFromBlob } from '../read-files'
import { DrawingCanvas } from './drawing-canvas'
import { type DrawingParameters, TavrikUiDrawingLogic } from './drawing-logic'
import { valueOfWidth, widthAt } from './drawing-toolbar'
import { TavrikUiDrawDialog } from './tavrik-ui-draw.dialog'

function drawIn(place: ParentNode, from: [number, number], to: [number, number]): void {
  const canvas = place.querySelector('canvas.upper-canvas') as HTMLElement
  const { left, top } = canvas.getBoundingClientRect()
  const send = (type: string, [x, y]: [number, number]) =>
    (type === 'mousedown' ? canvas : document).dispatchEvent(
      new MouseEvent(type, { clientX: left + x, clientY: top + y, bubbles: true, button: 0 }),
    )
  send('mousedown', from)
  canvas.dispatchEvent(new MouseEvent('mousemove', { clientX: left + to[0], clientY: top + to[1], bubbles: true }))
  send('mousemove', to)
  send('mouseup', to)
}

async function open(parameters: DrawingParameters = {}) {
  setTexts(texts)
  const application = withKit(pageServices()).provide('TavrikFileService', {
    getFileFromBlob,
    onFilesPasted: () => () => {},
  } as never)
  const scope = applicationScope(application)
  const logic = TavrikUiDrawingLogic(scope, parameters)
  const place = show(
    <div style={{ display: 'flex', width: '300px', height: '200px' }}>
      <DrawingCanvas drawingLogic={logic} />
    </div>,
    scope,
  )
  await expect.poll(() => logic.initialSizeIsSet$.getValue()).toBe(true)
  /** The colour of a point of the result, in the pixels of its file. */
  async function read(): Promise<{ size: number[]; at: (x: number, y: number) => string }> {
    const { file } = await logic.buildResult()
    const picture = await createImageBitmap(file)
    const context = Object.assign(document.createElement('canvas'), {
      width: picture.width,
      height: picture.height,
    }).getContext('2d')
    context?.drawImage(picture, 0, 0)
    const at = (x: number, y: number) => [...(context?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3).join()
    return { size: [picture.width, picture.height], at }
  }
  const draw = (from: [number, number], to: [number, number]) => drawIn(place, from, to)
  return { logic, draw, read }
}

test('a photo that is drawn on keeps its size, and undoing goes back to the bare photo', async () => {
  const photo = Object.assign(document.createElement('canvas'), { width: 600, height: 400 })
  const context = photo.getContext('2d') as CanvasRenderingContext2D
  context.fillStyle = '#00ff00'
  context.fillRect(0, 0, 600, 400)
  const { logic, draw, read } = await open({
    backgroundImageUrl: photo.toDataURL(),
    lineColor: '#ff0000',
    lineWidth: 20,
  })
  expect(logic.hasContent$.getValue()).toBe(false)
  draw([20, 50], [200, 50])
  expect(logic.hasContent$.getValue()).toBe(true)
  const drawn = await read()
  expect([drawn.size, drawn.at(200, 100), drawn.at(200, 300)]).toEqual([[600, 400], '255,0,0', '0,255,0'])
  logic.undo()
  expect([logic.hasContent$.getValue(), logic.canRedo$.getValue()]).toEqual([false, true])
  expect((await read()).at(200, 100)).toBe('0,255,0')
  logic.redo()
  expect([(await read()).at(200, 100), logic.canRedo$.getValue()]).toEqual(['255,0,0', false])
})

test('a photo of a phone comes back small enough to be sent from it', async () => {
  const photo = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 })
  const { read } = await open({ backgroundImageUrl: photo.toDataURL() })
  expect((await read()).size).toEqual([2048, 1536])
})

test('a new text is written at once, and its words come back', async () => {
  const { logic } = await open()
  logic.insertText()
  const box = logic.activeObject$.getValue()
  await userEvent.keyboard('2 mm wide')
  logic.undo()
  expect(box?.get('text')).toBe('Text')
  logic.redo()
  expect(box?.get('text')).toBe('2 mm wide')
})

test('Escape takes no drawing away without a question', async () => {
  setTexts(texts)
  const files = { getFileFromBlob, onFilesPasted: () => () => {} }
  const dialog = withKit(pageServices())
    .provide('TavrikFileService', files as never)
    .get('TavrikUiDialogService')
    .createDialog(TavrikUiDrawDialog, {})
  const answer = dialog.open()
  await expect.poll(() => document.querySelector('canvas.upper-canvas')).not.toBeNull()
  expect(document.activeElement?.localName, 'no field opens the keyboard of a tablet').not.toBe('input')
  drawIn(document, [20, 50], [200, 50])
  const closed = dialog.cancel(reasonsToCloseDialog.escKeyPress)
  await userEvent.click(page.getByRole('alertdialog').getByRole('button', { name: 'Save' }))
  await closed
  expect((await answer).file.type).toBe('image/png')
})

test('the slider is fine for thin lines and coarse for thick ones', () => {
  expect([0, 50, 100].map(value => Math.round(widthAt(value, 1, 400)))).toEqual([1, 20, 400])
  expect(valueOfWidth(6, 1, 400)).toBeCloseTo(29.9, 1)
})
