/** Stored pictures and films inside lists, comments and texts. Each is fetched once, and shown at most 200 pixels wide and high. */
import './thumbnails.css'
import { component, load, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { Button, classes, Icon, Spinner } from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { TavrikError } from '#shared/errors/errors'
import { objectUrl } from '../preview/object-url'

const maxSidePx = 200
const gifPlaysMs = 5000

/** Shrinks what is larger than the box, and enlarges nothing. */
export function thumbnailDimensions(metadata: { width?: number; height?: number } | null | undefined): {
  width?: number
  height?: number
} {
  const { width, height } = metadata ?? {}
  if (!width || !height) return {}
  const factor = Math.min(maxSidePx / width, maxSidePx / height, 1)
  return { width: width * factor, height: height * factor }
}

/** "1:15", "1:02:05" */
export function formatDuration(seconds: number): string {
  const hours = Math.floor(seconds / 3600)
  const minutes = Math.floor(seconds / 60) % 60
  const rest = Math.floor(seconds % 60)
  const twoDigits = (number: number) => String(number).padStart(2, '0')
  return hours ? `${hours}:${twoDigits(minutes)}:${twoDigits(rest)}` : `${minutes}:${twoDigits(rest)}`
}

type Picture = { at: 'none' } | { at: 'loading' } | { at: 'loaded'; blob: Blob } | { at: 'failed'; error: TavrikError }

/** Asks only when another file comes, not for a newer record of the same one. An answer that comes too late is dropped. */
function loadThumbnail(scope: Scope, file$: Observable<StoredFile | null | undefined>): Observable<Picture> {
  const { hasThumbnail, downloadFileThumbnailAsBlob } = scope.service('TavrikFileService')
  const uuid$ = scope.DistinctObservableValue(() => {
    const file = file$.getValue()
    return file && hasThumbnail(file) ? file.uuid : undefined
  })
  const { state$ } = load(scope, [uuid$], async uuid => {
    const file = peek(file$)
    return uuid && file ? downloadFileThumbnailAsBlob(file) : undefined
  })
  return scope.ComputedObservableValue((): Picture => {
    const state = state$.getValue()
    if (!uuid$.getValue()) return { at: 'none' }
    if (state.at !== 'loaded') return state
    return state.value ? { at: 'loaded', blob: state.value } : { at: 'loading' }
  })
}

interface FileProps {
  file: StoredFile
}

export const ImageThumbnail = component<FileProps & { isSmall?: boolean }>(
  'tavrikImageFileThumbnail',
  ({ file$, isSmall$ }, scope) => {
    const picture$ = loadThumbnail(scope, file$)
    const url$ = objectUrl(
      scope,
      scope.ComputedObservableValue(() => {
        const picture = picture$.getValue()
        return picture.at === 'loaded' ? picture.blob : undefined
      }),
    )
    return () => {
      const file = file$.getValue()
      const style = isSmall$.getValue() ? undefined : thumbnailDimensions(file.metadata)
      return (
        <span class={classes('tavrik-thumbnail', isSmall$.getValue() && 'tavrik-thumbnail--small')} style={style}>
          {url$.getValue() && <img src={url$.getValue()} alt={file.fileName} />}
          {picture$.getValue().at === 'failed' && <Icon name="photo-off" />}
        </span>
      )
    }
  },
)

/** Its first picture and its length come from the film itself: the browser reads just the beginning for it. */
export const VideoThumbnail = component<FileProps>('tavrikVideoFileThumbnail', ({ file$ }, scope) => {
  const { fileUrl } = scope.service('TavrikFileService')
  const duration$ = ObservableValue(0)
  return () => (
    <span class="tavrik-thumbnail tavrik-thumbnail--video" style={thumbnailDimensions(file$.getValue().metadata)}>
      <video
        src={`${fileUrl(file$.getValue())}#t=0.1`}
        preload="metadata"
        muted
        tabIndex={-1}
        aria-label={file$.getValue().fileName}
        onLoadedMetadata={({ currentTarget }) =>
          duration$.setValue(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
      />
      <span class="tavrik-thumbnail__duration">
        <Icon name="player-play" />
        {formatDuration(duration$.getValue())}
      </span>
    </span>
  )
})

/** Stands still until somebody plays it, and then for five seconds. */
export const InlineGif = component<FileProps>('tavrikImageFileInlineGif', ({ file$ }, scope) => {
  const { downloadFileAsBlob, openPreview } = scope.service('TavrikFileService')
  const blob$ = ObservableValue<Blob | undefined>(undefined)
  const state$ = ObservableValue<'still' | 'loading' | 'playing'>('still')
  const url$ = objectUrl(scope, blob$)
  let uuid = peek(file$).uuid
  scope.own(
    file$.onChange(file => {
      if (file.uuid === uuid) return
      uuid = file.uuid
      blob$.setValue(undefined)
      state$.setValue('still')
    }),
  )
  async function play(): Promise<void> {
    if (peek(state$) !== 'still') return
    state$.setValue('loading')
    try {
      const blob = peek(blob$) ?? (await downloadFileAsBlob(peek(file$)))
      if (scope.isEnded) return
      blob$.setValue(blob)
      state$.setValue('playing')
      scope.after(gifPlaysMs, () => state$.setValue('still'))
    } catch (error) {
      state$.setValue('still')
      throw error
    }
  }
  return () => {
    const file = file$.getValue()
    const state = state$.getValue()
    return (
      <span class="tavrik-thumbnail__gif">
        <button
          type="button"
          class="tavrik-thumbnail__open"
          aria-label={file.fileName}
          onClick={() => void openPreview({ file })}
        >
          {state === 'playing' ? (
            <img src={url$.getValue()} alt={file.fileName} style={thumbnailDimensions(file.metadata)} />
          ) : (
            <ImageThumbnail file={file} />
          )}
        </button>
        {state === 'still' && (
          <Button size="s" icon="player-play" label={text('FILES.PLAY_GIF')} onPress={() => void play()} />
        )}
        {state === 'loading' && <Spinner />}
      </span>
    )
  }
})
