import type { WebhookMessage } from '#contract/webhooks'
import { escapeHtml } from '#shared/text/escape'

/**
 * A message in the form that channels of Microsoft Teams take. They read markdown and HTML, so what people have typed is
 * written in a way that it makes no link of its own.
 */
export function writeTeamsCard({ text }: Pick<WebhookMessage, 'text'>): object {
  const plain = escapeHtml(text).replace(/[\\`*_[\]#~|]/g, '\\$&')
  return {
    '@type': 'MessageCard',
    '@context': 'https://schema.org/extensions',
    summary: text.slice(0, 200),
    text: plain,
  }
}
