import type { Node as DocumentNode } from '@tiptap/pm/model'
import { component, type Observable, ObservableValue, peek, type TextKey, tavrikIsOnMobile, text } from '#client/core'
import { Button, type IconName } from '#client/ui'
import { isPictureAddress } from './addresses'

export type ImageAlignment = 'left' | 'center' | 'right'

interface EditorImageProps {
  node$: Observable<DocumentNode>
  isEditable: () => boolean
  onWidthChanged: (width: number) => void
  onAlignmentChanged: (alignment: ImageAlignment) => void
}

const alignments: readonly [ImageAlignment, IconName, TextKey][] = [
  ['left', 'layout-align-left', 'VIEW_SETTINGS.BADGE_IMAGE_POSITION.LEFT'],
  ['center', 'layout-align-center', 'MINDMAP_VIEW.VIEW_HEADER.CENTER'],
  ['right', 'layout-align-right', 'VIEW_SETTINGS.BADGE_IMAGE_POSITION.RIGHT'],
]
const minImagePx = 40
const step = 20

/** A picture in a document, as wide as people have pulled it. */
export const EditorImage = component<EditorImageProps>('tavrikEditorImage', (props, scope) => {
  const { node$, isEditable, onWidthChanged, onAlignmentChanged } = props
  /** While it is being pulled. */
  const pulled$ = ObservableValue<number | null>(null)
  const box = { current: null as HTMLDivElement | null }
  const { clientX$ } = scope.service('TavrikGlobalEventService')

  const widthNow = () => box.current?.getBoundingClientRect().width ?? minImagePx
  function pull(event: PointerEvent): void {
    const from = event.clientX
    const width = widthNow()
    const follow = clientX$.onChange(x => pulled$.setValue(Math.max(width + ((x ?? from) - from), minImagePx)))
    const drag = scope.child('pull')
    drag.own(follow)
    const end = () => {
      drag.end()
      const chosen = peek(pulled$)
      pulled$.setValue(null)
      if (chosen !== null && chosen !== width) onWidthChanged(Math.round(chosen))
    }
    drag.listen(window, 'pointerup', end)
    drag.listen(window, 'pointercancel', end)
  }
  const changeByKey = (event: KeyboardEvent) => {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!way) return
    event.preventDefault()
    onWidthChanged(Math.max(Math.round(widthNow()) + way * step, minImagePx))
  }
  const handle = (side: 'start' | 'end') => (
    <button
      type="button"
      class={`tavrik-document__handle tavrik-document__handle--${side}`}
      aria-label={text('DOCUMENT.RESIZE')}
      onPointerDown={pull}
      // Or the picture itself would be dragged.
      onMouseDown={event => event.preventDefault()}
      onKeyDown={changeByKey}
    />
  )

  return () => {
    const { src, width, alignment } = node$.getValue().attrs
    const shown = pulled$.getValue() ?? width
    return (
      <div
        ref={box}
        class={`tavrik-document__image tavrik-document__image--${alignment}`}
        style={{ width: shown ? `${shown}px` : undefined }}
      >
        {isPictureAddress(String(src)) && <img src={String(src)} alt="" draggable={false} />}
        {isEditable() && !tavrikIsOnMobile && (
          <>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys stay with the text when a tool is pressed */}
            <div class="tavrik-document__image-tools" onMouseDown={event => event.preventDefault()}>
              {alignments.map(([each, icon, title]) => (
                <Button
                  key={each}
                  kind="quiet"
                  size="s"
                  icon={icon}
                  label={text(title)}
                  aria-pressed={each === alignment}
                  onPress={() => onAlignmentChanged(each)}
                />
              ))}
            </div>
            {handle('start')}
            {handle('end')}
          </>
        )}
      </div>
    )
  }
})
