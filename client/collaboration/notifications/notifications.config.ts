import { configure } from '#client/shell'

export default configure(config =>
  config.setInContext('isListMuted', ['AuthenticationService'], ({ AuthenticationService }, { list }) =>
    Boolean(AuthenticationService.getUserSettings().notificationSettingsPerList?.[list.id ?? -1]?.muted_at),
  ),
)
