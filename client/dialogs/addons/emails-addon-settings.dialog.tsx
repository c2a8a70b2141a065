import { isEqual, uniqBy } from 'es-toolkit'
import { ifRefused, ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  Button,
  CopiedInput,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  Form,
  isConfirmed,
  ListRow,
  ListSection,
  Loaded,
  load,
  makeForm,
  Notice,
  Select,
} from '#client/ui'
import type { UserWithAccess } from '#contract/accesses'
import type { List, ListElement } from '#contract/lists'
import { listAddons } from '#shared/formats/addons'
import { createListEmailHash, type ListEmailSettings } from '#shared/lists/list-email'
import { followList } from './follow-list'
import { emailSettingsOf, type MailMapping, makeAddressWriter, withDefaultFields } from './list-email'
import { RemoveAddonRow } from './remove-row'

/** The address at which a list receives mails, and what becomes of them. */
export const EmailsAddonSettingsDialog = defineDialog<{ list: List }>(
  'EmailsAddonSettingsDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const list$ = followList(scope, props.list$)
    const { id: listId } = peek(list$)
    const store = scope.service('TavrikStore')
    const held = emailSettingsOf(peek(list$))
    const hash$ = ObservableValue(held?.hash ?? createListEmailHash())
    const position$ = ObservableValue(held?.position ?? 'top')
    const elementIds$ = ObservableValue<MailMapping>(held?.elementIds ?? {})
    const assignee$ = ObservableValue<string | undefined>(undefined)
    const isSaving$ = ObservableValue(false)
    const writeAddress = makeAddressWriter(scope, listId)
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)
    const { reasonsToClose } = $dialog

    const read = (): ListEmailSettings => ({
      hash: peek(hash$),
      position: peek(position$),
      elementIds: peek(elementIds$),
    })
    let untouched = read()
    const loaded = load(scope, async () => {
      const { workspaceId, visibility } = peek(list$)
      const [elements, ofList, ofWorkspace] = await Promise.all([
        store.elements({ listId }).load(),
        store.listUsers({ listId }).load(),
        // A list for its own members alone is nobody else's. Whoever may not see the others has to do without.
        visibility === 0 ? [] : store.workspaceUsers({ workspaceId }).load().catch(ifRefused<UserWithAccess[]>([])),
      ])
      const users = uniqBy([...ofList, ...ofWorkspace], ({ id }) => id)
      elementIds$.setValue(withDefaultFields(elements, peek(elementIds$)))
      untouched = read()
      return { elements, users }
    })

    async function save(resolve: (result: null) => void): Promise<void> {
      if (peek(isSaving$)) return
      if (isEqual(read(), emailSettingsOf(peek(list$)))) return resolve(null)
      isSaving$.setValue(true)
      const isSaved = await send(store.list({ id: listId }).update({ settings: { emails: read() } }))
      isSaving$.setValue(false)
      if (isSaved) resolve(null)
    }
    $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
      const isLeft =
        reasonToClose === reasonsToClose.cancelButtonClicked || reasonToClose === reasonsToClose.clickOutside
      // Escape and the way back keep what was changed. Whoever has only looked switches nothing on.
      const isPassedBy = isCancel || reasonToClose === reasonsToClose.backButtonClicked
      if (isPassedBy && (isLeft || isEqual(read(), untouched))) return reject()
      return peek(loaded.state$).at === 'loaded' ? save(resolve) : reject()
    })

    async function generateNewEmail(): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('LIST_ADD_ONS.EMAIL_TO_LIST.GENERATE_NEW_EMAIL'),
        text: text('LIST_ADD_ONS.EMAIL_TO_LIST.GENERATE_NEW_EMAIL_CONFIRMATION'),
        okButtonText: text('BUTTONS.RESET'),
      })
      if (await isConfirmed(question)) hash$.setValue(createListEmailHash())
    }

    const dialogs = scope.service('TavrikUiDialogService')
    const asPage = { containerKey: $dialog.containerKey }
    const showExamples = (members: readonly UserWithAccess[]) =>
      void dialogs.show('EmailsAddonExamplesDialog', { list: peek(list$), hash: peek(hash$), members }, asPage)
    const showMappings = (elements: readonly ListElement[]) =>
      void dialogs.show(
        'EmailsAddonMappingsDialog',
        { elements, mapping: peek(elementIds$), onChange: mapping => elementIds$.setValue(mapping) },
        asPage,
      )

    return () => {
      const address = writeAddress(hash$.getValue(), assignee$.getValue())
      const isSaved = emailSettingsOf(list$.getValue())?.hash === hash$.getValue()
      return (
        <>
          <DialogHeader title={text('LIST_ADD_ONS.EMAIL_TO_LIST.NAME')} submit={text('BUTTONS.SAVE')} />
          <DialogContent>
            <Form of={form} onSubmit={() => $dialog.submit()}>
              {renderFailure()}
              <Loaded of={loaded}>
                {({ elements, users }) => (
                  <div class="ui-form">
                    <Field
                      label={text('LIST_ADD_ONS.EMAIL_TO_LIST.ADDRESS')}
                      hint={text('LIST_ADD_ONS.EMAIL_TO_LIST.ADDRESS_HINT')}
                    >
                      <CopiedInput value={address} />
                    </Field>
                    {!isSaved && <Notice>{text('LIST_ADD_ONS.EMAIL_TO_LIST.SAVE_FIRST')}</Notice>}
                    <Field
                      label={text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNEE')}
                      hint={text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNEE_HINT')}
                    >
                      <Select<string | undefined>
                        value$={assignee$}
                        options={[
                          { value: undefined, title: text('LIST_ADD_ONS.EMAIL_TO_LIST.UNASSIGNED') },
                          ...users.map(({ username, displayname }) => ({
                            value: username,
                            title: displayname ?? username,
                          })),
                        ]}
                      />
                    </Field>
                    {isSaved && (
                      <div>
                        <Button icon="refresh" onPress={() => void generateNewEmail()}>
                          {text('LIST_ADD_ONS.EMAIL_TO_LIST.GENERATE_NEW_EMAIL')}
                        </Button>
                      </div>
                    )}
                    <Field label={text('LIST_ADD_ONS.EMAIL_TO_LIST.POSITION')}>
                      <Select
                        value$={position$}
                        options={[
                          { value: 'top' as const, title: text('LIST_ADD_ONS.EMAIL_TO_LIST.POSITION.TOP') },
                          { value: 'bottom' as const, title: text('LIST_ADD_ONS.EMAIL_TO_LIST.POSITION.BOTTOM') },
                        ]}
                      />
                    </Field>
                    <ListSection>
                      <ListRow
                        icon="users"
                        title={text('LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.OPEN')}
                        opens="page"
                        onPress={() => showExamples(users)}
                      />
                      <ListRow
                        icon="arrows-exchange"
                        title={text('LIST_ADD_ONS.EMAIL_TO_LIST.ELEMENT_MAPPING_HEADING')}
                        opens="page"
                        onPress={() => showMappings(elements)}
                      />
                    </ListSection>
                  </div>
                )}
              </Loaded>
            </Form>
            <RemoveAddonRow list$={list$} id={listAddons.EMAILS.id} />
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EmailsAddonSettingsDialog: typeof EmailsAddonSettingsDialog
  }
}
