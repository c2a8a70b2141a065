import { defineElements } from '../configuration/elements'

export default defineElements({ 'tavrik-background': () => import('./background').then(file => file.PageBackground) })
