import { defineElements } from '#client/shell'

const automationElements = defineElements({
  'tavrik-list-automations-button': () => import('./list/automations-button').then(file => file.ListAutomationsButton),
  'tavrik-kanban-header-automations': () =>
    import('./list/kanban-header-automations').then(file => file.KanbanHeaderAutomationsButton),
})
export default automationElements

declare module '#client/shell' {
  interface Elements extends AutomationElements {}
}
type AutomationElements = typeof automationElements
