import './account.css'
import type { ComponentChildren } from 'preact'
import { DeskPicture } from './desk-picture'

/** What all screens before sign-in share: the desk, and one sheet with the name of the house. */
export const AccountSheet = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <main class="tavrik-account">
    <DeskPicture />
    <section class="tavrik-account__sheet" aria-labelledby="tavrik-account-title">
      <div class="tavrik-account__brand">
        <img src="/favicon.svg" width="28" height="28" alt="" />
        Tavrik
      </div>
      <h1 id="tavrik-account-title">{title}</h1>
      {children}
    </section>
  </main>
)
