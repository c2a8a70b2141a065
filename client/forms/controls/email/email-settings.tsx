import { component, ObservableValue, peek, text } from '#client/core'
import { Button, ListRow, ListSection, TextField } from '#client/ui'
import { isEmailAddress } from '#shared/text/email-address'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

const isDomain = (typed: string) => isEmailAddress(`somebody@${typed}`)

export const EmailControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewEmailInputControlSettings',
  ({ control$ }) => {
    const typed$ = ObservableValue('')
    const domainsOf = () => control$.getValue().validEmailDomains ?? []
    const read = () => typed$.getValue().trim().toLowerCase()
    function add(): void {
      const domain = read()
      if (!isDomain(domain)) return
      typed$.setValue('')
      const domains = peek(control$).validEmailDomains ?? []
      if (!domains.includes(domain)) changeControl(control$, { validEmailDomains: [...domains, domain] })
    }
    return () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required']} />
        <FlagRows control$={control$} flags={{ sendConfirmationEmail: 'FORM.SETTINGS.SEND_COPY' }} />
        <ListSection header={text('FORM.SETTINGS.DOMAINS')} footer={text('FORM.SETTINGS.DOMAINS_HINT')}>
          {domainsOf().map(domain => (
            <ListRow
              key={domain}
              title={domain}
              actions={
                <Button
                  kind="quiet"
                  size="s"
                  icon="x"
                  label={text('FORM.REMOVE', { name: domain })}
                  onPress={() =>
                    changeControl(control$, { validEmailDomains: domainsOf().filter(each => each !== domain) })
                  }
                />
              }
            />
          ))}
        </ListSection>
        <TextField
          label={text('FORM.SETTINGS.NEW_DOMAIN')}
          placeholder="example.org"
          value$={typed$}
          onEnter={add}
          onBlur={add}
        >
          <Button size="s" disabled={!isDomain(read())} onPress={add}>
            {text('BUTTONS.ADD')}
          </Button>
        </TextField>
      </>
    )
  },
)
