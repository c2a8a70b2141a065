import { component, linkTo, peek, type Services, text } from '#client/core'
import { MenuDialog, type MenuItems, ResourceIcon } from '#client/ui'
import type { StoredFile } from '#contract/files'
import { PlaceCard } from './place-card'

const icons: [kind: RegExp, icon: string, color: string][] = [
  [/^image\//, 'ti ti-photo', 'violet'],
  [/^video\//, 'ti ti-movie', 'magenta'],
  [/^audio\//, 'ti ti-music', 'orange'],
  [/pdf$/, 'ti ti-file-type-pdf', 'red'],
  [/spreadsheet|csv$/, 'ti ti-file-spreadsheet', 'green'],
  [/^text\/|wordprocessing|opendocument\.text/, 'ti ti-file-text', 'blue'],
]

function looksOf({ id, mimetype, provider, metadata }: StoredFile) {
  const [, iconClassNames = provider ? 'ti ti-link' : 'ti ti-file', iconColor] =
    icons.find(([kind]) => kind.test(mimetype ?? '')) ?? []
  return { iconClassNames, iconColor, imageId: metadata && !provider && mimetype?.startsWith('image/') ? id : null }
}

const units = ['byte', 'kilobyte', 'megabyte', 'gigabyte'] as const

/** "1.2 MB · Mara Lindqvist · Yesterday" */
function describe({ size, userDisplayName, created_at }: StoredFile, formats: Services['FormatService']): string {
  const power = Math.min(Math.floor(Math.log10(size || 1) / 3), units.length - 1)
  const amount =
    size !== null &&
    formats.formatBytes(Number((size / 1000 ** power).toFixed(power > 1 ? 1 : 0)), units[power] ?? 'byte')
  return [amount, userDisplayName, formats.dateLocaleHumanized(created_at, false)].filter(Boolean).join(' · ')
}

/** A file among others. It opens in a tab of its own. */
export const FileBadge = component<{ file: StoredFile; moreItems?: () => MenuItems }>(
  'tavrikFileBadge',
  ({ file$, moreItems }, scope) => {
    const urls = scope.service('TavrikUrlService')
    const addressOf = ({ provider, fileUrl, shortId }: StoredFile) =>
      provider ? (fileUrl ?? '') : urls.fileUrl({ fileShortId: shortId })
    const items = (): MenuItems => [
      { title: text('BUTTONS.OPEN'), icon: 'external-link', onPress: () => urls.openInNewTab(addressOf(peek(file$))) },
      !file$.getValue().provider && {
        title: text('PLACES.DOWNLOAD'),
        icon: 'download',
        onPress: () => urls.openInNewTab(`${addressOf(peek(file$))}?dl=true`),
      },
      'line',
      ...(moreItems() ?? []),
    ]
    return () => {
      const file = file$.getValue()
      return (
        <PlaceCard
          class="tavrik-file-badge"
          name={file.fileName}
          subtitle={describe(file, scope.service('FormatService'))}
          tile={<ResourceIcon resource={looksOf(file)} size="l" />}
          link={{ ...linkTo(addressOf(file)), target: '_blank', rel: 'noopener' }}
          hasMenu
          makeMenu={() =>
            scope.service('TavrikUiDialogService').createDialog(MenuDialog, { items, heading: peek(file$).fileName })
          }
        />
      )
    }
  },
)
