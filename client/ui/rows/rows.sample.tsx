/*
 * Shows rows and sections in their various forms, filled with invented content. `states` maps a
 * caption to a function that returns the markup, so nothing is drawn until one of them is called.
 * The values behind switches, fields and folding sections are observables of the module: they
 * outlive a single drawing, and states that name the same one share it. Nothing is loaded or
 * stored; the handlers given here either do nothing or reject at once.
 */
import { ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { Input } from '../input/input'
import { NumberInput } from '../input/number-input'
import { Select } from '../input/select'
import { Avatar } from '../marks/people'
import { CheckboxRow, ListRow, SwitchRow } from './list-row'
import { FieldRow, ListRowInput } from './list-row-input'
import { List, ListSection } from './list-section'
import { SavedTextRow } from './saved-text-row'

export const title = 'Sections and rows'

/**
 * Bound to a switch and to a checkbox in `Settings`, so turning either one turns the other as
 * well.
 */
const isCompleted$ = ObservableValue(true)
const isColored$ = ObservableValue(false)
/**
 * With `true` the section draws its rows below a header that is a button. Without any `isOpen$`
 * the header would be plain text.
 */
const isOpen$ = ObservableValue(true)
/**
 * At `false` a `ListSection` leaves its rows out of the document altogether, so at first only the
 * header stands there.
 */
const isClosed$ = ObservableValue(false)
/**
 * Shared by `Settings` and `Rows to type into`: a name typed in one is there in the other.
 */
const name$ = ObservableValue('Rebrand')
const view$ = ObservableValue('table')
/**
 * Its presence matters, not its result: `ListRow` becomes a `button` only if it has `onPress` and
 * neither `href` nor another `tag`. The disabled row needs it too, since `disabled` is passed on
 * to buttons alone.
 */
const nothing = () => {}

export const states = {
  Settings: () => (
    <List>
      <ListSection>
        <ListRow title="Name" right={<Input label="Name" value$={name$} />} />
        <ListRow title="One entry is called" right="Task" opens="page" onPress={nothing} />
        <ListRow
          title="First view"
          right={<Select label="First view" value$={view$} options={[{ value: 'table', title: 'Table' }]} />}
        />
      </ListSection>
      <ListSection header="Work" footer="Guests see only the entries they are assigned to.">
        <SwitchRow
          title="Entries can be completed"
          subTitle="Shows a round checkbox in every view"
          value$={isCompleted$}
        />
        <SwitchRow title="Colour cards by type" value$={isColored$} />
        <CheckboxRow title="Copy the members" value$={isCompleted$} />
        <ListRow title="Who can see this list" right="Kestrel Coffee" opens="dropdown" onPress={nothing} />
      </ListSection>
      <ListSection>
        <ListRow kind="action" icon="plus" title="Add a field" onPress={nothing} />
        <ListRow kind="destructive" icon="archive" title="Archive this list" onPress={nothing} />
      </ListSection>
    </List>
  ),
  'Rows to type into': () => (
    <ListSection>
      <ListRowInput label="Name" value$={name$} />
      <SavedTextRow
        label="Full name, saved when it is left"
        value="Mara Lindqvist"
        onSave={() => Promise.reject(new Error('The server is away'))}
      />
      <ListRowInput label="Address" icon="map-pin" value="" hint="Where invoices go" />
      <ListRowInput label="E-mail" type="email" icon="mail" value="ana@otter" error="This address is not complete" />
      <FieldRow label="Hours" right={<Button kind="quiet" icon="calculator" label="Work it out" />}>
        <NumberInput value={80} />
      </FieldRow>
      <ListRowInput label="Note" value="" isMultiline />
    </ListSection>
  ),
  // The first row has `actions`, so it is split into a `div` with the pressable part and the extra
  // button side by side. The second is one button as a whole, with its `right` text and the check
  // mark at the end.
  People: () => (
    <ListSection
      header="Members"
      action={
        <Button kind="quiet" size="s" icon="plus">
          Link with a password
        </Button>
      }
    >
      <ListRow
        left={<Avatar name="Jonas Weber" size="l" isDecoration />}
        title="Jonas Weber"
        subTitle="jonas@fernhill.example"
        onPress={nothing}
        actions={<Button kind="quiet" icon="dots" label="More" />}
      />
      <ListRow
        left={<Avatar name="Elif Demir" size="l" isDecoration />}
        title="Elif Demir"
        subTitle="Sees only own tasks"
        right="Can edit"
        isSelected
        onPress={nothing}
      />
    </ListSection>
  ),
  'How things stand': () => (
    <ListSection>
      <ListRow kind="success" icon="circle-check" title="The address is yours" />
      <ListRow kind="information" icon="info-circle" title="Two people are editing this page" />
      <ListRow kind="warning" icon="alert-triangle" title="The link ends tomorrow" />
      <ListRow kind="error" icon="alert-circle" title="The import stopped at row 48" />
      <ListRow title="Not available here" isDisabled onPress={nothing} />
    </ListSection>
  ),
  'Open and closed': () => (
    <List>
      <ListSection header="Fields" isOpen$={isOpen$}>
        <ListRow title="Stage" />
        <ListRow title="Owner" />
      </ListSection>
      <ListSection header="Advanced" isOpen$={isClosed$}>
        <ListRow title="Hidden until it opens" />
      </ListSection>
    </List>
  ),
  'Side by side': () => (
    <ListSection header="Templates" layout="grid-160px">
      {['Table', 'Board', 'Calendar', 'Timeline'].map(name => (
        <ListRow key={name} icon="table" title={name} onPress={nothing} />
      ))}
    </ListSection>
  ),
}
