import { ObservableValue } from '#client/core'
import { Check, Switch } from './box'
import { Radio, Radios } from './radio'
import { Range } from './range'
import { Slider } from './slider'

export const title = 'Switches, checkboxes and sliders'

const [isOff$, isOn$, size$, lower$, upper$] = [ObservableValue(false), ObservableValue(true), ObservableValue(20), ObservableValue(10), ObservableValue(90)]
const access$ = ObservableValue('team')

export const states = {
  'Off and on': () => (
    <div class="ui-line">
      <Check label="No" value$={isOff$} />
      <Check label="Yes" value$={isOn$} />
      <Check label="Some" value={false} isMixed />
      <Check label="Open" value$={isOff$} isTask />
      <Check label="Done" value$={isOn$} isTask />
      <Switch label="Off" value$={isOff$} />
      <Switch label="On" value$={isOn$} />
      <Check label="Disabled" value={true} isDisabled />
      <Switch label="Disabled" value={true} isDisabled />
    </div>
  ),
  'With words': () => (
    <div class="ui-choices">
      <Check value$={isOn$}>Send me a copy</Check>
      <Radios label="Who can see it" value$={access$}>
        <Radio of="me">Only me</Radio>
        <Radio of="team">Everyone in the team</Radio>
        <Radio of="all" isDisabled>
          Everyone with the link
        </Radio>
      </Radios>
    </div>
  ),
  'Slider and range': () => (
    <div style={{ maxWidth: '240px' }}>
      <Slider label="Size" value$={size$} max={40} isInteger />
      <Range label="Budget" lower$={lower$} upper$={upper$} isInteger />
    </div>
  ),
}
