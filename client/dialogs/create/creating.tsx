/**
 * What the dialogs that make a list or a workspace have in common: a name, one request, and what to say when it fails.
 */
import type { ComponentChildren } from 'preact'
import { type Observable, ObservableValue, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { DynamicComponent, describeError, findLazyService } from '#client/shell'
import {
  DialogContent,
  type DialogHandle,
  DialogHeader,
  Form,
  holdTypingFor,
  linesBehind,
  makeForm,
  NameField,
  Notice,
  whenComposed,
} from '#client/ui'
import type { PreparedAccess } from '#contract/accesses'
import type { ActionName, ActionObject, ResultOf } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'

interface Creation<Name extends ActionName> {
  name: string | undefined
  /** Nothing while something is missing, which the dialog shows. */
  getAction(values: { uuid: string; name: string }): Promise<ActionObject<Name> | undefined>
  onCreated(record: ResultOf<Name>): unknown
  /** Whoever has named it writes in it next: what is typed meanwhile belongs there. */
  beginsWithWriting?: boolean
}

/** What fails is told in the dialog. */
export const answered = { waitForServerResponse: true, manualErrorHandling: true }

export function creating<Name extends ActionName>(
  scope: Scope,
  $dialog: DialogHandle<ResultOf<Name>>,
  { name = '', getAction, onCreated, beginsWithWriting }: Creation<Name>,
) {
  const store = scope.service('TavrikStore')
  const name$ = ObservableValue(name)
  const failure$ = ObservableValue<TavrikError | undefined>(undefined)
  const form = makeForm(scope)
  /** The same at every attempt: one whose answer got lost has made the record all the same. */
  const uuid = createUUID()
  const behind = linesBehind(name$)

  async function make(): Promise<ResultOf<Name> | undefined> {
    const action = await getAction({ uuid, name: peek(name$).trim() })
    return action && store.dispatch(action, answered)
  }
  $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
    if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
    if (beginsWithWriting) behind.begin()
    if (!form.check() || !peek(store.isOnline$)) return behind.stop()
    failure$.setValue(undefined)
    const record = await make().catch(error => void failure$.setValue(TavrikError.from(error)))
    if (!record) return behind.stop()
    await onCreated(record)
    if (beginsWithWriting && !tavrikIsOnMobile) {
      await new Promise<void>(whenComposed)
      holdTypingFor(uuid, behind.take())
    }
    resolve(record)
  })

  function submit(): void {
    // Where its name is on its way already, this Enter ends a line of its text.
    if (!behind.endLine()) void $dialog.submit()
  }

  /** For the drawing: the whole page, with these fields below the name. */
  return (title: string, fields: ComponentChildren) => {
    const failure = failure$.getValue()
    const isOnline = store.isOnline$.getValue()
    return (
      <>
        <DialogHeader title={title} submit={text('BUTTONS.CREATE')} />
        <DialogContent>
          <Form of={form} onSubmit={submit}>
            <NameField value$={name$} autofocus={{ onMobile: true, selectText: true }} />
            {fields}
            {!isOnline && (
              <Notice kind="warning" icon="cloud-off">
                {text('CREATE.OFFLINE')}
              </Notice>
            )}
            {isOnline && failure && (
              <Notice kind="error">{text('CREATE.FAILED', { why: describeError(failure) })}</Notice>
            )}
          </Form>
        </DialogContent>
      </>
    )
  }
}

interface Sharing {
  resource: 'LIST' | 'WORKSPACE'
  organizationId$: Observable<number | null | undefined>
  folder$: Observable<Workspace | undefined>
}

/** Who else gets access to what is made. They are added once it is there. */
export function sharing(scope: Scope, given: Sharing) {
  const preparedAccesses$ = ObservableValue<readonly PreparedAccess[]>([])
  const openService = findLazyService(scope, 'PreparedAccessesService')
  return {
    draw: () =>
      openService && (
        <DynamicComponent component="tavrik-prepared-accesses" attributes={{ ...given, preparedAccesses$ }} />
      ),
    async addPeople(place: { list: List } | { workspace: Workspace }): Promise<void> {
      const prepared = peek(preparedAccesses$)
      if (prepared.length) await (await openService?.())?.createAccesses(place, prepared)
    },
  }
}

/** The navigation shows where the new one lies. */
export function reveal(scope: Scope, organizationId: number | null | undefined, parentId: number | null): void {
  scope.service('SelectedOrganizationService').setSelectedOrganizationId(organizationId)
  if (parentId !== null) scope.service('NavigationCollapseService').openWorkspace({ id: parentId })
}
