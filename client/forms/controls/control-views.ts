import type { ControlView } from './control-view'

const files = import.meta.glob<ControlView>('./*/*.control.ts', { eager: true, import: 'default' })
const byType = new Map<string, ControlView>(Object.values(files).map(view => [view.type, view]))

/** None for a type that a newer version has stored. */
export const findControlView = (type: string): ControlView | undefined => byType.get(type)
