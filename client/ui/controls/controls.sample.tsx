import { ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { Checkbox, Switch } from './box'
import { ColorPicker } from './color-picker'
import { Radio, Radios } from './radio'
import { Range } from './range'
import { Slider } from './slider'

export const title = 'Switches, checkboxes and sliders'

const isOff$ = ObservableValue(false)
const isOn$ = ObservableValue(true)
const size$ = ObservableValue(20)
const lower$ = ObservableValue(10)
const upper$ = ObservableValue(90)
const color$ = ObservableValue<string | undefined>('#fa8b1d')
const access$ = ObservableValue('team')

export const states = {
  'Off and on': () => (
    <div class="ui-line">
      <Checkbox label="No" value$={isOff$} />
      <Checkbox label="Yes" value$={isOn$} />
      <Checkbox label="Some" value={false} isMixed />
      <Checkbox label="Open" value$={isOff$} isTask />
      <Checkbox label="Done" value$={isOn$} isTask />
      <Switch label="Off" value$={isOff$} />
      <Switch label="On" value$={isOn$} />
      <Checkbox label="Milestone" value$={isOff$} isTask isMilestone />
      <Checkbox label="Milestone, reached" value$={isOn$} isTask isMilestone />
      <Button class="ui-check-blocked" kind="quiet" size="s" icon="hourglass" label="Waits for another task" />
      <Checkbox label="Disabled" value={true} isDisabled />
      <Switch label="Disabled" value={true} isDisabled />
    </div>
  ),
  'With words': () => (
    <div class="ui-choices">
      <Checkbox value$={isOn$}>Send me a copy</Checkbox>
      <Radios label="Who can see it" value$={access$}>
        <Radio of="me">Only me</Radio>
        <Radio of="team">Everyone in the team</Radio>
        <Radio of="all" isDisabled>
          Everyone with the link
        </Radio>
      </Radios>
    </div>
  ),
  Colour: () => <ColorPicker value$={color$} />,
  'Slider and range': () => (
    <div style={{ maxWidth: '240px' }}>
      <Slider label="Size" value$={size$} max={40} isInteger />
      <Range label="Budget" lower$={lower$} upper$={upper$} isInteger />
    </div>
  ),
}
