import { carryOut, component, peek, text } from '#client/core'
import { isTransparentBackground } from '#client/shell'
import { ListSection, SwitchRow } from '#client/ui'
import { backgroundTypes } from '#shared/constants/data-model/backgrounds'
import { ChoiceRow } from '../choice-row'

const choices = [
  { dark: null, title: 'APPEARANCE.AS_THE_DEVICE', icon: 'device-desktop' },
  { dark: false, title: 'APPEARANCE.LIGHT', icon: 'sun' },
  { dark: true, title: 'APPEARANCE.DARK', icon: 'moon' },
] as const

/**
 * Light or dark, for this kind of device. A picture of one's own stays below either. Otherwise a choice here is one for
 * the bare desk: a background may bring a theme of its own.
 */
export const DarkThemeSettings = component('tavrikDarkThemeSettings', (_, scope) => {
  const backgrounds = scope.service('BackgroundsService')
  const { settings$, activeBackground$, updateUserBackgroundSettings } = backgrounds
  /** The platform's themes are dark, whatever was chosen before. */
  const hasOwnColors = () => activeBackground$.getValue()?.type === backgroundTypes.ADMIN_THEMES
  const chosen$ = scope.ComputedObservableValue(() => {
    const { dark, backgroundId } = settings$.getValue()
    const shown = hasOwnColors() || (dark ?? (backgroundId ? backgrounds.isActiveBackgroundDark() : null))
    return choices.find(choice => choice.dark === shown) ?? choices[0]
  })
  async function choose(dark: boolean | null): Promise<void> {
    const { backgroundId } = peek(settings$)
    const getBackground = () => scope.service('TavrikStore').getBackground({ backgroundId: backgroundId as number })
    const chosen = backgroundId && dark !== null ? await getBackground().catch(() => undefined) : undefined
    const isOwnPicture = chosen?.type === backgroundTypes.USER_IMAGE
    await updateUserBackgroundSettings(isOwnPicture ? { dark } : { dark, transparent: false, backgroundId: null })
  }
  const items = () =>
    choices.map(({ dark, title, icon }) => ({
      title: text(title),
      icon,
      isSelected: dark === chosen$.getValue().dark,
      // The shell says when it fails.
      onPress: () => carryOut(choose(dark)),
    }))

  return () => {
    const active = activeBackground$.getValue()
    return (
      <ListSection footer={text('APPEARANCE.HINT')}>
        <ChoiceRow title={text('APPEARANCE.THEME')} value={text(chosen$.getValue().title)} items={items} />
        {backgrounds.areTransparentThemesSupported() &&
          Boolean(settings$.getValue().backgroundId) &&
          !hasOwnColors() && (
            <SwitchRow
              title={text('BACKGROUNDS.TRANSPARENT')}
              value={settings$.getValue().transparent ?? Boolean(active && isTransparentBackground(active))}
              onChange={transparent => updateUserBackgroundSettings({ transparent })}
            />
          )}
      </ListSection>
    )
  }
})
