/** Who hears of each submission, and what they read. */
import { component, Html, type Observable, ObservableValue, peek, text } from '#client/core'
import type { OpenListView } from '#client/lists'
import { Button, Field, ListRow, ListSection, TextField } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import {
  fillMailText,
  fillMailTitle,
  type MailContents,
  places,
  readMailTemplate,
} from '#shared/forms/confirmation-mail'
import { controlsOf, type FormSettings, type MailTemplate, readPages, readSuccessPage } from '#shared/forms/pages'
import { isEmailAddress } from '#shared/text/email-address'
import { joinParts } from '#shared/utils/join-parts'

interface MailSettingsProps {
  view: OpenListView
  list: List
  listElements$: Observable<readonly ListElement[]>
}

const escaped = (written: string) => Object.assign(document.createElement('i'), { textContent: written }).innerHTML

export const MailSettings = component<MailSettingsProps>('tavrikFormMailSettings', (props, scope) => {
  const view = peek(props.view$)
  const settings$ = view.settings$ as Observable<FormSettings>
  const typed$ = ObservableValue('')
  const texts = scope.service('TextfieldControlService')
  const set = (changes: Partial<FormSettings>) => view.extendSettings(changes as never)
  const addresses = () => [settings$.getValue().confirmationEmail ?? []].flat().filter(Boolean)
  const template = () => readMailTemplate(settings$.getValue().confirmationEmailTemplate)
  const setTemplate = (changes: Partial<MailTemplate>) =>
    set({ confirmationEmailTemplate: { ...template(), ...changes } })
  function add(): void {
    const address = peek(typed$).trim()
    if (!isEmailAddress(address)) return
    typed$.setValue('')
    if (!addresses().includes(address)) set({ confirmationEmail: [...addresses(), address] })
  }
  async function editText(): Promise<void> {
    const seen = template()
    const { text: written, textType } = seen
    const edited = await scope.service('TavrikUiDialogService').show('RichTextEditorDialog', {
      title: text('FORM_SETTINGS.MAIL'),
      text: written,
      textType,
      allowSwitchingTextType: true,
    })
    if (edited) setTemplate(joinParts(template(), seen, { ...seen, ...edited }))
  }

  /** As the server writes it, with the names of the questions in place of answers. */
  const readPreview = async () => {
    const settings = peek(settings$)
    const success = readSuccessPage(settings.successPage, text)
    const given = { settings, list: peek(props.list$), listElements: peek(props.listElements$) }
    const pages = readPages(given, text)
    const titles = new Set(controlsOf(pages).map(({ title, element }) => title || element?.name))
    const mark = (name: string, isKnown = true) => ({
      html: isKnown
        ? `<mark>${escaped(name)}</mark>`
        : `<mark class="tavrik-form-mail__unknown" title="${text('FORM_SETTINGS.NO_SUCH_QUESTION')}">${escaped(name)}</mark>`,
      plain: name,
    })
    const toHtml = async (written: string, textType: MailTemplate['textType'] = 'markdown') =>
      textType === 'plain' ? escaped(written).replace(/\n/g, '<br>') : texts.convertRichText(written, textType, 'html')
    const contents: MailContents = {
      formTitle: pages[0]?.title,
      successTitle: success.title,
      successHtml: await toHtml(success.text, success.textType),
      summary: mark(text('FORM_SETTINGS.ALL_ANSWERS')),
      answers: new Map(),
      fillUnknown: name => mark(name, titles.has(name)),
    }
    const { title, text: written, textType } = template()
    return { title: fillMailTitle(title, contents), html: fillMailText(await toHtml(written, textType), contents) }
  }

  const preview$ = scope.AsyncComputedObservableValue([settings$, props.list$, props.listElements$], readPreview, {
    title: '',
    html: '',
  })

  return () => {
    const preview = preview$.getValue()
    return (
      <>
        <ListSection header={text('FORM_SETTINGS.MAIL')} footer={text('FORM_SETTINGS.MAIL_HINT')}>
          {addresses().map(address => (
            <ListRow
              key={address}
              title={address}
              actions={
                <Button
                  kind="quiet"
                  size="s"
                  icon="x"
                  label={text('FORM.REMOVE', { name: address })}
                  onPress={() => set({ confirmationEmail: addresses().filter(other => other !== address) })}
                />
              }
            />
          ))}
        </ListSection>
        <TextField
          label={text('FORM_SETTINGS.NEW_ADDRESS')}
          placeholder="name@example.org"
          value$={typed$}
          onEnter={add}
          // Whoever saves right after typing it means it, too.
          onBlur={add}
        >
          <Button size="s" disabled={!isEmailAddress(typed$.getValue().trim())} onPress={add}>
            {text('BUTTONS.ADD')}
          </Button>
        </TextField>
        <TextField
          label={text('FORM_SETTINGS.SUBJECT')}
          hint={text('FORM_SETTINGS.PLACES', {
            example: `{{${places.summary}}}`,
          })}
          value={template().title}
          onChange={title => setTemplate({ title })}
        />
        <Field label={text('FORM_SETTINGS.PREVIEW')}>
          <div class="tavrik-form-mail">
            <b dir="auto">{preview.title}</b>
            <Html html={preview.html} />
            <Button size="s" icon="pencil" onPress={() => editText()}>
              {text('FORM_VIEW.EDIT_TEXT')}
            </Button>
          </div>
        </Field>
      </>
    )
  }
})
