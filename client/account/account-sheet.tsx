import './account.css'
import type { ComponentChildren } from 'preact'
import { component, type StateTarget, stateLink } from '#client/core'
import { LanguagePicker } from '#client/shell'
import { Notice } from '#client/ui'
import { DeskPicture } from './desk-picture'

/** What all screens before sign-in share: the desk, and one sheet with the name of the house. */
export const AccountSheet = ({ title, lead, children }: { title: string; lead?: string; children?: ComponentChildren }) => (
  <main class="tavrik-account">
    <DeskPicture />
    <section class="tavrik-account__sheet" aria-labelledby="tavrik-account-title">
      <header class="tavrik-account__head">
        <span class="tavrik-account__brand">
          <img src="/favicon.svg" width="28" height="28" alt="" />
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

export const Problem = ({ children }: { children: string | undefined }) => (children ? <Notice kind="error">{children}</Notice> : null)

interface WayProps {
  to: StateTarget
  /** It is the one next step. */
  isButton?: boolean
  children: ComponentChildren
}

/** A link to another of these screens. */
export const Way = component<WayProps>('tavrikAccountWay', ({ to$, isButton$, children$ }, scope) => () => {
  const look = isButton$.getValue() ? 'ui-button ui-button--primary ui-button--l' : 'ui-link'
  return <a {...stateLink(scope, to$.getValue(), { class: look, options: { inherit: false } })}>{children$.getValue()}</a>
})
