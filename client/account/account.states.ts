import { defineStates } from '#client/shell'
import { accountStates } from '#contract/accounts'

export default defineStates(accountStates, {
  login: { view: () => import('./login-page').then(file => file.LoginPage), resolve: { target: ({ params }) => params } },
  register: { view: () => import('./register-page').then(file => file.RegisterPage), resolve: { given: ({ params }) => params } },
  verifyEmail: { view: () => import('./verify-page').then(file => file.VerifyPage), resolve: { given: ({ params }) => params } },
  passwordresetInit: { view: () => import('./forgotten-page').then(file => file.ForgottenPage) },
  passwordresetFinish: { view: () => import('./new-password-page').then(file => file.NewPasswordPage), resolve: { given: ({ params }) => params } },
})
