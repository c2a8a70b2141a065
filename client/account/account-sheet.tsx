import './account.css'
import type { ComponentChildren, FunctionComponent } from 'preact'
import { component, ObservableValue, type StateTarget, stateLink } from '#client/core'
import { LanguagePicker } from '#client/shell'
import { Notice } from '#client/ui'

/** In the colours of the theme. */
const Mark = () => (
  <svg width="28" height="28" viewBox="0 0 32 32" aria-hidden="true">
    <rect width="32" height="32" rx="9" fill="var(--tav-accent)" />
    <g fill="var(--tav-on-accent)">
      <rect x="7" y="8" width="18" height="5" rx="1.5" />
      <rect x="13.5" y="15" width="5" height="10" rx="1.5" />
    </g>
  </svg>
)

/** The picture behind whoever is on the way in. It follows what lies on it. */
export const Desk = component('tavrikAccountDesk', () => {
  const Picture$ = ObservableValue<FunctionComponent | undefined>(undefined)
  import('./desk-picture').then(
    ({ DeskPicture }) => Picture$.setValue(DeskPicture),
    () => {},
  )
  return () => {
    const Picture = Picture$.getValue()
    return Picture ? <Picture /> : null
  }
})

/** What all screens before sign-in share: the desk, and one sheet with the name of the house. */
export const AccountSheet = ({
  title,
  lead,
  children,
}: {
  title: string
  lead?: string
  children?: ComponentChildren
}) => (
  <main class="tavrik-account">
    <Desk />
    <section class="tavrik-account__sheet" aria-labelledby="tavrik-account-title">
      <header class="tavrik-account__head">
        <span class="tavrik-account__brand">
          <Mark />
          Tavrik
        </span>
        <LanguagePicker />
      </header>
      <div class="tavrik-account__words">
        <h1 id="tavrik-account-title">{title}</h1>
        {lead && <p class="ui-secondary">{lead}</p>}
      </div>
      {children}
    </section>
  </main>
)

export const Problem = ({ children }: { children: string | undefined }) =>
  children ? <Notice kind="error">{children}</Notice> : null

interface WayProps {
  to: StateTarget
  /** It is the one next step. */
  isButton?: boolean
  children: ComponentChildren
}

/** A link to another of these screens. */
export const Way = component<WayProps>('tavrikAccountWay', ({ to$, isButton$, children$ }, scope) => () => {
  const look = isButton$.getValue() ? 'ui-button ui-button--primary ui-button--l' : 'ui-link'
  return (
    <a {...stateLink(scope, to$.getValue(), { class: look, options: { inherit: false } })}>{children$.getValue()}</a>
  )
})
