import { definePageSettings } from '../page-settings'
import { providerSettings } from './provider-settings'

/** Single sign-on is offered once an organization has it. */
export default definePageSettings(runtime => {
  const hasSaml = runtime.database.prepare('SELECT 1 FROM organizations WHERE samlIsEnabled LIMIT 1').get()
  return { signInProviders: [...providerSettings(runtime).keys(), ...(hasSaml ? ['saml'] : [])] }
})
