import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, createRouter, module, setTexts } from '#client/core'
import texts from '#localization/en/account.json'
import screenTexts from '#localization/en/account.screens.json'
import uiTexts from '#localization/en/ui.json'
import { TavrikError } from '#shared/errors/errors'
import addresses from '../core/addresses/tavgular.module'
import { drawn, pageServices, show } from '../core/testing'
import { authenticationNeeds, makeAuthenticationService } from '../shell/identity/authentication-service'
import { LoginPage } from './login-page'
import { RegisterPage } from './register-page'
import { registeredHereKey } from './say-error'

/** The pages for those who are not signed in. */
function openOutside() {
  const router = createRouter('hash')
  for (const [name, url] of Object.entries({ index: '/', list: '/c/:listShortId', login: '/login?code&email' }))
    router.stateRegistry.register({ name, url })
  const application = pageServices()
    .provide('TavrikRouter', router)
    .provide('DesktopShell', {})
    .provide('TavrikUiDialogService', { getDockSettingsForKey: () => ({ dockMode: 'none' }) } as never)
    .provide('TavrikLanguageService', { getSelectedLanguage: () => ({ name: 'English' }) } as never)
    .provide('globals', { appType: 'base', serverUrl: location.origin, signInProviders: [] } as never)
    .provide('appConfig', { get: () => false } as never)
  application.add([addresses])
  return { application, router }
}

/** An account with a second factor, as the server treats it. */
function openLogin(nextState?: string) {
  setTexts({ ...uiTexts, ...texts })
  const attempts: object[] = []
  const login = async ({ password, token }: { password: string; token?: string }) => {
    attempts.push({ password, token })
    if (password !== 'right') throw new TavrikError('PASSWORD_MISMATCH')
    if (!token) throw new TavrikError('TWO_FA_NO_TOKEN')
    return { id: 1, settings: { language: 'en' } }
  }
  const nobody = () => ({ get: () => null, subscribe: () => {} })
  const { application, router } = openOutside()
  application
    .provide('TavrikStore', { login, accessToken: nobody, currentUser: nobody } as never)
    .provide('TavrikHistoryService', { getLastState: () => undefined } as never)
    .provide('ToastService', {} as never)
  application.add([module('test').factory('AuthenticationService', authenticationNeeds, makeAuthenticationService)])
  const scope = applicationScope(application)
  const page = show(<LoginPage given={{ nextState }} />, scope)
  const fields = () => [...page.querySelectorAll('input')]
  const type = async (...values: string[]) => {
    for (const [index, value] of values.entries()) await userEvent.fill(fields()[index] as Element, value)
    await userEvent.keyboard('{Enter}')
    await drawn()
  }
  return { page, attempts, router, type, fields }
}

test('a wrong password keeps what was typed and says what to do; the second factor is asked for by itself', async () => {
  const { page, type, fields, attempts, router } = openLogin('/c/x7')
  await type('mara', 'wrong')
  expect(page.querySelector('[role=alert]')?.textContent).toContain(texts['ACCOUNT.ERRORS.WRONG_PASSWORD'])
  expect(fields().map(({ value }) => value)).toEqual(['mara', 'wrong'])
  await type('mara', 'right')
  expect(page.querySelector('h1')?.textContent).toBe(texts['ACCOUNT.CODE.TITLE'])
  await type('123456')
  expect(attempts.at(-1)).toEqual({ password: 'right', token: '123456' })
  await expect.poll(() => [router.globals.current.name, router.globals.params.listShortId]).toEqual(['list', 'x7'])
})

test('whoever registered in this tab hears why the password does not hold, and nobody hears it of another address', async () => {
  sessionStorage.setItem(registeredHereKey, 'anja@example.org')
  onTestFinished(() => sessionStorage.removeItem(registeredHereKey))
  const { page, type } = openLogin()
  const said = () => page.querySelector('[role=alert]')?.textContent
  await type('jonas@example.org', 'wrong')
  expect(said()).toContain(texts['ACCOUNT.ERRORS.WRONG_PASSWORD'])
  await type('Anja@example.org', 'wrong')
  expect(said()).toContain(texts['ACCOUNT.ERRORS.CONFIRMED_ELSEWHERE'])
})

test.each([
  'https://elsewhere.example/c/x7',
  '//elsewhere.example/c/x7',
  '/\\elsewhere.example',
  '/nowhere',
  '/login?code=used',
])('signing in never leads to %s', async nextState => {
  const { type, router } = openLogin(nextState)
  await type('mara', 'right')
  await type('123456')
  await expect.poll(() => router.globals.current.name).toBe('index')
})

test('an invited person only chooses a password, and hears of their account though the connection breaks after it', async () => {
  setTexts({ ...uiTexts, ...texts, ...screenTexts })
  const success = vi.fn()
  const register = vi.fn(async () => ({ emails: [{ email: 'adel@example.org', isVerified: true }] }))
  const authentication = {
    isRegistered: () => false,
    getTimezone: () => 'Europe/Berlin',
    register,
    login: () => Promise.reject(new TypeError('Failed to fetch')),
  }
  const { application, router } = openOutside()
  application.provide('AuthenticationService', authentication as never).provide('ToastService', { success } as never)
  const given = { fullname: 'Adel Haddad', email: 'adel@example.org', verify: 'v', hash: 'h', timestamp: '1' }
  const page = show(<RegisterPage given={given} />, applicationScope(application))
  await expect.poll(() => document.activeElement).toBe(page.querySelector('input[type=password]'))
  await userEvent.keyboard('Camion-bleu-7{Enter}')
  await expect.poll(() => register.mock.lastCall).toMatchObject([{ fullname: 'Adel Haddad', verify: 'v' }])
  await expect.poll(() => router.globals.current.name).toBe('login')
  expect(success).toHaveBeenCalledExactlyOnceWith(screenTexts['ACCOUNT.REGISTER.CREATED'])
})
