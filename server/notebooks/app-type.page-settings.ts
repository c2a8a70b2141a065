import { apps } from '#shared/apps/apps'
import { definePageSettings } from '../page-settings'

/** One address has one app, since a browser stores one device's data for each. Notebooks have theirs. */
export default definePageSettings((_, { hostname }) =>
  hostname.split('.')[0] === apps.quillbrook.subdomain ? { appType: apps.quillbrook.type } : {},
)
