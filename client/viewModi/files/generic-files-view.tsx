import './files.css'
import { delay } from 'es-toolkit'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { FileFacts } from '#client/files'
import { describeError } from '#client/shell'
import {
  Button,
  Count,
  classes,
  Empty,
  fileDragAndDrop,
  Icon,
  iconOf,
  makeVirtualScroller,
  NothingFound,
  Notice,
  Picture,
  SkeletonRows,
  VirtualScroller,
} from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { List, Workspace } from '#contract/lists'
import { type FileRow, layOutFiles } from './file-rows'
import { type GroupingOption, type OrderOption, sortColumns } from './files-settings'
import { followFiles } from './follow-files'
import { type FilesQuestion, openLoadedFiles } from './loaded-files'

interface GenericFilesViewProps {
  /** In pixels. */
  fileWidth$: Observable<number>
  lists$: Observable<readonly List[]>
  workspaces$: Observable<readonly Workspace[]>
  groupBy$: Observable<GroupingOption | null>
  orderBy$: Observable<OrderOption>
  searchQuery$: Observable<string>
  onClearSearch: () => void
  /** Absent where nothing can be uploaded. */
  onUpload?: (files: File[]) => void
  canUpload: boolean
  /** Hands out what loads the files anew. */
  onReady: (reload: () => void) => void
}

const paddingOf = () => (tavrikIsOnMobilePhone ? 15 : 12)
const gap = 16
const captionHeight = 44
const titleHeight = 48
/** Lower tiles have no room for a picture. */
const minPicturePx = 80
/** In milliseconds, after the last letter of a search. */
const afterTyping = 200

/** Files as tiles, in groups, as many as there are: only those in sight are in the page. */
export const GenericFilesView = component<GenericFilesViewProps>('tavrikGenericFilesView', (props, scope) => {
  const { fileWidth$, lists$, workspaces$, groupBy$, orderBy$, searchQuery$, canUpload$, onUpload } = props
  const files = scope.service('TavrikFileService')
  const formats = scope.service('FormatService')
  const { getListName } = scope.service('SharedAppLogic')
  const { allListsById$, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')

  // ---- Files
  const searched$ = scope.DebouncedObservableValue(searchQuery$, afterTyping)
  const question$ = scope.DistinctObservableValue(
    (): FilesQuestion => ({
      workspaceIds: workspaces$.getValue().flatMap(({ id }) => id ?? []),
      listIds: lists$.getValue().flatMap(({ id }) => id ?? []),
      orderBy: sortColumns(groupBy$.getValue(), orderBy$.getValue()),
      searchQuery: searched$.getValue().trim(),
    }),
  )
  const loaded = openLoadedFiles(scope, question$)
  const { found$, state$ } = loaded
  props.onReady(() => void loaded.reload())
  const listIds$ = scope.DistinctObservableValue(() => question$.getValue().listIds)
  followFiles(scope, listIds$, () => void loaded.reload())

  // ---- Tiles
  const width$ = ObservableValue(0)
  const measures = directive(observeSize({ width$ }))
  const room$ = scope.ComputedObservableValue(() => Math.max(width$.getValue() - 2 * paddingOf(), 0))
  const tileWidth$ = scope.ComputedObservableValue(() => Math.min(Math.floor(fileWidth$.getValue()), room$.getValue()))
  const columnCount$ = scope.ComputedObservableValue(() =>
    tileWidth$.getValue() > 0 ? Math.floor((room$.getValue() + gap) / (tileWidth$.getValue() + gap)) : 0,
  )
  const hasPictures$ = scope.ComputedObservableValue(() => tileWidth$.getValue() >= minPicturePx)

  const kindOf = ({ mimetype }: StoredFile): string => {
    const kind = mimetype?.split('/')[0]
    if (kind === 'image') return text('FILES_VIEW.IMAGES')
    if (kind === 'video') return text('FILES_VIEW.VIDEOS')
    return kind === 'audio' ? text('FILES_VIEW.AUDIO') : text('FILES_VIEW.OTHER')
  }
  const groupings: Readonly<Record<string, (file: StoredFile) => string | number>> = {
    created_at: ({ created_at }) => formats.dateLocale(created_at, false),
    type: kindOf,
    userDisplayName: ({ userDisplayName }) => userDisplayName || text('FILES_VIEW.OTHER'),
    workspaceId: ({ listId, workspaceId }) =>
      (listId ? peek(allListsById$)[listId]?.workspaceId : workspaceId) ?? text('FILES_VIEW.OTHER'),
    listId: ({ listId }) => listId ?? text('FILES_VIEW.OTHER'),
  }
  const titleOf = (group: string): string => {
    const key = groupBy$.getValue()?.key
    if (key === 'workspaceId') return workspacesById$.getValue()[Number(group)]?.name ?? text('FILES_VIEW.OTHER')
    if (key === 'listId') return allListsById$.getValue()[Number(group)]?.name ?? text('FILES_VIEW.OTHER')
    return group
  }
  const rows$ = scope.ComputedObservableValue(() =>
    layOutFiles({
      ...found$.getValue(),
      columnCount: columnCount$.getValue(),
      groupOf: groupings[groupBy$.getValue()?.key ?? ''],
      titleOf,
    }),
  )
  const rowHeight$ = scope.ComputedObservableValue(() =>
    hasPictures$.getValue() ? Math.round(tileWidth$.getValue() * 0.67) + captionHeight + gap : 40,
  )
  const scroller = makeVirtualScroller<FileRow>(scope, { rows$, rowHeight: 160, preRenderRows: 2 })
  scope.own(
    ObservableValue.stream([scroller.logic.lastRenderedRowIndex$, found$], last => {
      void loaded.loadMore((last + 1) * peek(columnCount$))
    }),
  )

  // ---- One of them
  /** The entry that names the file, for the preview. Without it the file is shown all the same. */
  async function findPlace({ listId, listEntryUUID: uuid }: StoredFile): Promise<object> {
    if (!listId || !uuid) return {}
    return { entry: await scope.service('TavrikStore').entry({ listId, uuid }).load() }
  }
  async function openFilePreview(file: StoredFile): Promise<void> {
    const place = await Promise.race([findPlace(file).catch(() => ({})), delay(2000).then(() => ({}))])
    await files.openPreview({ file, files: [...peek(found$).files], ...place, onDeleted: loaded.remove })
  }

  function readFacts({ size, userDisplayName, listId, created_at }: StoredFile) {
    const isOfMany = lists$.getValue().length > 1 && groupBy$.getValue()?.key !== 'listId'
    const list = isOfMany ? allListsById$.getValue()[listId ?? Number.NaN] : undefined
    return {
      list: list && getListName(list),
      size: size ? files.formatFileSize(size) : undefined,
      person: userDisplayName,
      day: formats.dateLocale(created_at, false),
    }
  }
  const describe = (file: StoredFile) => Object.values(readFacts(file)).filter(Boolean).join(' · ')
  const drawPicture = (file: StoredFile) => {
    const sign = (
      <span class="tavrik-files__sign" data-color={files.getColorForFile(file)}>
        <Icon name={iconOf(files.getIconForFile(file)) ?? 'file'} size="l" />
      </span>
    )
    if (!files.canBeShownAsImage(file) || !files.hasThumbnail(file)) return sign
    const src = files.imageUrl({ fileShortId: file.shortId, listId: file.listId, width: tileWidth$.getValue() })
    return (
      <Picture src={src} alt="">
        {sign}
      </Picture>
    )
  }
  const drawTile = (file: StoredFile) => (
    <li key={file.uuid}>
      <button
        type="button"
        class={classes('tavrik-files__tile', !hasPictures$.getValue() && 'tavrik-files__tile--small')}
        title={`${file.fileName}\n${describe(file)}`}
        onClick={() => void openFilePreview(file)}
      >
        {hasPictures$.getValue() && <span class="tavrik-files__picture">{drawPicture(file)}</span>}
        <span class="tavrik-files__name ui-truncate" dir="auto">
          {file.fileName}
        </span>
        {hasPictures$.getValue() && (
          <span class="tavrik-files__info">
            <FileFacts {...readFacts(file)} />
          </span>
        )}
      </button>
    </li>
  )
  const drawRow = (row: FileRow) => {
    if (row.type === 'waiting') return <div style={{ height: `${rowHeight$.getValue()}px` }} />
    if (row.type === 'title')
      return (
        <h2 class="tavrik-files__title" style={{ height: `${titleHeight}px` }}>
          <span class="ui-truncate" dir="auto">
            {row.title}
          </span>
          <Count value={row.count} />
        </h2>
      )
    return <ul class="tavrik-files__row">{row.files.map(drawTile)}</ul>
  }
  const takesFiles = directive(
    observeSize({ width$ }),
    fileDragAndDrop(scope, given => onUpload(given), { addOverlay: true }),
  )

  const drawContent = () => {
    const state = state$.getValue()
    const { total } = found$.getValue()
    if (state.at === 'loading') return <SkeletonRows />
    if (state.at === 'failed' && !total)
      return (
        <Empty icon="refresh-alert" title={text('FILES_VIEW.FAILED')} text={describeError(state.error)} role="alert">
          <Button kind="primary" onPress={() => void loaded.reload()}>
            {text('BUTTONS.TRY_AGAIN')}
          </Button>
        </Empty>
      )
    if (!total)
      return searched$.getValue().trim() ? (
        <NothingFound text={text('FILES_VIEW.NOTHING_FOUND')} onClear={() => props.onClearSearch()} />
      ) : (
        <Empty
          icon="files"
          title={text('FILES_VIEW.EMPTY.TITLE')}
          text={text(canUpload$.getValue() ? 'FILES_VIEW.EMPTY.TEXT' : 'FILES_VIEW.EMPTY.FOR_READERS')}
        />
      )
    return (
      <>
        {state.at === 'failed' && (
          <Notice
            kind="error"
            action={
              <Button size="s" onPress={() => void loaded.reload()}>
                {text('BUTTONS.TRY_AGAIN')}
              </Button>
            }
          >
            {text('FILES_VIEW.FAILED')}
          </Notice>
        )}
        <VirtualScroller scroller={scroller} role="presentation" kindOf={row => row.type}>
          {(row$, placed) => (
            <div ref={placed} class="ui-virtual-rows__row ui-virtual-rows__row--measured">
              {drawRow(row$.getValue())}
            </div>
          )}
        </VirtualScroller>
      </>
    )
  }
  return () => (
    <div
      class="tavrik-files"
      style={{
        '--tavrik-files-width': `${tileWidth$.getValue()}px`,
        '--tavrik-files-columns': columnCount$.getValue(),
      }}
      ref={canUpload$.getValue() ? takesFiles : measures}
    >
      {drawContent()}
    </div>
  )
})
