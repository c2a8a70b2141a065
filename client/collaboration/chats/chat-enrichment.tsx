/** What a message carries: an entry, a file, a link, or the passage of a document that it is about. */
import './chat.css'
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { ImageThumbnail, InlineGif, VideoThumbnail } from '#client/files'
import { DynamicComponent } from '#client/shell'
import { Icon, iconOf, load, Spinner } from '#client/ui'
import type { Activity, Enrichment } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { isWebAddress, type LinkMetadata } from '#contract/links'
import type { List } from '#contract/lists'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { LocalPicture } from '../composer/local-picture'
import type { ChatContext } from './chat-context'
import { VoiceMessage } from './voice-message'

/** The messages around it, whose files can be stepped through, and the composer that takes a picture that was drawn on. */
export interface EnrichmentContext {
  /**
   * Receives the picture that was drawn on in the preview, as a further enrichment after those
   * already waiting in the composer.
   */
  state: Pick<ChatContext['state'], 'enrichments$'>
  /**
   * Expected with the newest message first, since `getFiles` reverses it to step from old to new.
   */
  messages: Pick<ChatContext['messages'], 'records$'>
}

interface ChatEnrichmentProps {
  enrichment: Enrichment
  activity$: Observable<Activity>
  context: EnrichmentContext
}

/**
 * The two events form a handshake: `openPassage` emits the first at once if the document is
 * already on screen, and otherwise waits for the second before it does so.
 */
declare module '#client/core' {
  interface ApplicationEvents {
    /** For the editor of the document that the message speaks of. */
    'tavrik-document-comment-enrichment-clicked': [{ activity: Activity; enrichment: Enrichment }]
    /** Its text stands in the editor. */
    'tavrik-document-shown': [{ workspaceId: number }]
  }
}

const EntryEnrichment = component<{ enrichment: Enrichment }>('tavrikEntryEnrichment', ({ enrichment$ }, scope) => {
  // The ids are read once, when the component is set up, and both the accessor and the load below
  // are bound to them.
  const { listId = 0, listEntryUUID = '' } = peek(enrichment$)
  const accessor = scope.service('TavrikStore').entry({ listId, uuid: listEntryUUID })
  const { state$ } = load(scope, async (): Promise<{ list$: Observable<List>; entry$: Observable<ListEntry> }> => {
    // List and entry are fetched side by side. If either request fails, the whole load fails and
    // the muted text is drawn in place of the badge.
    const [list, entry] = await Promise.all([
      scope.service('WorkspacesAndListsLiveCache').getList({ id: listId }),
      accessor.load(),
    ])
    // A load that succeeds without an entry has to end as a failure too, or the badge would be
    // drawn with nothing to show.
    if (!entry) throw new TavrikError('NOT_FOUND')
    const entry$ = ObservableValue(entry)
    // Later changes go into the same observable, so the badge stays current without another load.
    // An empty change is passed over and the last known entry remains. The scope owns the
    // subscription and ends it with the component.
    scope.own(accessor.subscribe(changed => changed && entry$.setValue(changed)))
    return { list$: ObservableValue(list), entry$ }
  })
  return () => {
    const state = state$.getValue()
    if (state.at === 'loading') return <div class="ui-attachment" aria-busy="true" />
    // Whoever may not see the entry reads that it can't be shown.
    if (state.at === 'failed')
      return <p class="ui-muted">{text('ACTIVITY_ENRICHMENTS.LIST_ENTRY_COULD_NOT_BE_LOADED')}</p>
    return (
      <div class="tavrik-chat__entry">
        <DynamicComponent component="tavrik-badge" attributes={{ ...state.value, openAsModal: true }} />
      </div>
    )
  }
})

const LinkEnrichment = component<{ enrichment: Enrichment }>('tavrikLinkEnrichment', ({ enrichment$ }, scope) => {
  const { data } = peek(enrichment$)
  // What was stored with the message is shown first. Without it an empty object stands in, so that
  // the drawing code can take title, description and image from it before an answer has come.
  const metadata$ = ObservableValue((data?.metadata ?? {}) as LinkMetadata)
  const isImageBroken$ = ObservableValue(false)
  const url = data?.url ?? ''
  const isWeb = /^https?:\/\//i.test(url) && URL.canParse(url)
  // Metadata is requested only where the message brought none. A failed request is swallowed,
  // because the link is complete without it: the address serves as title and the host name stands
  // below.
  if (isWeb && !data?.metadata)
    scope
      .service('TavrikStore')
      .getLinkMetadata({ url })
      .then(
        ({ metadata }) => metadata && metadata$.setValue(metadata),
        () => {},
      )
  return () => {
    if (!isWeb) return null
    const { title, description, image } = metadata$.getValue()
    // An image that fails to load sets the flag in `onError`, which draws the link again with the
    // icon in its place.
    const showsImage = isWebAddress(image ?? '') && !isImageBroken$.getValue()
    return (
      <a class="ui-attachment" href={url} target="_blank" rel="noopener noreferrer">
        {showsImage ? (
          <img
            src={image}
            alt=""
            loading="lazy"
            referrerpolicy="no-referrer"
            onError={() => isImageBroken$.setValue(true)}
          />
        ) : (
          <Icon name="link" />
        )}
        <span class="ui-attachment__main">
          <b class="ui-attachment__title ui-truncate" dir="auto">
            {title || url}
          </b>
          <div class="ui-muted ui-truncate">
            {new URL(url).hostname}
            {description && <bdi> · {description}</bdi>}
          </div>
        </span>
      </a>
    )
  }
})

export const ChatEnrichment = component<ChatEnrichmentProps>(
  'tavrikChatEnrichment',
  ({ enrichment$, activity$, context$ }, scope) => {
    const files = scope.service('TavrikFileService')
    const formats = scope.service('FormatService')
    const { state, messages } = peek(context$)

    /** All files of the chat, the oldest first. */
    function getFiles(): StoredFile[] {
      // `toReversed` copies, so the shared records keep their order. Only the messages are turned
      // round: for records C, B, A the files of A come first, and those within one message stay as
      // they were sent. If the records hold no stored file, the files of this message are used
      // instead.
      const found = peek(messages.records$)
        .toReversed()
        .flatMap(({ enrichments = [] }) => enrichments)
        .flatMap(({ type, file }) => (type === enrichmentTypes.FILE && file?.id ? (file as StoredFile) : []))
      return found.length
        ? found
        : (peek(activity$).enrichments ?? []).flatMap(({ file }) => (file ? (file as StoredFile) : []))
    }
    // The neighbouring files are gathered at the click and not at drawing, so the preview steps
    // through what the chat holds by then.
    const openPreview = (file: StoredFile) =>
      void files
        .openPreview({
          file,
          files: getFiles(),
          handleAnnotations({ file: fileBlob, filePreviewDialog }) {
            // A new array is set instead of pushing into the old one, so that observers see a
            // change. The picture has a blob and no `fileId` yet, which is the state that
            // `drawWaitingFile` draws.
            state.enrichments$.setValue([
              ...peek(state.enrichments$),
              { uuid: createUUID(), type: enrichmentTypes.FILE, fileBlob },
            ])
            void filePreviewDialog.cancel()
          },
        })
        .catch(() => {})

    // Draws from the local blob by its MIME type, as there is no stored file to ask about.
    // Anything but a picture or sound shows the upload notice.
    function drawWaitingFile(blob: Blob) {
      if (blob.type.startsWith('image/')) return <LocalPicture class="tavrik-chat__picture" blob={blob} />
      if (blob.type.startsWith('audio/')) return <VoiceMessage blob={blob} />
      return (
        <span class="ui-attachment ui-muted">
          <Spinner /> {text('FILES.UPLOAD.UPLOADING_FILE')}
        </span>
      )
    }

    // The first match wins. A gif is asked for before images, so it stays inline and gets no
    // thumbnail button, and sound goes to the player before the video test is reached.
    function drawFile(file: StoredFile) {
      if (files.isGifFile(file)) return <InlineGif file={file} />
      if (files.canBePlayedAsAudio(file)) return <VoiceMessage file={file} />
      // An image without a thumbnail goes on to the video test, and if that fails too `picture` is
      // false and the file becomes a plain row with icon, name and size.
      const picture =
        files.canBeShownAsImage(file) && files.hasThumbnail(file) ? (
          <ImageThumbnail file={file} />
        ) : (
          files.canBePlayedAsVideo(file) && <VideoThumbnail file={file} />
        )
      if (picture)
        return (
          <button
            type="button"
            class="tavrik-chat__picture"
            aria-label={file.fileName}
            onClick={() => openPreview(file)}
          >
            {picture}
          </button>
        )
      const icon = iconOf(files.getIconForFile(file))
      // An unknown size counts as 0 and reads as 1 kilobyte, the least that is shown. Below
      // 1,000,000 bytes whole kilobytes are used, above it megabytes with one decimal: 2,340,000 /
      // 100,000 rounds to 23, which gives 2.3.
      const size = file.size ?? 0
      return (
        <button type="button" class="ui-attachment" onClick={() => openPreview(file)}>
          <span class="ui-tile" data-color={files.getColorForFile(file)}>
            {icon && <Icon name={icon} />}
          </span>
          <span class="ui-attachment__main">
            <span class="ui-attachment__title ui-truncate" dir="auto">
              {file.fileName}
            </span>
            <span class="ui-muted">
              {size < 1_000_000
                ? formats.formatBytes(Math.max(Math.round(size / 1000), 1), 'kilobyte')
                : formats.formatBytes(Math.round(size / 100_000) / 10, 'megabyte')}
            </span>
          </span>
        </button>
      )
    }

    const openPassage = () => {
      const urls = scope.service('TavrikUrlService')
      const activity = peek(activity$)
      const enrichment = peek(enrichment$)
      const bus = scope.service('ApplicationEventBus')
      // Activity and enrichment were read at the click, so a late event still speaks of the
      // passage that was pressed.
      const tell = () => bus.emit('tavrik-document-comment-enrichment-clicked', { activity, enrichment })
      const { workspaceId, workspaceShortId } = activity
      const { name, params } = peek(urls.state$)
      // Where chats can't be docked, this one stands in the document's place.
      const isInItsPlace = Boolean(params.openChat || params.activity)
      // With the right workspace open and its document visible, the editor can be told at once. If
      // the chat fills that place, the route has to change first.
      if (name === 'workspace' && params.workspaceShortId === workspaceShortId && !isInItsPlace) return tell()
      // Listening starts before the navigation, so a document that appears quickly is not missed.
      // The first document shown ends the waiting, whichever it is. If it belongs to another
      // workspace, the click is dropped.
      const stop = bus.on('tavrik-document-shown', shown => {
        stop()
        if (shown.workspaceId === workspaceId) tell()
      })
      // If the navigation fails, the listener is removed. Otherwise the next document to open
      // could still trigger this old click.
      void urls.goToWorkspaceState({ workspaceShortId }).catch(stop)
    }

    return () => {
      const enrichment = enrichment$.getValue()
      const { type, fileBlob, fileId, file, data } = enrichment
      if (type === enrichmentTypes.LIST_ENTRY) return <EntryEnrichment enrichment={enrichment} />
      if (type === enrichmentTypes.LINK) return data?.url ? <LinkEnrichment enrichment={enrichment} /> : null
      if (type === enrichmentTypes.DOCUMENT_COMMENT)
        return (
          <button type="button" class="ui-bubble__quote tavrik-chat__quote" dir="auto" onClick={openPassage}>
            {String(data?.text ?? '')}
          </button>
        )
      // Types that have no branch here draw nothing, so an unfamiliar enrichment leaves the rest
      // of the message intact.
      if (type !== enrichmentTypes.FILE) return null
      // This has to come before the test for a stored file, as a file on its way has none and
      // would read as one that could not be loaded. Once `fileId` is set, the blob is no longer
      // drawn.
      if (!fileId && fileBlob) return drawWaitingFile(fileBlob)
      if (!file?.id) return <p class="ui-muted">{text('ACTIVITY_ENRICHMENTS.LIST_ENTRY_COULD_NOT_BE_LOADED')}</p>
      return drawFile(file as StoredFile)
    }
  },
)
