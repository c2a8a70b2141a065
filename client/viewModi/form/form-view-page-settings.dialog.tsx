import './form-view.css'
import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import {
  Button,
  CheckboxRow,
  DialogContent,
  DialogHeader,
  decideOnChanges,
  defineDialog,
  Field,
  Form,
  ListSection,
  makeForm,
  Notice,
  Select,
  TextAreaField,
  TextField,
} from '#client/ui'
import { type FormPage, type FormRule, isLastOf } from '#shared/forms/pages'
import { cleanRules, findTestableControls, makeFirstTerm, makeRule } from '#shared/forms/rules'
import { firstModusOf, RuleEditor } from './rules/rule-editor'

interface PageSettingsInput {
  page: FormPage
  pages: readonly FormPage[]
  /** Answers whether it is gone. */
  deletePage: () => Promise<boolean>
}
export type FormPageSettings = Pick<
  FormPage,
  'title' | 'text' | 'submitButtonText' | 'nextPageKey' | 'isSubmitPage' | 'conditionalLogic'
>

/** What a page says, where it leads, and what happens under which answers. */
export const FormViewPageSettingsDialog = defineDialog<PageSettingsInput, FormPageSettings>(
  'FormViewPageSettingsDialog',
  { size: 'large', isForm: true },
  ({ page$, pages$, deletePage }, scope, $dialog) => {
    const page = peek(page$)
    const pages = peek(pages$)
    const form = makeForm(scope)
    const title$ = ObservableValue(page.title)
    const text$ = ObservableValue(page.text ?? '')
    const submitButtonText$ = ObservableValue(page.submitButtonText ?? '')
    const isSubmitPage$ = ObservableValue(page.isSubmitPage === true)
    const nextPageKey$ = ObservableValue(page.nextPageKey ?? null)
    const rules$ = ObservableValue(page.conditionalLogic ?? [])
    const others = pages.filter(({ key }) => key !== page.key)
    const nameOf = (other: FormPage | undefined) =>
      other ? other.title || text('FORM_VIEW.UNTITLED') : text('SUCCESS_PAGE')
    const follower = pages[pages.findIndex(({ key }) => key === page.key) + 1]

    const read = (): FormPageSettings => ({
      title: peek(title$),
      text: peek(text$),
      submitButtonText: peek(submitButtonText$).trim() || null,
      isSubmitPage: peek(isSubmitPage$),
      nextPageKey: peek(nextPageKey$),
      conditionalLogic: cleanRules(peek(rules$), pages),
    })
    const before = read()
    // A press beside it keeps what was edited: all of it can be undone.
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const { clickOutside, escKeyPress } = $dialog.reasonsToClose
      if (isSubmit || reasonToClose === clickOutside) return resolve(read())
      // Pressed by mistake, too.
      const isAsked = reasonToClose === escKeyPress && !isEqual(read(), before)
      const decision = isAsked && (await decideOnChanges(scope.service('TavrikConfirmService').confirmUnsavedChanges()))
      if (decision === 'stay') return
      if (decision === 'save') resolve(read())
      else reject()
    })
    async function remove(): Promise<void> {
      if (await deletePage()) await $dialog.cancel('page was deleted')
    }
    function addRule(): void {
      const term = makeFirstTerm(pages, page, firstModusOf)
      const rule = term && makeRule(term)
      if (!rule) return
      const isAlone = others.length === 0
      rules$.setValue([
        ...peek(rules$),
        isAlone ? { ...rule, action: { type: 'showControl', targetControlKey: null } } : rule,
      ])
    }
    const setRule = (rule: FormRule) =>
      rules$.setValue(peek(rules$).map(other => (other.key === rule.key ? rule : other)))
    const canAddRule = findTestableControls(pages).length > 0

    return () => (
      <>
        <DialogHeader title={text('FORM_VIEW.PAGE_SETTINGS')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField label={text('FORM_VIEW.TITLE')} value$={title$} autofocus={{ selectText: true }} />
            <TextAreaField label={text('FORM_VIEW.TEXT')} value$={text$} />
            <div class="tavrik-form-pair">
              <TextField
                label={text('FORM_VIEW.BUTTON_TEXT')}
                placeholder={text(isSubmitPage$.getValue() || isLastOf(pages, page) ? 'FORM.SUBMIT' : 'FORM.NEXT')}
                value$={submitButtonText$}
              />
              <Field label={text('FORM_VIEW.NEXT_PAGE')}>
                <Select
                  value$={nextPageKey$}
                  isDisabled={isSubmitPage$.getValue()}
                  placeholder={text('FORM_RULE.GONE')}
                  options={[
                    { value: null, title: text('FORM_VIEW.AS_ORDERED', { page: nameOf(follower) }) },
                    ...others.map(other => ({ value: other.key, title: nameOf(other) })),
                  ]}
                />
              </Field>
            </div>
            <ListSection>
              <CheckboxRow title={text('FORM_VIEW.IS_SUBMIT_PAGE')} value$={isSubmitPage$} />
            </ListSection>
            <div>
              <h3 class="ui-strong">{text('FORM_RULE.RULES')}</h3>
              <p class="ui-field__hint">{text(canAddRule ? 'FORM_RULE.RULES_HINT' : 'FORM_RULE.NOTHING_TO_ASK')}</p>
            </div>
            {rules$.getValue().map(rule => (
              <RuleEditor
                key={rule.key}
                rule={rule}
                page={page}
                pages={pages}
                onChange={setRule}
                onRemove={() => rules$.setValue(peek(rules$).filter(({ key }) => key !== rule.key))}
              />
            ))}
            {isSubmitPage$.getValue() && rules$.getValue().some(({ action }) => action.type === 'pageTransition') && (
              <Notice kind="warning">{text('FORM_RULE.SUBMITTED_BEFORE')}</Notice>
            )}
            <div class="tavrik-form-foot">
              <Button icon="plus" disabled={!canAddRule} onPress={addRule}>
                {text('FORM_RULE.ADD')}
              </Button>
              <span class="ui-push" />
              <Button kind="quiet-danger" disabled={others.length === 0} onPress={() => remove()}>
                {text('FORM_VIEW.DELETE_PAGE')}
              </Button>
            </div>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FormViewPageSettingsDialog: typeof FormViewPageSettingsDialog
  }
}
