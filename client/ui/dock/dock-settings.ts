export const dockModes = ['innerLeft', 'innerRight', 'outerLeft', 'outerRight', 'none'] as const
export type DockMode = (typeof dockModes)[number]
