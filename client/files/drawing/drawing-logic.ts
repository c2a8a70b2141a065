/**
 * `TavrikUiDrawingLogic`: one drawing. Holds what toolbar and canvas show, and makes a picture of it.
 * The canvas library comes with `initialize`; whatever needs the canvas before fails.
 */
import type { Canvas, FabricImage, FabricObject } from 'fabric'
import {
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type TextKey,
  tavrikIsOnTouchScreen,
  text,
} from '#client/core'
import type { IconName } from '#client/ui'
import type { DrawingHistory } from './history'
import { followKeys } from './keys'

export type DrawingMode = 'TOUCH_SCROLL' | 'SELECTION' | 'DRAWING'
interface Mode {
  id: DrawingMode
  name: TextKey
  icon: IconName
}
export interface BrushOption {
  id: string
  name: TextKey
}

const modi: readonly Mode[] = [
  ...(tavrikIsOnTouchScreen
    ? [{ id: 'TOUCH_SCROLL', name: 'FILES.DRAWING.SCROLL', icon: 'arrows-move' } as const]
    : []),
  { id: 'SELECTION', name: 'BUTTONS.SELECT', icon: 'pointer' },
  { id: 'DRAWING', name: 'FILES.DRAWING', icon: 'scribble' },
]
const brushOptions: readonly BrushOption[] = [
  { id: 'PencilBrush', name: 'PENCIL' },
  { id: 'CircleBrush', name: 'CIRCLE' },
  { id: 'SprayBrush', name: 'SPRAY' },
  { id: 'PatternBrush', name: 'FILES.DRAWING.PATTERN_CIRCLE' },
  { id: 'hline', name: 'FILES.DRAWING.PATTERN_HLINE' },
  { id: 'vline', name: 'FILES.DRAWING.PATTERN_VLINE' },
  { id: 'square', name: 'FILES.DRAWING.PATTERN_SQUARE' },
  { id: 'diamond', name: 'FILES.DRAWING.PATTERN_DIAMOND' },
]

export interface DrawingParameters {
  lineColor?: string
  backgroundColor?: string
  /** To draw on. It is a part of the picture that can't be undone. */
  backgroundImageUrl?: string | null
  lineWidth?: number
  /** False leaves the keyboard to others. */
  shortcuts?: boolean
  /** Goes on with what `onLeft` was given. */
  objects?: Drawn
  /** Hears what was drawn, before the canvas goes. */
  onLeft?: (objects: Drawn) => void
}
/** What lies on a canvas. It can go on living on another one. */
export type Drawn = readonly FabricObject[]
export interface DrawingResult {
  /** A PNG. */
  file: File
}

const minCanvasPx = 100
/** Of a photo that is drawn on, in its own pixels. All that a phone's photo has would be a PNG of 25 MB. */
const maxExportSide = 2048

type Fabric = typeof import('fabric')
interface Surface {
  fabric: Fabric
  canvas: Canvas
  history: DrawingHistory
}

export type DrawingLogic = ReturnType<typeof TavrikUiDrawingLogic>

export function TavrikUiDrawingLogic(owner: Scope, parameters: DrawingParameters = {}) {
  const {
    lineColor = '#007aff',
    backgroundColor = '#fff',
    backgroundImageUrl = null,
    lineWidth = 6,
    shortcuts = true,
    objects = [],
    onLeft,
  } = parameters
  const scope = owner.child('drawing')
  const files = scope.service('TavrikFileService')
  const toasts = scope.service('ToastService')

  const canvasWidth$ = ObservableValue<number | undefined>(undefined)
  const canvasHeight$ = ObservableValue<number | undefined>(undefined)
  const initialSizeIsSet$ = ObservableValue(false)
  const mode$ = ObservableValue<DrawingMode>('DRAWING')
  const activeObject$ = ObservableValue<FabricObject | undefined>(undefined)
  const hasContent$ = ObservableValue(false)
  const canRedo$ = ObservableValue(false)
  const lineColor$ = ObservableValue(lineColor)
  const lineWidth$ = ObservableValue(lineWidth)
  const brush$ = ObservableValue<BrushOption>(brushOptions[0] as BrushOption)
  let surface: Surface | undefined
  /** How much smaller than itself the picture lies on the canvas. */
  let backgroundScale = 1

  function need(): Surface {
    if (!surface) throw new Error('The drawing surface is not initialised yet.')
    return surface
  }

  /** Says what did not work, and fails on. */
  async function told<T>(work: Promise<T>): Promise<T> {
    return work.catch(error => {
      toasts.create({ type: 'error', message: (error as Error).message, showOkayButton: true })
      throw error
    })
  }
  async function addImage(url: string, adjust: (image: FabricImage) => void = () => {}): Promise<void> {
    const { fabric, canvas } = need()
    const image = await fabric.FabricImage.fromURL(url, { crossOrigin: 'anonymous' }).catch(() => undefined)
    if (!image?.width) throw new Error(text('FILES.DRAWING.IMAGE_NOT_LOADED'))
    image.set({ originX: 'left', originY: 'top', left: 0, top: 0 })
    adjust(image)
    image.setCoords()
    canvas.add(image)
  }
  const fitInto = (image: FabricImage) => {
    const { canvas } = need()
    const ratio = Math.min(canvas.width / image.width, canvas.height / image.height)
    if (ratio < 1) image.scale(ratio)
  }
  /** The canvas takes the size of the picture, unless that is larger than the place. */
  function fitAround(image: FabricImage): void {
    const width = peek(canvasWidth$) ?? 0
    const height = peek(canvasHeight$) ?? 0
    if (image.width >= width) {
      image.scaleToWidth(width)
      canvasHeight$.setValue(Math.round(image.getScaledHeight()))
    } else if (image.height >= height) {
      image.scaleToHeight(height)
      canvasWidth$.setValue(Math.round(image.getScaledWidth()))
    } else {
      canvasWidth$.setValue(image.width)
      canvasHeight$.setValue(image.height)
    }
    backgroundScale = image.scaleX
  }

  function followState({ fabric, canvas }: Surface, makeBrush: typeof import('./brushes').makeBrush): void {
    const resize = (width: number | undefined, height: number | undefined) => {
      if (width && height) canvas.setDimensions({ width, height })
    }
    scope.own(ObservableValue.stream([canvasWidth$, canvasHeight$], resize))
    scope.own(mode$.stream(mode => (canvas.isDrawingMode = mode === 'DRAWING')))
    scope.own(
      ObservableValue.stream([brush$, lineColor$, lineWidth$], ({ id }, color, width) => {
        canvas.freeDrawingBrush = Object.assign(makeBrush(canvas, id), { color, width })
      }),
    )
    const tellSelection = () => activeObject$.setValue(canvas.getActiveObject())
    for (const event of ['selection:created', 'selection:updated', 'selection:cleared'] as const)
      canvas.on(event, tellSelection)
    scope.own(
      files.onFilesPasted(async pasted => {
        const pictures = pasted.filter(file => files.canBeShownAsImage({ mimetype: file.type }))
        await Promise.allSettled(pictures.map(picture => told(addFrom(picture))))
        mode$.setValue('SELECTION')
      }),
    )
    void fabric
  }
  async function addFrom(picture: Blob): Promise<void> {
    const url = URL.createObjectURL(picture)
    await addImage(url, fitInto).finally(() => URL.revokeObjectURL(url))
  }

  async function initialize(element: HTMLCanvasElement, container: HTMLElement): Promise<void> {
    const [fabric, { followHistory }, { makeBrush }] = await Promise.all([
      import('fabric'),
      import('./history'),
      import('./brushes'),
    ])
    if (scope.isEnded) return
    const canvas = new fabric.Canvas(element, { preserveObjectStacking: true })
    fabric.FabricObject.ownDefaults.transparentCorners = false
    surface = { fabric, canvas, history: followHistory(canvas) }
    scope.own(() => {
      if (onLeft && peek(initialSizeIsSet$)) {
        canvas.discardActiveObject()
        // Those that are still there are ended with the canvas.
        onLeft(canvas.remove(...canvas.getObjects()))
      }
      void canvas.dispose()
    })
    scope.own(surface.history.hasContent$.stream(hasContent => hasContent$.setValue(hasContent)))
    scope.own(surface.history.canRedo$.stream(canRedo => canRedo$.setValue(canRedo)))
    followState(surface, makeBrush)
    if (shortcuts) followKeys(scope, { undo, redo, removeActiveObject, getCanvas: () => need().canvas, isTextbox })
    await new Promise(resolve => setTimeout(resolve))
    if (scope.isEnded) return

    canvasWidth$.setValue(Math.max(container.clientWidth, minCanvasPx))
    canvasHeight$.setValue(Math.max(container.clientHeight, minCanvasPx))
    canvas.backgroundColor = backgroundColor
    if (backgroundImageUrl) await told(addImage(backgroundImageUrl, fitAround)).catch(() => {})
    canvas.requestRenderAll()
    surface.history.reset()
    if (objects.length) surface.history.asOneStep(() => canvas.add(...objects))
    initialSizeIsSet$.setValue(true)
  }

  const isTextbox = (object: FabricObject | undefined): boolean =>
    surface !== undefined && object instanceof surface.fabric.Textbox
  /** What is being written is a step of its own, and comes back with it. */
  function undo(): void {
    need().canvas.discardActiveObject()
    need().history.undo()
  }
  function redo(): void {
    need().canvas.discardActiveObject()
    need().history.redo()
  }
  function discardActiveObject(): void {
    need().canvas.discardActiveObject()
    need().canvas.requestRenderAll()
  }
  function removeObjectFromCanvas(object: FabricObject): void {
    const { canvas, fabric, history } = need()
    const members = object instanceof fabric.ActiveSelection ? object.getObjects() : [object]
    history.asOneStep(() => {
      if (canvas.getActiveObject() === object) canvas.discardActiveObject()
      canvas.remove(...members)
    })
    canvas.requestRenderAll()
  }
  function removeActiveObject(): void {
    const object = peek(activeObject$)
    if (object) removeObjectFromCanvas(object)
  }

  return {
    initialize,
    async buildResult(): Promise<DrawingResult> {
      const { canvas } = need()
      discardActiveObject()
      const view = canvas.viewportTransform
      // The picture is all of the drawing, however close somebody looked at it.
      canvas.setViewportTransform([1, 0, 0, 1, 0, 0])
      const scale = Math.min(1 / backgroundScale, maxExportSide / Math.max(canvas.width, canvas.height))
      const picture = canvas.toCanvasElement(Math.max(1, scale))
      canvas.setViewportTransform(view)
      const blob = await told(
        new Promise<Blob>((resolve, reject) => {
          picture.toBlob(
            made => (made ? resolve(made) : reject(new Error(text('FILES.DRAWING.NOT_EXPORTED')))),
            'image/png',
          )
        }),
      )
      return { file: files.getFileFromBlob({ blob, name: `${text('FILES.DRAWING')}.png` }) }
    },
    destroy: () => scope.end(),
    discardActiveObject,
    setForActiveObject(properties: Record<string, unknown>): void {
      const object = peek(activeObject$)
      if (!object) return
      object.set(properties)
      need().canvas.fire('object:modified', { target: object })
      need().canvas.requestRenderAll()
    },
    clearCanvas(): void {
      const { canvas, history } = need()
      history.asOneStep(() => {
        canvas.discardActiveObject()
        canvas.remove(...canvas.getObjects())
      })
      canvas.requestRenderAll()
    },
    removeObjectFromCanvas,
    removeActiveObject,
    async insertImageFromUrl(url: string): Promise<void> {
      mode$.setValue('SELECTION')
      await told(addImage(url, fitInto))
    },
    insertText(words: string = text('FILES.DRAWING.TEXT')): void {
      const { canvas, fabric } = need()
      const box = new fabric.Textbox(words, {
        fontSize: 20,
        width: 150,
        originX: 'left',
        originY: 'top',
        top: 15,
        left: 15,
      })
      mode$.setValue('SELECTION')
      canvas.add(box)
      canvas.setActiveObject(box)
      // The next letter takes the place of the words. Else a space would press the button of the toolbar again.
      box.enterEditing()
      box.selectAll()
    },
    isTextbox,
    undo,
    redo,

    canvasWidth$,
    canvasHeight$,
    initialSizeIsSet$: initialSizeIsSet$.readOnly(),
    mode$,
    activeObject$: activeObject$.readOnly() as Observable<FabricObject | undefined>,
    hasContent$: hasContent$.readOnly(),
    canRedo$: canRedo$.readOnly(),
    lineColor$,
    lineWidth$,
    brush$,
    modi,
    modiById: new Map(modi.map(mode => [mode.id, mode])),
    brushOptions,
    minLineWidth: 1,
    maxLineWidth: 400,
  }
}
