/** As far as this page asks the client SDK of Microsoft Teams (version 2.21.0). */
export interface TeamsSdk {
  app: { initialize(): Promise<void>; getContext(): Promise<TeamsContext> }
  pages: {
    getConfig(): Promise<PageConfiguration | undefined>
    config: {
      setConfig(configuration: PageConfiguration): Promise<void>
      registerOnSaveHandler(handler: (event: SaveEvent) => void): void
      setValidityState(isValid: boolean): void
    }
  }
  authentication: {
    /** Resolves with what the window has reported. */
    authenticate(options: { url: string }): Promise<unknown>
    notifySuccess(result: unknown, callbackUrl?: string): void
    notifyFailure(reason: string, callbackUrl?: string): void
  }
}
export interface TeamsContext {
  user?: { id?: string }
  channel?: { displayName?: string }
  channelName?: string
}
export interface PageConfiguration {
  entityId?: string
  contentUrl?: string
  suggestedDisplayName?: string
  configName?: string
  /** Where the channel of a connector takes messages. */
  webhookUrl?: string
}
interface SaveEvent {
  notifySuccess(): void
  notifyFailure(reason?: string): void
}

declare global {
  var microsoftTeams: TeamsSdk | undefined
}
