import { component, linkTo, peek, text } from '#client/core'
import { FileFacts } from '#client/files'
import { MenuDialog, type MenuItems, ResourceIcon } from '#client/ui'
import type { StoredFile } from '#contract/files'
import { PlaceCard } from './place-card'

interface FileBadgeProps {
  file: StoredFile
  moreItems?: () => MenuItems
  /** Those to step through from this one. */
  files?: readonly StoredFile[]
  onDeleted?: (file: StoredFile) => void
}

/** A file among others. A press looks at it; with a key held, and for a linked one, its address opens in a tab of its own. */
export const FileBadge = component<FileBadgeProps>(
  'tavrikFileBadge',
  ({ file$, files$, moreItems, onDeleted }, scope) => {
    const urls = scope.service('TavrikUrlService')
    const files = scope.service('TavrikFileService')
    const formats = scope.service('FormatService')
    const addressOf = (file: StoredFile) => (file.provider ? (file.fileUrl ?? '') : files.fileUrl(file))
    function preview(): void {
      const file = peek(file$)
      void files.openPreview({ file, files: peek(files$) ?? [file], onDeleted })
    }
    const items = (): MenuItems => [
      { title: text('BUTTONS.OPEN'), icon: 'external-link', onPress: () => urls.openInNewTab(addressOf(peek(file$))) },
      !file$.getValue().provider && {
        title: text('PLACES.DOWNLOAD'),
        icon: 'download',
        onPress: () => void files.downloadFile(peek(file$)),
      },
      'line',
      ...(moreItems() ?? []),
    ]
    const press = (event: MouseEvent) => {
      const isForTab = event.ctrlKey || event.metaKey || event.shiftKey || event.button !== 0
      if (isForTab || !files.canBePreviewed(peek(file$))) return
      event.preventDefault()
      preview()
    }
    return () => {
      const file = file$.getValue()
      const { id, mimetype, metadata } = file
      const looks = {
        iconClassNames: files.getIconForFile(file),
        iconColor: files.getColorForFile(file),
        imageId: metadata && files.hasThumbnail(file) && mimetype?.startsWith('image/') ? id : null,
      }
      return (
        <PlaceCard
          class="tavrik-file-badge"
          name={file.fileName}
          subtitle={
            <FileFacts
              size={file.size ? files.formatFileSize(file.size) : undefined}
              person={file.userDisplayName}
              day={formats.dateLocaleHumanized(file.created_at, false)}
            />
          }
          tile={<ResourceIcon resource={looks} size="l" />}
          link={{ ...linkTo(addressOf(file)), target: '_blank', rel: 'noopener', onClick: press }}
          hasMenu
          makeMenu={() =>
            scope.service('TavrikUiDialogService').createDialog(MenuDialog, { items, heading: peek(file$).fileName })
          }
        />
      )
    }
  },
)
