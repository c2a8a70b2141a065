/** What administrators see and decide: members and groups of an organization, its places, its rules. Opened by names. */
import type texts from '#localization/en/organization.admin.json'

declare module '#client/core' {
  interface Texts extends AdministrationTexts {}
}
type AdministrationTexts = typeof texts
