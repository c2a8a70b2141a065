/** The pages of a form side by side, and the page that thanks people behind them. */
import { component, directive, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { MarkdownText, NumberingContext } from '#client/forms'
import { Button, CheckboxRow, classes, dragSet, inlineEdit, ListSection, Sortable } from '#client/ui'
import { placeBehind } from '#shared/forms/changes'
import type { FormControl } from '#shared/forms/controls'
import { moveControl } from '#shared/forms/editing'
import type { FormPage } from '#shared/forms/pages'
import type { DesignedForm } from './designed-form'
import { Hints } from './hints'
import { PageEditor } from './page-editor'

interface FormDesignerProps {
  form: DesignedForm
}

export const FormDesigner = component<FormDesignerProps>('tavrikFormDesigner', ({ form$ }, scope) => {
  const form = peek(form$)
  scope.offer(NumberingContext, form.numbers$)
  const controls = dragSet<FormControl, FormPage>(scope, {
    keyOf: ({ key }) => key,
    onDrop: ({ item, ...drop }) => form.change(pages => moveControl(pages, { control: item, ...drop })),
  })
  const bringsNewIntoView = directive((board: HTMLElement) =>
    form.newPage$.stream(key => {
      if (!key) return
      // It is drawn after its settings are there.
      scope.after(50, () => {
        const page = board.querySelector(`[data-page="${CSS.escape(key)}"]`)
        page?.scrollIntoView({ behavior: 'smooth', inline: 'center', block: 'nearest' })
        form.newPage$.setValue(undefined)
      })
    }),
  )
  return () => (
    <>
      <Hints />
      <div
        class={classes('tavrik-form-board ui-scroll', tavrikIsOnMobilePhone && 'tavrik-form-board--stacked')}
        ref={bringsNewIntoView}
      >
        <Sortable
          class="tavrik-form-board__pages"
          items={form.pages$.getValue()}
          keyOf={({ key }) => key}
          axis={tavrikIsOnMobilePhone ? 'y' : 'x'}
          isDisabled={form.isReadOnly$.getValue()}
          onDrop={({ item, before }) => form.change(pages => placeBehind(pages, item, before?.key ?? null))}
        >
          {(page, index) => <PageEditor form={form} page={page} index={index} controls={controls} />}
        </Sortable>
        <SuccessPageEditor form={form} />
      </div>
    </>
  )
})

/** What people read when they are done. */
const SuccessPageEditor = component<FormDesignerProps>('tavrikFormSuccessPageEditor', ({ form$ }, scope) => {
  const form = peek(form$)
  const { successPage$, isReadOnly$ } = form
  let begun = peek(successPage$)
  const editsTitle = directive(
    inlineEdit(scope, {
      onEditStart() {
        begun = peek(successPage$)
        return !peek(isReadOnly$) && { value: begun.title }
      },
      onEditEnd: ({ newValue }) => form.changeSuccessPage({ title: newValue.trim() }, begun),
    }),
  )
  async function editText(): Promise<void> {
    const seen = peek(successPage$)
    const edited = await scope.service('TavrikUiDialogService').show('RichTextEditorDialog', {
      title: text('SUCCESS_PAGE'),
      text: seen.text,
      textType: 'markdown',
      allowSwitchingTextType: false,
    })
    if (edited) await form.changeSuccessPage({ text: edited.text, textType: 'markdown' }, seen)
  }
  return () => {
    const page = successPage$.getValue()
    return (
      <section class="tavrik-form-board__page">
        <header class="ui-board__header tavrik-form-board__head">
          <h2 class="ui-board__title">{text('SUCCESS_PAGE')}</h2>
        </header>
        <div class={classes('tavrik-form tavrik-form--design', page.centered && 'tavrik-form--centered')}>
          <header class="tavrik-form__head">
            <h3 ref={editsTitle} dir="auto">
              {page.title || text('FORM_VIEW.UNTITLED')}
            </h3>
            <MarkdownText text={page.text} />
            {!isReadOnly$.getValue() && (
              <Button kind="quiet" size="s" icon="pencil" onPress={() => editText()}>
                {text('FORM_VIEW.EDIT_TEXT')}
              </Button>
            )}
          </header>
          {!isReadOnly$.getValue() && (
            <div class="tavrik-form-board__options">
              <ListSection>
                <CheckboxRow
                  title={text('FORM_VIEW.OFFER_RESTART')}
                  value={page.offerToRestartForm}
                  onChange={offerToRestartForm => void form.changeSuccessPage({ offerToRestartForm })}
                />
                <CheckboxRow
                  title={text('FORM_VIEW.CENTERED')}
                  value={page.centered}
                  onChange={centered => void form.changeSuccessPage({ centered })}
                />
              </ListSection>
            </div>
          )}
        </div>
      </section>
    )
  }
})
