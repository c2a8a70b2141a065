import { definePageSettings } from '../page-settings'
import { providerSettings } from './provider-settings'

export default definePageSettings(runtime => ({ signInProviders: [...providerSettings(runtime).keys()] }))
