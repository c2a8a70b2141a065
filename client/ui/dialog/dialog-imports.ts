/**
 * Comes with the first dialog: the names of what each one needs would grow in the page's first script with every new
 * one.
 */
import type { AnyDialog } from './dialog'
import { lettersOf } from './dialog-letters'

export const files = import.meta.glob<Record<string, AnyDialog>>('/client/**/*.dialog.tsx')

const paths = new Map(Object.keys(files).map(path => [lettersOf(path.replace(/^.*\/|\.tsx$/g, '')), path]))

export const pathOfDialog = (name: string): string | undefined => paths.get(lettersOf(name))
