import { ignoreCancel, ObservableValue, peek, type TextKey, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  Button,
  ColorPicker,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogToggle,
  defineDialog,
  FileInput,
  Input,
  ListRow,
  ListSection,
  type SelectInput,
  SwitchRow,
  selectDialog,
} from '#client/ui'
import type { Background } from '#contract/backgrounds'
import { type BackgroundTheme, backgroundStyles, backgroundTypes } from '#shared/constants/data-model/backgrounds'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'
import {
  backgroundKinds,
  isColor,
  isOwnTheme,
  layouts,
  needsImage,
  ownThemes,
  recordOf,
  roles,
  startsDark,
  startsTransparent,
} from './theme-values'

/** One without an id is made. */
export type EditedBackground = Pick<Background, 'type' | 'theme' | 'colorHex'> & Partial<Background>
/** Stored already, or just picked on this device. */
type Picture = { shortId: string } | { file: File; address: string } | null

const deletion = 'admin-delete-background'

export const AdminBackgroundEditDialog = defineDialog<{ background: EditedBackground }, Background | null>(
  'AdminBackgroundEditDialog',
  { size: 'small', isForm: true },
  ({ background$ }, scope, $dialog) => {
    const given = peek(background$)
    const http = scope.service('HttpService')
    const toasts = scope.service('ToastService')
    const dialogs = scope.service('TavrikUiDialogService')
    const backgrounds = scope.service('BackgroundsService')
    const files = scope.service('TavrikFileService')
    const uploads = scope.service('TavrikFileUploadService')

    const stored = (shortId: string | null | undefined): Picture => (shortId ? { shortId } : null)
    const type$ = ObservableValue(given.type)
    const isDark$ = ObservableValue(startsDark(given.theme))
    const isTransparent$ = ObservableValue(startsTransparent(given.theme))
    const ownTheme$ = ObservableValue<BackgroundTheme>(
      isOwnTheme(given.theme) ? given.theme : (ownThemes[0]?.id as BackgroundTheme),
    )
    const color$ = ObservableValue(given.colorHex ?? '')
    const image$ = ObservableValue<Picture>(stored(given.fileId))
    const preview$ = ObservableValue<Picture>(stored(given.previewFileShortId))
    const style$ = ObservableValue(given.style ?? backgroundStyles.COVER)
    const role$ = ObservableValue(given.resourceRole ?? null)
    const edited$ = scope.ComputedObservableValue(() =>
      recordOf({
        type: type$.getValue(),
        isDark: isDark$.getValue(),
        isTransparent: isTransparent$.getValue(),
        ownTheme: ownTheme$.getValue(),
        colorHex: color$.getValue(),
        hasImage: image$.getValue() !== null,
        style: style$.getValue(),
        resourceRole: role$.getValue(),
      }),
    )

    /** Answers with nothing when the server refuses, and says why: all that was entered stays. */
    const attempt = <T,>(title: string, request: Promise<T>): Promise<T | undefined> =>
      request.catch(error => {
        toasts.create({ type: 'error', title, message: describeError(TavrikError.from(error)), showOkayButton: true })
        return undefined
      })
    async function keep(picture$: ObservableValue<Picture>): Promise<string | null> {
      const picture = peek(picture$)
      if (!picture || 'shortId' in picture) return picture?.shortId ?? null
      const { shortId } = await uploads.uploadUserFile({ file: picture.file })
      // Whoever tries again need not upload it twice.
      picture$.setValue({ shortId })
      return shortId
    }
    async function save(): Promise<Background | undefined> {
      const edited = peek(edited$)
      if (!edited) return undefined
      const [fileId, previewFileShortId] = await Promise.all([keep(image$), keep(preview$)])
      const record = { ...edited, fileId, previewFileShortId }
      return given.id === undefined
        ? attempt('Creation Failed!', http.ask('POST admin/backgrounds', record))
        : attempt('Update Failed!', http.ask('PUT admin/backgrounds/:backgroundId', record, { backgroundId: given.id }))
    }
    $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
      if (reasonToClose === reasonsToCloseDialog.clickOutside) return
      if (isCancel) return reject()
      if (reasonToClose === deletion) {
        const removing = http
          .ask('DELETE admin/backgrounds/:backgroundId', { backgroundId: given.id as number })
          .then(() => true)
        if (await attempt('Deletion Failed!', removing)) resolve(null)
        return
      }
      // An upload that failed has said so itself.
      const saved = await save().catch(() => undefined)
      if (saved) resolve(saved)
    })
    async function remove(): Promise<void> {
      await scope.service('TavrikConfirmService').confirmDelete({
        title: 'Delete Background',
        text: "Are you sure you want to delete this background? This can't be undone!",
      })
      await $dialog.submit(deletion)
    }

    function showPreview(): void {
      const edited = peek(edited$)
      if (!edited) return
      const image = peek(image$)
      backgrounds.previewAdminBackground({
        id: 0,
        style: backgroundStyles.COVER,
        role: null,
        userId: null,
        listId: null,
        previewFileShortId: null,
        ...edited,
        fileId: image && 'shortId' in image ? image.shortId : null,
      } as Background)
    }

    const addressOf = (picture: Exclude<Picture, null>) =>
      'shortId' in picture ? files.imageUrl({ fileShortId: picture.shortId }) : picture.address
    const pick = (picture$: ObservableValue<Picture>, file: File | undefined) => {
      if (!file?.type.startsWith('image/')) return
      const address = URL.createObjectURL(file)
      scope.own(() => URL.revokeObjectURL(address))
      picture$.setValue({ file, address })
    }
    const drawPicture = (picture$: ObservableValue<Picture>, name: string) => {
      const picture = picture$.getValue()
      return (
        <ListRow
          title={picture ? <img class="admin-backgrounds__picture" src={addressOf(picture)} alt={name} /> : 'None'}
          actions={
            picture ? (
              <Button size="s" onPress={() => picture$.setValue(null)}>
                Remove
              </Button>
            ) : (
              <FileInput size="s" accept="image/*" onChange={([file]) => pick(picture$, file)}>
                Upload
              </FileInput>
            )
          }
        />
      )
    }
    const drawChoice = <T,>(
      shown: string,
      choices: SelectInput<T>,
      choose: (option: T) => void,
      isDisabled = false,
    ) => (
      <DialogToggle
        isDisabled={isDisabled}
        opens={() => selectDialog(dialogs, choices, { mode: 'dropdown' })}
        onResult={choose}
      >
        <ListRow tag="button" title={shown} opens="dropdown" isDisabled={isDisabled} />
      </DialogToggle>
    )
    const titled = {
      key: 'id',
      getTitleForOption: ({ translateId }: { translateId: TextKey }) => text(translateId),
    } as const
    const named = { key: 'id', displayKey: 'name' } as const

    return () => {
      const type = type$.getValue()
      const kind = backgroundKinds.find(({ id }) => id === type)
      const isTheme = type === backgroundTypes.ADMIN_THEMES
      const isValid = edited$.getValue() !== null
      const layout = layouts.find(({ id }) => id === style$.getValue())
      return (
        <>
          <DialogHeader
            title="Admin Background"
            submit={
              <Button
                kind="primary"
                disabled={!isValid}
                onPress={() => void $dialog.submit(reasonsToCloseDialog.submitButtonClicked)}
              >
                {given.id === undefined ? 'Create' : 'Save'}
              </Button>
            }
          />
          <DialogContent>
            <ListSection header="Background Type">
              {drawChoice(
                kind ? text(kind.translateId) : '',
                { ...titled, options: backgroundKinds, initialOption: kind },
                ({ id }) => type$.setValue(id),
              )}
            </ListSection>
            {isTheme ? (
              <ListSection header="Background Theme">
                {drawChoice(
                  ownThemes.find(({ id }) => id === ownTheme$.getValue())?.name ?? '',
                  { ...named, options: ownThemes, initialOption: ownThemes.find(({ id }) => id === peek(ownTheme$)) },
                  ({ id }) => ownTheme$.setValue(id),
                )}
              </ListSection>
            ) : (
              <ListSection header="Background Theme">
                <SwitchRow title="Dark Theme" value$={isDark$} />
                <SwitchRow title="Transparent Theme" value$={isTransparent$} />
              </ListSection>
            )}
            <ListSection
              header="Background Color (Required)"
              footer={isColor(color$.getValue()) ? undefined : 'This is no color hex. Write one such as #0C141F'}
            >
              <ListRow>
                <span class="admin-backgrounds__color">
                  <Input value$={color$} placeholder="Color Hex..." label="Background Color" />
                  <ColorPicker
                    value={color$.getValue()}
                    onChange={color => color$.setValue(color ?? '')}
                    extendedPicker
                  />
                </span>
              </ListRow>
            </ListSection>
            {type !== backgroundTypes.ADMIN_COLOR && (
              <ListSection header={`Background Image (${needsImage(type) ? 'Required' : 'Optional'})`}>
                {drawPicture(image$, 'Background Image')}
                {drawChoice(
                  layout ? `Style: ${text(layout.translateId)}` : 'Style',
                  { ...titled, options: layouts, initialOption: layout },
                  ({ id }) => style$.setValue(id),
                  image$.getValue() === null,
                )}
              </ListSection>
            )}
            <ListSection header="Background Preview (Optional)">
              {drawPicture(preview$, 'Background Preview')}
            </ListSection>
            <ListSection header="Resource Role">
              <DialogToggle
                opens={() =>
                  selectDialog(
                    dialogs,
                    {
                      ...named,
                      options: roles,
                      nullable: true,
                      initialOption: roles.find(({ id }) => id === peek(role$)),
                    },
                    { mode: 'dropdown' },
                  )
                }
                onResult={role => role$.setValue(role?.id ?? null)}
              >
                <ListRow
                  tag="button"
                  title={roles.find(({ id }) => id === role$.getValue())?.name ?? 'None'}
                  opens="dropdown"
                />
              </DialogToggle>
            </ListSection>
          </DialogContent>
          <DialogFooter>
            {given.id !== undefined && (
              <Button kind="quiet-danger" icon="trash" onPress={() => void remove().catch(ignoreCancel)}>
                Delete
              </Button>
            )}
            <span class="ui-push" />
            <Button icon="palette" disabled={!isValid} onPress={showPreview}>
              Preview
            </Button>
          </DialogFooter>
        </>
      )
    }
  },
)
