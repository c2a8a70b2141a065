import { ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { Checkbox } from '../controls/box'
import { NumberInput } from '../input/number-input'
import { Select } from '../input/select'
import { Field } from './field'
import { Form, SubmitButton } from './form'
import { TextAreaField, TextField } from './text-field'

export const title = 'Fields and forms'

const name$ = ObservableValue('Gift boxes')
const email$ = ObservableValue('ana@otter')
const brief$ = ObservableValue('')
const hours$ = ObservableValue<number | null>(80)
const empty$ = ObservableValue('')
const stage$ = ObservableValue('todo')
const isCopied$ = ObservableValue(true)
const stages = [
  { value: 'todo', title: 'To do' },
  { value: 'done', title: 'Done' },
]

export const states = {
  Fields: () => (
    <div class="ui-form">
      <TextField label="Project name" value$={name$} />
      <TextField label="Client e-mail" type="email" value$={email$} error="This address is not complete" />
      <TextAreaField
        label="Brief"
        value$={brief$}
        placeholder="What should be different afterwards?"
        hint="Everyone in the project sees this."
      />
      <Field label="Hours">
        <NumberInput value$={hours$} max={40} />
      </Field>
      <Field label="Stage">
        <Select value$={stage$} options={stages} />
      </Field>
    </div>
  ),
  'A form that was not filled': () => (
    <Form onSubmit={() => Promise.reject(new Error('The server is away'))}>
      <TextField label="Full name" value$={empty$} isRequired />
      <TextField label="E-mail" type="email" value$={email$} isRequired />
      <Checkbox value$={isCopied$}>Send me a copy</Checkbox>
      <div class="ui-line">
        <SubmitButton>Create account</SubmitButton>
        <Button kind="quiet" size="l">
          Cancel
        </Button>
      </div>
    </Form>
  ),
}
