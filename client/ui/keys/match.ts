/** Which shortcut a key press is, and how its keys are written. */
import { mapValues } from 'es-toolkit'
import { device, EventKeyCodes, isTypingIn } from '#client/core'
import type { Keys, Shortcut, ShortcutScope, Variant } from './shortcuts'

/** An iPad has the keyboard of a Mac. */
const isMac = device.isMacOS || (device.isIOS && device.isTablet)

/** Without what belongs to other devices. */
export function scopesFor<Name extends string>(
  scopes: Readonly<Record<Name, ShortcutScope>>,
  mac = isMac,
): Record<Name, ShortcutScope> {
  const fits = ({ platform }: Variant) => !platform || platform.mac === mac
  return mapValues(scopes, scope => ({
    ...scope,
    shortcuts: scope.shortcuts.map(shortcut => ({ ...shortcut, variants: shortcut.variants.filter(fits) })),
  }))
}

export function eventMatchesShortcutVariant(
  event: KeyboardEvent,
  { key, keyCode, ctrl = false, meta = false, alt = false, shift = false }: Keys,
): boolean {
  if (event.ctrlKey !== ctrl || event.metaKey !== meta || event.altKey !== alt) return false
  return key === undefined ? event.keyCode === keyCode && event.shiftKey === shift : event.key === key
}

/** The action's name and the parameters of its keys, if the event is one of these shortcuts. */
export function findAction(
  event: KeyboardEvent,
  shortcuts: readonly Shortcut[],
): ({ type: string } & Record<string, unknown>) | undefined {
  if (event.isComposing) return undefined
  const isTyping = isTypingIn(event.target)
  for (const { action, worksWhileTyping, isHeardElsewhere, variants } of shortcuts) {
    if (isHeardElsewhere || (isTyping && !worksWhileTyping)) continue
    const variant = variants.find(each => eventMatchesShortcutVariant(event, each))
    if (variant) return { ...variant, type: action }
  }
  return undefined
}

const keyNames = new Map<number, string>(Object.entries(EventKeyCodes).map(([name, code]) => [code, name]))

export function getReadableKeysFromVariant({ key, keyCode, ctrl, meta, alt, shift }: Keys): string[] {
  const held = [meta && 'Cmd', ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift'].filter(
    name => name !== false && name !== undefined,
  )
  return [...held, key ?? keyNames.get(keyCode ?? 0) ?? 'Unknown']
}
