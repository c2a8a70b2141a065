import './msteams.css'
import { component } from '#client/core'
import { Empty } from '#client/ui'

/** In an app without this integration, and on a server that is not connected with Microsoft Teams. */
export const UnsupportedPage = component('tavrikMSTeamsUnsupported', () => () => (
  <main class="tavrik-msteams">
    <Empty icon="brand-teams" title="This app does not support Microsoft Teams!" role="alert" />
  </main>
))
