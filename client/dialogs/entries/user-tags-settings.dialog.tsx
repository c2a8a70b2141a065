import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { loadUserTags, newTagColor, type UserTagsService } from '#client/lists/tags'
import {
  Button,
  ColorPicker,
  DialogContent,
  DialogHeader,
  DragHandle,
  defineDialog,
  Input,
  isConfirmed,
  ListRow,
  ListSection,
  Loaded,
  load,
  Sortable,
  SwitchRow,
} from '#client/ui'
import type { UserTag } from '#contract/tags'
import { createUUID } from '#shared/utils/random'

/** Whether the user works with tags, with one or with several, and what these are called. Leaving it by Save keeps the changes. */
export const UserTagsSettingsDialog = defineDialog('UserTagsSettingsDialog', { size: 'small' }, (_, scope, $dialog) => {
  const loading = load(scope, async () => {
    const tags = await loadUserTags(scope)
    begin(tags)
    return tags
  })
  const settings$ = ObservableValue({ enabled: true, multiple: false })
  /** Deleted ones among them, until they are saved. */
  const tags$ = ObservableValue<readonly UserTag[]>([])
  let snapshot: readonly UserTag[] = []
  let service: UserTagsService | undefined
  const name$ = ObservableValue('')

  function begin(tags: UserTagsService): void {
    service = tags
    settings$.setValue(tags.getSettings())
    adopt(tags)
    // What others change arrives until the user has changed something here.
    scope.own(tags.onTagsChanged(() => isEqual(peek(tags$), snapshot) && adopt(tags)))
  }
  function adopt(tags: UserTagsService): void {
    snapshot = tags.getTags()
    tags$.setValue(snapshot)
  }

  const numbered = () => peek(tags$).map((tag, index) => ({ ...tag, sortOrder: index + 1 }))
  $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
    const { clickOutside, replacedDetailsDialogs } = $dialog.reasonsToClose
    // What is typed counts without Enter, too.
    if (!isCancel || reasonToClose === replacedDetailsDialogs) create()
    const tags = numbered()
    const areSettingsChanged = !isEqual(peek(settings$), service?.getSettings())
    const areTagsChanged = !isEqual(tags, snapshot)
    const isChanged = service !== undefined && (areSettingsChanged || areTagsChanged)
    if (isCancel && reasonToClose !== replacedDetailsDialogs) {
      const isByAccident = isChanged && reasonToClose === clickOutside && $dialog.mode === 'dropdown'
      return isByAccident ? undefined : reject()
    }
    const store = scope.service('TavrikStore')
    try {
      await Promise.all([
        areSettingsChanged && service?.updateSettings(peek(settings$)),
        areTagsChanged && store.dispatch(store.userTags().update(tags)),
      ])
      resolve(null)
    } catch (error) {
      console.error('The tags were not saved', error)
      scope.service('ToastService').create({ type: 'error', title: text('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED') })
    }
  })

  const change = (uuid: string, values: Partial<UserTag>) =>
    tags$.setValue(peek(tags$).map(tag => (tag.uuid === uuid ? { ...tag, ...values } : tag)))
  function create(): void {
    const name = peek(name$).trim()
    if (!name || !peek(settings$).multiple) return
    tags$.setValue([...peek(tags$), { uuid: createUUID(), name, colorHex: newTagColor(), deprecated_at: null }])
    name$.setValue('')
  }
  async function remove({ uuid, id }: UserTag): Promise<void> {
    const question = scope.service('TavrikConfirmService').confirmDelete({
      title: text('USER_ADD_ONS.USER_TAGS.CONFIRM.TITLE'),
      text: text('USER_ADD_ONS.USER_TAGS.CONFIRM.TEXT'),
    })
    if (!(await isConfirmed(question))) return
    if (id === undefined) tags$.setValue(peek(tags$).filter(tag => tag.uuid !== uuid))
    else change(uuid, { deprecated_at: new Date().toISOString() })
  }
  const reorder = (shown: readonly UserTag[]) =>
    tags$.setValue([...shown, ...peek(tags$).filter(tag => tag.deprecated_at)])

  const drawTags = () => (
    <ListSection header={text('USER_ADD_ONS.USER_TAGS.NAME')}>
      <Sortable
        items={tags$.getValue().filter(tag => !tag.deprecated_at)}
        axis="y"
        onDrop={({ target }) => reorder(target)}
      >
        {tag => (
          <ListRow
            left={
              <>
                <DragHandle name={tag.name} />
                <ColorPicker value={tag.colorHex} onChange={colorHex => change(tag.uuid, { colorHex })} />
              </>
            }
            title={tag.name}
            actions={
              !tag.isPrimary && (
                <Button
                  kind="quiet"
                  icon="trash"
                  label={text('USER_TAGS.DELETE', { name: tag.name })}
                  onPress={() => void remove(tag)}
                />
              )
            }
          />
        )}
      </Sortable>
      <Input
        value$={name$}
        icon="plus"
        placeholder={text('USER_TAGS.NEW')}
        label={text('USER_TAGS.NEW')}
        onEnter={(_, event) => {
          event.stopPropagation()
          create()
        }}
      />
    </ListSection>
  )
  return () => {
    const settings = settings$.getValue()
    return (
      <>
        <DialogHeader title={text('USER_TAGS_CONTROL.HEADING')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Loaded of={loading}>
            {() => (
              <>
                <ListSection>
                  <SwitchRow
                    title={text('USER_TAGS.ENABLED')}
                    value={settings.enabled}
                    onChange={enabled => settings$.setValue({ ...settings, enabled })}
                  />
                  {settings.enabled && (
                    <SwitchRow
                      title={text('USER_TAGS.MULTIPLE')}
                      value={settings.multiple}
                      onChange={multiple => settings$.setValue({ ...settings, multiple })}
                    />
                  )}
                </ListSection>
                {settings.enabled && settings.multiple && drawTags()}
              </>
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  }
})

declare module '#client/ui' {
  interface Dialogs {
    UserTagsSettingsDialog: typeof UserTagsSettingsDialog
  }
}
