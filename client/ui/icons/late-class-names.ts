/**
 * Icons of stored classes for what may show before home, such as toasts: the table of all names comes with home, since
 * the account screens would wait for it. Until then a class means the icon of its own name.
 */
import type { IconName } from './names'

type FindIcon = (classNames: string | null | undefined) => IconName | undefined

let find: FindIcon = classNames => /\bti-([\w-]+)/.exec(classNames ?? '')?.[1] as IconName | undefined

export const findIcon: FindIcon = classNames => find(classNames)
export function learnClassNames(iconOf: FindIcon): void {
  find = iconOf
}
