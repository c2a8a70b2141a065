import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Field, Select } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { emailFields } from '#shared/formats/addons'
import { fieldsForPart, type MailMapping, unassignedElementId } from './list-email'

interface Input {
  elements: readonly ListElement[]
  mapping: MailMapping
  /** Each choice goes into the settings that are being edited. They are saved there. */
  onChange(mapping: MailMapping): void
}

const partNames = Object.keys(emailFields) as (keyof typeof emailFields)[]

/** Which field takes which part of a mail. */
export const EmailsAddonMappingsDialog = defineDialog<Input>(
  'EmailsAddonMappingsDialog',
  { size: 'medium', isForm: false },
  ({ elements$, mapping$: given$, onChange }) => {
    const mapping$ = ObservableValue(peek(given$))
    const choose = (change: MailMapping) => {
      mapping$.setValue({ ...peek(mapping$), ...change })
      onChange(peek(mapping$))
    }
    const renderPart = (name: (typeof partNames)[number]) => {
      const part = emailFields[name]
      const mapping = mapping$.getValue()
      const fields = fieldsForPart(elements$.getValue(), mapping, part)
      return (
        <Field key={part} label={text(`LIST_ADD_ONS.EMAIL_TO_LIST.EMAIL_FIELDS.${name}`)}>
          <Select<number | undefined>
            value={fields.some(({ id }) => id === mapping[part]) ? mapping[part] : unassignedElementId}
            options={[
              { value: unassignedElementId, title: text('LIST_ADD_ONS.EMAIL_TO_LIST.NOT_KEPT') },
              ...fields.map(({ id, name: title }) => ({ value: id, title })),
            ]}
            onChange={id => choose({ [part]: id })}
          />
        </Field>
      )
    }
    return () => (
      <>
        <DialogHeader title={text('LIST_ADD_ONS.EMAIL_TO_LIST.ELEMENT_MAPPING_HEADING')} />
        <DialogContent>
          <div class="ui-form">{partNames.map(renderPart)}</div>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EmailsAddonMappingsDialog: typeof EmailsAddonMappingsDialog
  }
}
