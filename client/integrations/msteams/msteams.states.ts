import { defineStates } from '#client/shell'
import { states } from '#contract/define'

/** What Microsoft Teams opens. Nobody else loads any of it. */
const teamsEntrance = states({ 'msteams.**': { url: '/msteams' } })

export default defineStates(teamsEntrance, {
  'msteams.**': { later: async () => (await import('./teams-states')).default },
})

declare module '#contract/define' {
  interface States extends TeamsEntrance {}
}
type TeamsEntrance = typeof teamsEntrance
