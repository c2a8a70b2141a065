/** One page of a form while it is designed: as people will see it, and where it leads. */
import { carryOut, component, directive, peek, text } from '#client/core'
import { FormProgressBar } from '#client/forms'
import { Button, DragHandle, type DragSet, FileInput, Icon, inlineEdit, Sortable, storedImage } from '#client/ui'
import type { FormControl } from '#shared/forms/controls'
import { changePage } from '#shared/forms/editing'
import { type FormPage, isLastOf } from '#shared/forms/pages'
import { describeRule } from '../rules/describe-rule'
import { ControlCard } from './control-card'
import type { DesignedForm } from './designed-form'

interface PageEditorProps {
  form: DesignedForm
  page: FormPage
  index: number
  /** Questions go from page to page. */
  controls: DragSet<FormControl, FormPage>
}

export const PageEditor = component<PageEditorProps>('tavrikFormViewEditorPage', (props, scope) => {
  const { page$, index$ } = props
  const form = peek(props.form$)
  const { pages$, isReadOnly$, list$ } = form
  const dialogs = scope.service('TavrikUiDialogService')

  function edits(name: 'title' | 'text', multiline: boolean) {
    let seen = peek(pages$)
    let began = peek(page$)
    return directive(
      inlineEdit(scope, {
        multiline,
        onEditStart() {
          seen = peek(pages$)
          began = peek(page$)
          return !peek(isReadOnly$) && { value: began[name] ?? '' }
        },
        onEditEnd({ newValue }) {
          if (newValue === (began[name] ?? '')) return undefined
          return form.change(pages => changePage(pages, began, () => ({ [name]: newValue })), seen)
        },
      }),
    )
  }
  const editsTitle = edits('title', false)
  const editsText = edits('text', true)

  async function openSettings(): Promise<void> {
    const page = peek(page$)
    const pages = peek(pages$)
    const input = { page, pages, deletePage: () => form.deletePage(page) }
    const changes = await dialogs.show('FormViewPageSettingsDialog', input)
    if (changes) await form.change(seen => changePage(seen, page, () => changes), pages)
  }
  async function addControl(): Promise<void> {
    const page = peek(page$)
    const pages = peek(pages$)
    const control = await dialogs.show('CreateFormControlDialog', { list: peek(list$), page, pages })
    if (control)
      await form.change(
        seen => changePage(seen, page, ({ controls }) => ({ controls: [...controls, control] })),
        // Also where a colleague has deleted the page meanwhile.
        pages,
      )
  }

  const drawWays = () => {
    const page = page$.getValue()
    const pages = pages$.getValue()
    const next =
      pages.find(({ key }) => key === page.nextPageKey) ?? pages[pages.findIndex(({ key }) => key === page.key) + 1]
    const isEnd = page.isSubmitPage || !next
    const rules = page.conditionalLogic?.filter(({ action }) => !page.isSubmitPage || action.type !== 'pageTransition')
    return (
      <>
        {rules?.map(rule => (
          <Way
            key={rule.key}
            icon="arrows-split"
            isDisabled={isReadOnly$.getValue()}
            onPress={() => carryOut(openSettings())}
          >
            {describeRule(rule, pages)}
          </Way>
        ))}
        <Way icon="arrow-right" isDisabled={isReadOnly$.getValue()} onPress={() => carryOut(openSettings())}>
          {text(isEnd ? 'FORM_VIEW.LEADS_TO_END' : 'FORM_VIEW.LEADS_TO')}{' '}
          <b dir="auto">{isEnd ? text('FORM_VIEW.SUCCESS_PAGE') : next.title || text('FORM_VIEW.UNTITLED')}</b>
        </Way>
      </>
    )
  }
  return () => {
    const page = page$.getValue()
    const isReadOnly = isReadOnly$.getValue()
    const pages = pages$.getValue()
    const name = text('FORM_VIEW.PAGE', { number: index$.getValue() + 1 })
    const submits = page.isSubmitPage || isLastOf(pages, page)
    return (
      <section class="tavrik-form-board__page" data-page={page.key} aria-label={name}>
        <header class="ui-board__header tavrik-form-board__head">
          {!isReadOnly && <DragHandle name={name} />}
          <h2 class="ui-board__title">{name}</h2>
          {!isReadOnly && (
            <>
              <span class="ui-push" />
              <Button
                kind="quiet"
                size="s"
                icon="plus"
                label={text('FORM_VIEW.ADD_PAGE_BEHIND')}
                onPress={() => void form.addPage(peek(page$))}
              />
              <Button
                kind="quiet"
                size="s"
                icon="adjustments-horizontal"
                label={text('FORM_VIEW.PAGE_SETTINGS')}
                onPress={openSettings}
              />
            </>
          )}
        </header>
        <div class="tavrik-form tavrik-form--design">
          <Cover form={form} />
          <header class="tavrik-form__head">
            <h3 ref={editsTitle} dir="auto" class={page.title ? undefined : 'ui-muted'}>
              {page.title || text('FORM_VIEW.UNTITLED')}
            </h3>
            {(page.text || !isReadOnly) && (
              <p ref={editsText} dir="auto" class={page.text ? undefined : 'ui-muted'}>
                {page.text || text('FORM_VIEW.ADD_TEXT')}
              </p>
            )}
          </header>
          <FormProgressBar progress$={form.progress$} />
          <Sortable
            class="tavrik-form-board__controls"
            items={page.controls}
            set={props.controls$.getValue()}
            of={page}
            label={name}
            isDisabled={isReadOnly}
          >
            {control => <ControlCard form={form} page={page} control={control} />}
          </Sortable>
          <footer class="tavrik-form__foot">
            {!isReadOnly && (
              <Button kind="quiet" icon="plus" onPress={addControl}>
                {text('FORM_VIEW.ADD_QUESTION')}
              </Button>
            )}
            <span class="ui-push" />
            {/* A picture of the button. */}
            <span class="tavrik-form-board__button">
              {page.submitButtonText || text(submits ? 'FORM.SUBMIT' : 'FORM.NEXT')}
            </span>
          </footer>
        </div>
        {drawWays()}
      </section>
    )
  }
})

interface WayProps {
  icon: 'arrow-right' | 'arrows-split'
  isDisabled: boolean
  onPress: () => void
  children: preact.ComponentChildren
}
/** Where a page leads; opens the settings of the page. */
const Way = ({ icon, isDisabled, onPress, children }: WayProps) => (
  <button type="button" class="tavrik-form-board__way" disabled={isDisabled} onClick={onPress}>
    <Icon name={icon} />
    <span>{children}</span>
  </button>
)

/** That of the list, so every page has the same. */
const Cover = component<{ form: DesignedForm }>('tavrikFormCover', ({ form$ }, scope) => {
  const { list$, isReadOnly$ } = peek(form$)
  const store = scope.service('TavrikStore')
  const accessor = store.list({ id: peek(list$).id })
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const src$ = storedImage(
    scope,
    scope.ComputedObservableValue(() => list$.getValue().coverImageId),
    464,
    128,
  )
  const upload = ([file]: readonly File[]) => file && store.dispatch(accessor.uploadCoverImage({ file } as never))
  const remove = () => store.dispatch(accessor.deleteCoverImage())
  const mayChange = () =>
    !isReadOnly$.getValue() && hasPermissionsInResource({ listId: list$.getValue().id, permissions: ['updateList'] })
  return () => {
    const src = src$.getValue()
    if (!src && !mayChange()) return null
    const choose = (word: string) => (
      <FileInput
        accept="image/*"
        size="s"
        kind={src ? undefined : 'quiet'}
        icon={src ? undefined : 'photo'}
        onChange={upload}
      >
        {word}
      </FileInput>
    )
    if (!src) return <div class="tavrik-form-board__no-cover">{choose(text('FORM_VIEW.ADD_COVER'))}</div>
    return (
      <div class="tavrik-form-board__cover">
        <img class="tavrik-form__cover" src={src} alt="" />
        {mayChange() && (
          <span>
            {choose(text('FORM_VIEW.CHANGE_COVER'))}
            <Button size="s" onPress={remove}>
              {text('FORM_VIEW.REMOVE_COVER')}
            </Button>
          </span>
        )}
      </div>
    )
  }
})
