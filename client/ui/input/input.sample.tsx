import { ObservableValue } from '#client/core'
import { DynamicInput } from './dynamic-input'
import { Input, SearchField } from './input'
import { NumberInput } from './number-input'
import { PasswordInput } from './password-input'
import { Select } from './select'

export const title = 'Inputs'

const text$ = ObservableValue('Gift boxes')
const query$ = ObservableValue('lind')
const password$ = ObservableValue('correct horse')
const note$ = ObservableValue('')
const budget$ = ObservableValue<number | null>(4800.5)
const view$ = ObservableValue('table')
const views = [
  { value: 'table', title: 'Table' },
  { value: 'board', title: 'Board' },
  { value: 'timeline', title: 'Timeline', isDisabled: true },
]

export const states = {
  Text: () => <Input label="Name" value$={text$} />,
  'With an icon, empty': () => <Input label="Place" icon="map-pin" placeholder="Where is it?" value="" />,
  Search: () => <SearchField placeholder="Search people" value$={query$} />,
  'Search that loads': () => <SearchField value="lind" isLoading />,
  Password: () => <PasswordInput label="Password" value$={password$} />,
  Number: () => <NumberInput label="Budget" value$={budget$} currency={{ code: 'EUR' }} />,
  'One of a few': () => <Select label="First view" value$={view$} options={views} />,
  'Text that grows': () => (
    <DynamicInput label="Note" placeholder="What should be different afterwards?" value$={note$} />
  ),
  Disabled: () => <Input label="Name" value="Gift boxes" isDisabled />,
}
