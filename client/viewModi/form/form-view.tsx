/** A form in one of its three modes: as it is designed, as it is filled in, and what came of it. */
import './form-view.css'
import type { FunctionComponent } from 'preact'
import {
  carryOut,
  component,
  ObservableValue,
  peek,
  stateLink,
  TavPortal,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { type FormRun, FormScreen } from '#client/forms'
import type { ListViewContext, ListViewProps } from '#client/lists'
import { findListView } from '#client/lists/views'
import { navigationBarRegions } from '#client/navigation'
import { Button, Empty, Loaded, load, Segments } from '#client/ui'
import { findRole } from '#shared/people/roles'
import { viewTypes } from '#shared/views/view-types'
import { type DesignedForm, designForm } from './designer/designed-form'
import { FormDesigner } from './designer/form-designer'

const modeNames = { edit: 'FORM_VIEW.EDIT', fill: 'FORM_VIEW.FILL_IN', results: 'FORM_VIEW.RESULTS' } as const
type Mode = keyof typeof modeNames

export const FormView = component<ListViewProps>('tavrikFormView', ({ context$ }, scope) => {
  const context = peek(context$)
  const { view, list$ } = context
  const form = designForm(scope, context)
  const dialogs = scope.service('TavrikUiDialogService')
  const isGuest = scope.service('AuthenticationService').isGuest()
  const { can, hasPermissionsInResource } = scope.service('UserAccessService')
  /** Whoever came by the link is asked, and nothing else: how the form is made is not meant for them. */
  const getModes = (): readonly Mode[] => {
    const { id: listId } = list$.getValue()
    const isMember = !isGuest && hasPermissionsInResource({ listId, permissions: ['getListEntries'] })
    if (!isMember) return ['fill']
    const modes: readonly (Mode | false)[] = [
      !form.isReadOnly$.getValue() && 'edit',
      can('SUBMIT_LIST_ENTRY_FORM', { listId }) && 'fill',
      'results',
    ]
    return modes.filter(mode => mode !== false)
  }
  const chosenMode$ = ObservableValue<Mode | undefined>(undefined)
  const mode$ = scope.ComputedObservableValue((): Mode => {
    const modes = getModes()
    const chosen = chosenMode$.getValue()
    return chosen && modes.includes(chosen) ? chosen : (modes[0] as Mode)
  })
  /** The answers that are being given, for a link that brings them along. */
  const run$ = ObservableValue<FormRun | undefined>(undefined)

  const shareLink = () => {
    const { shortId, name, isPublic } = peek(list$)
    const entryDefaults = Object.fromEntries(
      Object.entries(peek(run$)?.entry$ ? peek((peek(run$) as FormRun).entry$) : {}).filter(
        ([key, value]) => key !== 'uuid' && value !== null && value !== '' && !key.includes('_files'),
      ),
    )
    if (!isPublic) return openPublishing()
    const link = scope.service('TavrikUrlService').getPublicFormUrl({
      listShortId: shortId as string,
      listName: name,
      viewShortId: view.shortId,
      entryDefaults: Object.keys(entryDefaults).length ? entryDefaults : undefined,
    })
    return void scope.service('TavrikShareService').shareLink({ link, text: name })
  }
  const openPublishing = () => carryOut(dialogs.show('PublishFormDialog', { list: peek(list$), view }))

  const drawTools = () => {
    const mode = mode$.getValue()
    const isPhone = tavrikIsOnMobilePhone
    return (
      <>
        {!isPhone && <span class="ui-push" />}
        {!isGuest && !isPhone && (
          <a
            {...stateLink(
              scope,
              { name: 'forms' },
              { class: 'tavrik-form-tool tavrik-form-tool--first-cut ui-button ui-button--quiet' },
            )}
          >
            <span class="ui-truncate">{text('FORM_VIEW.ALL_FORMS')}</span>
          </a>
        )}
        {getModes().length > 1 && (
          <Segments
            label={text('FORM_VIEW.MODE')}
            value={mode}
            options={getModes().map(value => ({ value, title: text(modeNames[value]) }))}
            onChange={chosen => chosenMode$.setValue(chosen)}
          />
        )}
        {isPhone && <span class="ui-push" />}
        {mode === 'fill' && run$.getValue() && form.canPublish$.getValue() && (
          <Button
            class="tavrik-form-tool"
            icon="link"
            label={isPhone ? text('FORM_VIEW.PREFILLED_LINK') : undefined}
            onPress={shareLink}
          >
            {!isPhone && <span class="ui-truncate ui-word">{text('FORM_VIEW.PREFILLED_LINK')}</span>}
          </Button>
        )}
        {mode === 'edit' && form.canPublish$.getValue() && (
          <Button
            class="tavrik-form-tool"
            icon="world"
            label={isPhone ? text('FORM_VIEW.PUBLISH') : undefined}
            onPress={openPublishing}
          >
            {!isPhone && <span class="ui-truncate ui-word">{text('FORM_VIEW.PUBLISH')}</span>}
          </Button>
        )}
        {mode === 'edit' && !form.isReadOnly$.getValue() && (
          <Button
            class="tavrik-form-tool tavrik-form-tool--plus"
            icon="plus"
            label={isPhone ? text('FORM_VIEW.ADD_PAGE') : undefined}
            onPress={() => void form.addPage()}
          >
            {!isPhone && <span class="ui-truncate ui-word">{text('FORM_VIEW.ADD_PAGE')}</span>}
          </Button>
        )}
      </>
    )
  }
  const canFillIn$ = scope.setupObservableValue(
    scope
      .service('TavrikStore')
      .currentUser()
      .setupObservablePermissions({ listId: peek(list$).id, permissions: ['createListEntries'] }),
  )
  /**
   * Whoever came with the password of a list mostly may only read there. What everybody can fill in is filled in without
   * it.
   */
  const getOwnPage = (): string | undefined => {
    const { shortId, name, publicAccess } = list$.getValue()
    const isOpen = view.isPublic && findRole(publicAccess?.roleId)?.permissions.includes('createListEntries')
    if (!isGuest || !isOpen || canFillIn$.getValue() !== false) return undefined
    return scope.service('TavrikUrlService').getPublicFormUrl({
      listShortId: shortId as string,
      listName: name,
      viewShortId: view.shortId,
    })
  }
  const drawForm = () => {
    if (isGuest && canFillIn$.getValue() === undefined) return null
    const ownPage = getOwnPage()
    if (!ownPage) return <FilledForm form={form} onOpened={run => run$.setValue(run)} />
    return (
      <Empty icon="forms" title={text('FORM_VIEW.OWN_PAGE')} text={text('FORM_VIEW.OWN_PAGE_TEXT')}>
        <a class="ui-button ui-button--primary" href={ownPage}>
          {text('FORM_VIEW.OPEN_OWN_PAGE')}
        </a>
      </Empty>
    )
  }
  return () => (
    <>
      {tavrikIsOnMobilePhone ? (
        // Beside the names of the views there is no room for them. Whoever only sees the results has none.
        getModes().length > 1 && <div class="ui-bar tavrik-form-tools">{drawTools()}</div>
      ) : (
        <TavPortal to={navigationBarRegions.viewSpecific} priority={1}>
          {drawTools}
        </TavPortal>
      )}
      {mode$.getValue() === 'edit' && <FormDesigner form={form} />}
      {mode$.getValue() === 'fill' && drawForm()}
      {mode$.getValue() === 'results' && <Results context={context} form={form} />}
    </>
  )
})

interface FilledFormProps {
  form: DesignedForm
  onOpened: (run: FormRun | undefined) => void
}
/** As its users see it. What is sent here is an entry like any other. */
const FilledForm = component<FilledFormProps>('tavrikFormViewPreview', ({ form$, onOpened }, scope) => {
  const options = peek(form$).readOptions()
  scope.own(() => onOpened(undefined))
  return () => (
    <FormScreen isInside options={options} successPage={peek(form$).successPage$.getValue()} onOpened={onOpened} />
  )
})

/** The entries of the list in a table that has the order of the questions, and is nobody's view. */
const Results = component<{ context: ListViewContext; form: DesignedForm }>(
  'tavrikFormViewResults',
  ({ context$, form$ }, scope) => {
    const context = peek(context$)
    const table = load(scope, async () => ({ Table: await findListView(viewTypes.TABLE).component() }))
    const view = peek(form$).makeResultsView()
    return () => (
      <Loaded of={table}>
        {({ Table }: { Table: FunctionComponent<ListViewProps> }) => <Table context={{ ...context, view }} />}
      </Loaded>
    )
  },
)
