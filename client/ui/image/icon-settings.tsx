/*
 * Draws the settings section for a resource's icon, its two colours and, where the caller wants
 * them, its two pictures. Each draw reads the present values from the resource; a choice goes out
 * through `onChange` or `onPicture`, and the section shows it only once the caller passes in a
 * changed resource. The grid and the search dialog share one handler for icons, and that handler,
 * like the one for colours, drops a choice equal to the present value.
 */
import './icon-settings.css'
import { component, text } from '#client/core'
import type { Organization } from '#contract/organizations'
import { Button } from '../button/button'
import { DialogToggle } from '../dialog/toggle'
import { Icon } from '../icons/icon'
import { tip } from '../marks/tooltip'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { FileInput } from '../upload/file-input'
import { type IconOwner, iconClassNamesByKind, type OwnerKind } from './default-icons'
import type { FoundIcon } from './find-icons'
import { IconGrid } from './icon-grid'
import { OrganizationTile } from './organization-tile'
import { ResourceIcon } from './resource-icon'
import { storedImage } from './stored-image'

export type IconChange = Pick<IconOwner, 'iconClassNames' | 'iconColor' | 'iconBackgroundColor'>
export type Picture = 'image' | 'coverImage'

interface IconSettingsProps {
  resource: IconOwner
  resourceType: OwnerKind
  /** One value at a time, and only when it is another. */
  onChange: (change: IconChange) => void
  /** With it there are rows for both pictures: what is not stored yet has none. Null takes one away. */
  hasPictures?: boolean
  onPicture?: (which: Picture, file: File | null) => Promise<unknown>
}

/**
 * Each key is also the end of a text key under `LIST_SETTINGS_DIALOG.ICONS`, so an entry added
 * here needs a name there. The buttons follow this order.
 */
const DEFAULT_ICON_OPTIONS = {
  VACATION: 'fa fa-plane',
  NATURE: 'fa fa-tree',
  EDUCATION: 'fa fa-graduation-cap',
  LAW: 'fa fa-gavel',
  HEALTH: 'fa fa-heart',
  SCIENCE: 'fa fa-flask',
} as const

/** The choice of an icon, its colours and pictures. It stores nothing: `ResourceIconSettings` does. */
export const IconSettings = component<IconSettingsProps>(
  'tavrikIconSettings',
  ({ resource$, resourceType$, onChange, hasPictures$, onPicture }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    // Missing, empty and blank class names all become null, so the comparisons below meet a single
    // value for a resource without an icon of its own.
    const getOwn = () => resource$.getValue().iconClassNames?.trim() || null
    // `NONE` carries the class names of the usual icon only to draw them; pressing it reports
    // null. With `fa fa-plane` stored, a press on `VACATION` reports nothing and one on `NONE`
    // reports `{ iconClassNames: null }`.
    const selectIcon = ({ id, classNames }: FoundIcon) => {
      const iconClassNames = id === 'NONE' ? null : classNames
      if (iconClassNames !== getOwn()) onChange({ iconClassNames })
    }
    function getIcons(): FoundIcon[] {
      const own = getOwn()
      const usual = iconClassNamesByKind[resourceType$.getValue()]({ resourceType: resource$.getValue().resourceType })
      // A stored icon that is none of the six defaults gets an entry of its own at the end, or the
      // grid would have no button to show as pressed. `ti ti-anchor` gives eight entries, `fa
      // fa-plane` seven.
      const isCustom = own !== null && !Object.values<string>(DEFAULT_ICON_OPTIONS).includes(own)
      const offered = { NONE: usual, ...DEFAULT_ICON_OPTIONS, ...(isCustom && { CUSTOM: own }) }
      return Object.entries(offered).map(([id, classNames]) => ({
        id,
        classNames,
        name: text(`LIST_SETTINGS_DIALOG.ICONS.${id as keyof typeof offered}`),
      }))
    }
    // `NONE` is compared as null, so it is pressed only where nothing is stored, even if the
    // stored icon happens to equal the usual one.
    const isSelected = ({ id, classNames }: FoundIcon) => (id === 'NONE' ? null : classNames) === getOwn()

    function drawColour(name: 'iconColor' | 'iconBackgroundColor', title: string) {
      // An unset colour becomes null, so that a dialog result of null is no change for it and
      // `onChange` stays quiet.
      const selected = resource$.getValue()[name] ?? null
      const opens = () =>
        dialogs.createDialog('TavrikUiColorSelectDialog', { selected, nullable: true, extendedPicker: true })
      return (
        <DialogToggle opens={opens} onResult={colour => colour !== selected && onChange({ [name]: colour })}>
          <ListRow
            tag="button"
            title={title}
            opens="dropdown"
            right={selected ? <span class="ui-icon-colour" style={{ background: selected }} /> : text('DEFAULT')}
          />
        </DialogToggle>
      )
    }
    return () => {
      const resource = resource$.getValue()
      const more = text('UI.ICON.MORE')
      return (
        <ListSection header={text('UI.ICON.TITLE')}>
          <div class="ui-row tavrik-icon-settings__icons">
            {resourceType$.getValue() === 'organization' ? (
              <OrganizationTile organization={resource as Organization} size="l" />
            ) : (
              <ResourceIcon resource={resource} resourceType={resourceType$.getValue()} size="xl" />
            )}
            <IconGrid label={text('UI.ICON.TITLE')} icons={getIcons()} isSelected={isSelected} onPress={selectIcon}>
              <DialogToggle
                opens={() => dialogs.createDialog('ResourceIconSearchDialog', { selected: getOwn() })}
                onResult={selectIcon}
              >
                <button type="button" aria-label={more} {...tip(more)}>
                  <Icon name="dots" size="l" />
                </button>
              </DialogToggle>
            </IconGrid>
          </div>
          {drawColour('iconColor', text('UI.ICON.COLOR'))}
          {drawColour('iconBackgroundColor', text('UI.ICON.BACKGROUND'))}
          {hasPictures$.getValue() && (
            <>
              <PictureRow
                title={text('UI.ICON.IMAGE')}
                fileId={resource.imageId}
                onPicture={file => onPicture('image', file)}
              />
              <PictureRow
                title={text('UI.ICON.COVER')}
                fileId={resource.coverImageId}
                onPicture={file => onPicture('coverImage', file)}
              />
            </>
          )}
        </ListSection>
      )
    }
  },
)

interface PictureRowProps {
  title: string
  fileId?: number | null
  onPicture: (file: File | null) => Promise<unknown>
}

const PictureRow = component<PictureRowProps>('tavrikIconSettingsPicture', ({ title$, fileId$, onPicture }, scope) => {
  // The height defaults to the width, so this asks for a square of 32 page pixels, which is 64 by
  // 64 on a screen with a pixel ratio of 2.
  const src$ = storedImage(scope, fileId$, 32)
  return () => {
    const title = title$.getValue()
    const fileId = fileId$.getValue()
    const src = src$.getValue()
    // The preview needs both the id and a loaded address, while the trash button and the word for
    // replacing follow the id alone: a picture that fails to load can still be removed or
    // replaced. An empty choice of files is dropped, since null would mean removal.
    const actions = (
      <>
        {fileId && src && <img class="tavrik-icon-settings__picture" src={src} alt="" />}
        {fileId && (
          <Button
            kind="quiet"
            icon="trash"
            label={text('UI.PICKED.REMOVE', { name: title })}
            onPress={() => onPicture(null)}
          />
        )}
        <FileInput accept="image/*" onChange={([file]) => file && onPicture(file)}>
          {text(fileId ? 'UI.ICON.REPLACE' : 'UI.ICON.UPLOAD')}
        </FileInput>
      </>
    )
    return <ListRow title={title} actions={actions} />
  }
})
