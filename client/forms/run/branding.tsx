import { text } from '#client/core'

export const Branding = () => (
  <a class="tavrik-form-page__brand" href="/" target="_blank" rel="noreferrer">
    <svg viewBox="0 0 32 32" aria-hidden="true">
      <rect width="32" height="32" rx="9" />
      <path d="M8.5 8h15A1.5 1.5 0 0 1 25 9.5v2a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 7 11.5v-2A1.5 1.5 0 0 1 8.5 8zM15 15h2a1.5 1.5 0 0 1 1.5 1.5v7A1.5 1.5 0 0 1 17 25h-2a1.5 1.5 0 0 1-1.5-1.5v-7A1.5 1.5 0 0 1 15 15z" />
    </svg>
    {text('FORM.MADE_WITH')}
  </a>
)
