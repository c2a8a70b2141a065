/**
 * The page starts in three steps: see areas.ts. Texts and icons come with the first step that shows them, which is the last
 * one for everything that nobody names here.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

const root = join(import.meta.dirname, '../../..')

/** What is renamed would come later without a word. @param {string} path */
function check(path) {
  if (!['', '.ts', '.tsx'].some(end => existsSync(join(root, path + end))))
    throw new Error(`${path} is gone, which client/shell/loading/steps.mjs names`)
}

/** @param {string[]} names : of files in localization/ */
function textsOf(...names) {
  for (const name of names) check(`localization/en/${name}.json`)
  return new Set(names.map(name => `${name}.json`))
}

/** All sources there but dialogs and examples. @param {string[]} paths : of folders and files */
function sourcesOf(...paths) {
  paths.forEach(check)
  return new RegExp(`^(${paths.join('|').replaceAll('/', '.')})\\b(?!.*\\.(sample|dialog|test)\\.tsx?$)`)
}

/** As `sourcesOf`, without the menu that nobody has before signing in. @param {string[]} paths */
function screensOf(...paths) {
  const sources = sourcesOf(...paths)
  return new RegExp(`^(?!client.account.account-menu)(?=.*(\\.tsx|/providers\\.ts)$)${sources.source.slice(1)}`)
}

export const entrance = {
  /** What the account screens need, and what can go wrong there. */
  texts: textsOf(
    ...['account', 'core', 'model.errors', 'ui', 'ui.confirm', 'ui.dialog', 'ui.select', 'ui.toast'],
    ...['shell', 'shell.errors', 'shell.identity', 'shell.routes', 'shell.updates'],
  ),
  /**
   * The sources whose icons it has. With those of a guest's form: else each icon there would be fetched alone. Only screens:
   * in other code words such as "key" and "function" are no icons, and each drawing is read by all who sign in.
   */
  sources: screensOf(
    ...['client/account/providers.ts', 'client/forms/controls/captcha', 'client/forms/controls/question'],
    ...['client/account', 'client/shell/errors', 'client/shell/language', 'client/shell/page', 'client/shell/routes'],
    ...['action-sheet', 'button', 'confirm', 'dialog', 'field', 'input', 'load', 'marks', 'select', 'toast'].map(
      folder => `client/ui/${folder}`,
    ),
  ),
}
export const home = {
  texts: textsOf('changes', 'home', 'navigation', 'shell.apps', 'ui.questions'),
  /**
   * The sources whose icons it has, and those of other files' texts that they name. What went wrong without a connection is
   * told as soon as the page opens.
   */
  sources: sourcesOf(
    ...['client/home', 'client/navigation', 'client/organizations', 'client/lists/buttons'],
    ...['client/account/account-menu', 'client/shell/configuration/install-app-banner'],
    ...['client/shell/errors', 'client/shell/identity', 'client/shell/routes', 'client/shell/updates'],
    ...['client/ui/drag', 'client/ui/image/default-icons'],
  ),
}

/** Screens that people may see before the areas are there, with the files of their texts. @type {Record<string, string>} */
export const screens = { form: 'forms.run.json', account: 'account.screens.json', desktop: 'desktop.json' }
