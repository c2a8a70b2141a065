import './select-theme.css'
import type { ComponentChildren } from 'preact'
import { component, ObservableValue, peek, text } from '#client/core'
import {
  describeError,
  getBackgroundPreviewStyles,
  getThemeFromSettings,
  isDarkBackground,
  isTransparentBackground,
} from '#client/shell'
import {
  Button,
  classes,
  Icon,
  isConfirmed,
  Loaded,
  load,
  type MenuItems,
  MenuToggle,
  SkeletonRows,
  Spinner,
} from '#client/ui'
import type { Background } from '#contract/backgrounds'
import type { List } from '#contract/lists'
import { backgroundStyles, backgroundThemes } from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import { groupBackgrounds, hueOf, isDefaultFor } from './background-groups'

/** These bring colours of their own, which their tile shows. */
const looks: Partial<Record<number, string>> = {
  [backgroundThemes.TRON]: 'tavrik-tron-theme',
  [backgroundThemes.MATRIX]: 'tavrik-matrix-theme',
  [backgroundThemes.IRON_MAN]: 'tavrik-iron-man-theme',
}

/**
 * The backgrounds to choose from: for the person, or with `list` for that list. Own pictures are added, laid out and
 * deleted here too.
 */
export const SelectTheme = component<{ list?: Pick<List, 'id' | 'backgroundId'> }>(
  'tavrikSelectTheme',
  ({ list$ }, scope) => {
    const store = scope.service('TavrikStore')
    const service = scope.service('BackgroundsService')
    const toasts = scope.service('ToastService')
    const { getAbsolutePath } = scope.service('TavrikUrlService')
    const listId = peek(list$)?.id
    const owner = listId ? 'list' : 'user'
    const all = load(scope, () => (listId ? store.list({ id: listId }) : store.currentUser()).loadBackgrounds())
    const selectedId$ = scope.ComputedObservableValue(
      () => (listId ? list$.getValue() : service.settings$.getValue())?.backgroundId,
    )
    const isUploading$ = ObservableValue(false)

    const choose = (background: Background): Promise<unknown> =>
      listId
        ? store.dispatch(store.list({ id: listId }).updateBackground({ backgroundId: background.id }))
        : service.updateUserBackgroundSettings({ backgroundId: isDefaultFor(owner, background) ? null : background.id })

    function edit(change: (shown: Background[]) => Background[]): void {
      const state = peek(all.state$)
      if ('value' in state) all.setValue(change(state.value))
    }
    const sayWhy = (title: string) => (error: unknown) =>
      toasts.error(title, { message: describeError(TavrikError.from(error)) })

    async function upload(file: File): Promise<void> {
      const { shortId } = await store.dispatch(store.currentUser().uploadFile({ file }), {
        waitForServerResponse: true,
        manualErrorHandling: true,
        // Nobody sees it, and it would keep earlier changes from being undone.
        addToUndoStack: false,
      })
      const background = { fileId: shortId }
      const made = await (listId
        ? service.createListBackground({ listId, background })
        : service.createUserBackground({ background }))
      edit(shown => [...shown, made])
      await choose(made)
    }
    async function take({ currentTarget: input }: { currentTarget: HTMLInputElement }): Promise<void> {
      const file = input.files?.[0]
      if (!file) return
      isUploading$.setValue(true)
      await upload(file).catch(sayWhy(text('BACKGROUNDS.ERRORS.UPLOAD_FAILED')))
      isUploading$.setValue(false)
      input.value = ''
    }

    async function remove(background: Background): Promise<void> {
      const question = {
        title: text('BACKGROUNDS.CONFIRM_DELETE.TITLE'),
        text: text('BACKGROUNDS.CONFIRM_DELETE.TEXT'),
      }
      if (!(await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))) return
      await service.deleteBackground(background)
      edit(shown => shown.filter(({ id }) => id !== background.id))
    }

    function itemsOf(background: Background): MenuItems {
      const change = (changes: Partial<Pick<Background, 'style' | 'theme'>>) => () =>
        void service
          .updateBackground({ id: background.id, ...changes })
          .then(
            made => edit(shown => shown.map(each => (each.id === made.id ? made : each))),
            sayWhy(text('BACKGROUNDS.ERRORS.NOT_CHANGED')),
          )
      const dark = isDarkBackground(background)
      const transparent = isTransparentBackground(background)
      return [
        ...(['COVER', 'TILE'] as const).map(name => ({
          title: text(`BACKGROUNDS.DISPLAY_TYPES.${name}`),
          isSelected: background.style === backgroundStyles[name],
          onPress: change({ style: backgroundStyles[name] }),
        })),
        'line',
        {
          title: text('APPEARANCE.DARK'),
          isSelected: dark,
          onPress: change({ theme: getThemeFromSettings({ dark: !dark, transparent }) }),
        },
        // For a person's own the switch beside the theme decides.
        owner === 'list' && {
          title: text('BACKGROUNDS.TRANSPARENT'),
          isSelected: transparent,
          onPress: change({ theme: getThemeFromSettings({ dark, transparent: !transparent }) }),
        },
        'line',
        {
          title: text('BUTTONS.DELETE'),
          isDanger: true,
          onPress: () => void remove(background).catch(sayWhy(text('BACKGROUNDS.ERRORS.NOT_DELETED'))),
        },
      ]
    }

    const tile = (background: Background, label: string, more?: ComponentChildren) => {
      const selectedId = selectedId$.getValue()
      const isSelected = selectedId ? background.id === selectedId : isDefaultFor(owner, background)
      const look = looks[background.theme]
      return (
        <div key={background.id} class="tavrik-select-theme__place">
          <button
            type="button"
            class="tavrik-select-theme__tile"
            aria-label={label}
            aria-pressed={isSelected}
            style={
              isDefaultFor(owner, background) ? undefined : getBackgroundPreviewStyles(background, getAbsolutePath)
            }
            onClick={() => isSelected || void choose(background)}
          >
            {look && <span class={classes('tavrik-select-theme__sample', look)} />}
            {isSelected && (
              <span class="tavrik-select-theme__mark">
                <Icon name="check" />
              </span>
            )}
          </button>
          {more}
        </div>
      )
    }
    const group = (title: string, tiles: ComponentChildren) => (
      <section key={title} class="tavrik-select-theme__group">
        <h3>{title}</h3>
        <div class="tavrik-select-theme__tiles">{tiles}</div>
      </section>
    )
    /** Not everybody sees them. */
    const nameColor = (background: Background, colorHex: string) =>
      `${text(isDarkBackground(background) ? 'APPEARANCE.DARK' : 'APPEARANCE.LIGHT')}: ${text(`UI.COLOR.${hueOf(colorHex)}`)}`
    const ownTile = (background: Background, index: number) => {
      const name = `${text('BACKGROUNDS.OWN_PICTURE')} ${index + 1}`
      const menu = (
        <MenuToggle items={() => itemsOf(background)} heading={name}>
          <Button class="tavrik-select-theme__more" size="s" icon="dots" label={text('BACKGROUNDS.MORE', { name })} />
        </MenuToggle>
      )
      return tile(background, name, menu)
    }

    function draw(backgrounds: readonly Background[]) {
      const { groups, own } = groupBackgrounds(backgrounds, owner)
      return (
        <div class="tavrik-select-theme">
          {groups.map(({ id, backgrounds }) => {
            const title = text(`BACKGROUNDS.TYPES.${id}`)
            return group(
              title,
              backgrounds.map((background, index) => {
                const color = id === 'ADMIN_COLOR' && background.colorHex
                return tile(background, color ? nameColor(background, color) : `${title} ${index + 1}`)
              }),
            )
          })}
          {group(text('BACKGROUNDS.OWN'), [
            ...own.map(ownTile),
            <label key="add" class="tavrik-select-theme__tile tavrik-select-theme__add">
              {isUploading$.getValue() ? <Spinner /> : <Icon name="plus" />}
              <input
                type="file"
                accept="image/*"
                class="ui-hidden-text"
                aria-label={text('BACKGROUNDS.ADD')}
                disabled={isUploading$.getValue()}
                onChange={take}
              />
            </label>,
          ])}
        </div>
      )
    }

    return () => (
      <Loaded of={all} skeleton={<SkeletonRows count={3} />}>
        {draw}
      </Loaded>
    )
  },
)
