/**
 * Comes with the first dialog: the names of what each one needs would grow in the page's first script with every new
 * one.
 */
import type { AnyDialog } from './dialog'

export const files = import.meta.glob<Record<string, AnyDialog>>('/client/**/*.dialog.tsx')
