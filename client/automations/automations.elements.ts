import { defineElements } from '#client/shell'

const automationElements = defineElements({
  'tavrik-list-automations-button': () => import('./list/automations-button').then(file => file.ListAutomationsButton),
})
export default automationElements

declare module '#client/shell' {
  interface Elements extends AutomationElements {}
}
type AutomationElements = typeof automationElements
