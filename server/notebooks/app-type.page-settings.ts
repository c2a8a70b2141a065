import { apps } from '#shared/apps/apps'
import { definePageSettings } from '../page-settings'
import { appTypeAt, findAppHosts } from './app-hosts'

export default definePageSettings((runtime, page) => {
  const appType = appTypeAt(page.hostname)
  return { ...(appType !== apps.base.type && { appType }), appHosts: findAppHosts(runtime, page) }
})
