import type { ComponentChildren } from 'preact'
import { component, text } from '#client/core'
import { Empty, load, ScrollPane, Spinner } from '#client/ui'

/** A sheet of paper that scrolls. */
export const Page = ({ children }: { children: ComponentChildren }) => (
  <ScrollPane class="tavrik-file-content__page">{children}</ScrollPane>
)

interface WithoutContentProps {
  action?: ComponentChildren
}

/** For files that the browser has no viewer for, as for a PDF on many phones. They can still be downloaded. */
export const NotShown = component<WithoutContentProps>('tavrikFileNotShown', ({ action$ }) => () => (
  <Empty icon="file-off" title={text('FILES.PREVIEW.NOT_AVAILABLE')} text={text('FILES.PREVIEW.NOT_AVAILABLE_TEXT')}>
    {action$.getValue()}
  </Empty>
))

/** What can't be read gets a sentence. To read the same again would not help. */
export const Broken = component<WithoutContentProps>('tavrikFileBroken', ({ action$ }) => () => (
  <Empty icon="file-broken" title={text('FILES.PREVIEW.BROKEN')} text={text('FILES.PREVIEW.BROKEN_TEXT')} role="alert">
    {action$.getValue()}
  </Empty>
))

export interface BlobPreviewProps {
  blob: Blob
  /** Offered where it can't be read. */
  action?: ComponentChildren
}

interface ReadBlobProps<T> extends BlobPreviewProps {
  read: (blob: Blob) => Promise<T>
  children: (content: T) => ComponentChildren
}

/** Reads the content again when another one comes. */
export const ReadBlob = component<ReadBlobProps<unknown>>(
  'tavrikReadBlob',
  ({ blob$, action$, read, children }, scope) => {
    const content = load(scope, [blob$], read)
    return () => {
      const state = content.state$.getValue()
      if (state.at === 'loading')
        return (
          <div class="tavrik-file-content__waiting">
            <Spinner />
          </div>
        )
      return state.at === 'failed' ? <Broken action={action$.getValue()} /> : children(state.value)
    }
  },
) as unknown as <T>(props: ReadBlobProps<T>) => ComponentChildren
