/** The mails that tell of a submission: to those whom the form names, and to whoever filled it in. */
import { escape as escapeForHtml, uniq } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import type { ListView } from '#contract/views'
import { nameZone } from '#shared/dates/zone-name'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { notationOf } from '#shared/exchange/find-notation'
import { makeValueWriter } from '#shared/exchange/write-values'
import { fillMailText, fillMailTitle, type MailContents, readMailTemplate } from '#shared/forms/confirmation-mail'
import { type FormControl, isShownInMail, type TextType } from '#shared/forms/controls'
import { controlsOf, type FormPage, type FormSettings, type ReadWord, readSuccessPage } from '#shared/forms/pages'
import { isText } from '#shared/forms/stored'
import { findEmailProblem } from '#shared/forms/texts'
import { isEmailAddress } from '#shared/text/email-address'
import { frameHtml, type Letter } from '../mail/letters'
import { localeIn, translatorFor } from '../texts'

export interface Submission {
  form: ListView
  pages: readonly FormPage[]
  entry: ListEntry
  /** Whoever made the form: mails speak their language, as long as their reader has none of their own. */
  author: User
}

const maxRecipients = 20

/**
 * Nobody has entered what a field holds by itself, as its usual value or by its formula. Else whoever has set it up would
 * get everybody's answers, whatever their rights.
 */
function findEntered({ element }: FormControl, entry: ListEntry): string | undefined {
  if (!element || isEntryValueReadOnlyForElement(element)) return undefined
  const address = entry[`${element.uuid}_text`]?.trim()
  const usual = String(element.businessData?.text ?? '').trim()
  return address?.toLowerCase() === usual.toLowerCase() ? undefined : address
}

export function findRecipients({ form, pages, entry }: Submission): { owners: string[]; guests: string[] } {
  const { confirmationEmail } = form.settings as FormSettings
  const owners = [confirmationEmail ?? []]
    .flat()
    .filter(address => isText(address) && isEmailAddress(address))
    .slice(0, maxRecipients)
  const typed = controlsOf(pages).flatMap(control => {
    const isAsked = control.type === 'emailInput' && control.sendConfirmationEmail
    const address = isAsked && findEntered(control, entry)
    return address && !findEmailProblem(address, control, isEmailAddress) ? address : []
  })
  const guests = uniq(typed).slice(0, maxRecipients)
  return { owners: uniq(owners).filter(address => !guests.includes(address)), guests }
}

/** Everybody can design a form, and nobody else is answered while its texts are read. Longer ones stay as they are written. */
const maxMarkdownLength = 50_000

async function toHtml(text: string, textType: TextType | undefined): Promise<string> {
  if (textType === 'html') return text
  if (textType === 'plain' || text.length > maxMarkdownLength) return escapeForHtml(text).replace(/\n/g, '<br>')
  const { makeMarkdownParser } = await import('#shared/markdown/flavored-markdown')
  return makeMarkdownParser().render(text)
}

export async function writeConfirmation({ form, pages, entry, author }: Submission): Promise<Letter> {
  const translate = translatorFor(author)
  const yes = translate('EXCHANGE.YES')
  const no = translate('EXCHANGE.NO')
  const monthLocale = localeIn(author.settings?.language)
  const manner = {
    ...notationOf(author),
    monthLocale,
    readersLanguage: monthLocale,
    showsNumbers: true,
    betweenValues: ', ',
    yes,
    no,
  }
  const zone = author.timezone && nameZone(author.timezone, monthLocale)
  function writeAnswer({ element }: FormControl): string {
    if (!element) return ''
    const answer = makeValueWriter(element, manner)(entry)
    // A guest from elsewhere has typed the time of their own place.
    return answer && zone && entry[`${element.uuid}_hasTime`] ? `${answer} (${zone})` : answer
  }

  const settings = form.settings as FormSettings
  const success = readSuccessPage(settings.successPage, translate as ReadWord)
  const asked = controlsOf(pages).map(control => ({
    control,
    title: control.title?.trim() || control.element?.name || '',
    answer: writeAnswer(control),
  }))
  const told = asked.filter(({ control, answer }) => answer && isShownInMail(control))
  const contents: MailContents = {
    formTitle: pages[0]?.title,
    successTitle: success.title,
    successHtml: await toHtml(success.text, success.textType),
    summary: {
      plain: told.map(({ title, answer }) => `${title}: ${answer}`).join(', '),
      html: told
        .map(
          ({ title, answer }) =>
            `<p style="margin:0 0 12px"><strong>${escapeForHtml(title)}</strong><br><span style="white-space:pre-wrap">${escapeForHtml(answer)}</span></p>`,
        )
        .join('\n'),
    },
    answers: new Map(asked.map(({ title, answer }) => [title, answer])),
  }
  const template = readMailTemplate(settings.confirmationEmailTemplate)
  const html = fillMailText(await toHtml(template.text, template.textType), contents)
  const plain = told.map(({ title, answer }) => `${title}\n${answer}`)
  return {
    subject: fillMailTitle(template.title, contents) || success.title,
    text: [success.title, ...plain].join('\n\n'),
    html: frameHtml(author.settings?.language, [html]),
  }
}
