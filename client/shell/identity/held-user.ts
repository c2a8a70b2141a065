/**
 * Who works on this page, and with which token.
 * Always true: the page adopts another person only through a sign-in of its own. What happens elsewhere is reported,
 * since all that is on the screen belongs to the one before.
 */
import { type Needs, ObservableValue, peek } from '#client/core'
import type { User } from '#contract/users'

export type OutsideChange = { is: 'signed-out' } | { is: 'signed-in'; user: User } | { is: 'other-user'; user: User; previous: User }

interface Surroundings extends Needs<'TavrikStore'> {
  /** Published lists are shown to everybody alike. */
  isPublicHost: boolean
  /** Signs in where the store has forgotten its token. */
  findSpareToken(): string | null
  onSignIn(user: User): void
  onOutsideChange(change: OutsideChange): void
}

export type HeldUser = ReturnType<typeof holdUser>

export function holdUser({ TavrikStore, isPublicHost, findSpareToken, onSignIn, onOutsideChange }: Surroundings) {
  const user$ = ObservableValue<User | null>(null)
  const token$ = ObservableValue(isPublicHost ? null : TavrikStore.accessToken().get())
  let pending: Promise<User | null> | undefined
  let ownOperations = 0

  function adopt(user: User | null): User | null {
    const before = peek(user$)
    user$.setValue(user)
    if (user && user.id !== before?.id) onSignIn(user)
    return user
  }

  /** The store tells of a change before it answers, so whatever it tells meanwhile is this page's doing. */
  async function asOwn<T>(operation: () => Promise<T>): Promise<T> {
    ownOperations++
    try {
      return await operation()
    } finally {
      ownOperations--
    }
  }

  async function findUser(): Promise<User | null> {
    if (TavrikStore.accessToken().get()) return TavrikStore.currentUser().load()
    const token = findSpareToken()
    return token ? TavrikStore.loginViaToken({ token }) : null
  }

  async function resolve(): Promise<User | null> {
    const user = await asOwn(findUser).catch(error => {
      // Who has only given the password of a list holds a token, and is nobody.
      if (error?.key !== 'UNAUTHENTICATED') console.error('updateCurrentUser', error)
      return null
    })
    pending = undefined
    return adopt(user)
  }

  function update(given: { user?: User | null } = {}): Promise<User | null> {
    if (isPublicHost) return Promise.resolve(null)
    const { user } = given
    if (user !== undefined) return pending ? pending.then(() => adopt(user)) : Promise.resolve(adopt(user))
    pending ??= resolve()
    return pending
  }

  TavrikStore.currentUser().subscribe(user => {
    const previous = peek(user$)
    if (isPublicHost) return
    if (ownOperations || previous?.id === user.id) void update({ user })
    else onOutsideChange(previous ? { is: 'other-user', user, previous } : { is: 'signed-in', user })
  })
  TavrikStore.accessToken().subscribe(token => {
    // A store that takes over says only that something may have changed.
    if (token === undefined) return
    token$.setValue(token)
    if (!token && peek(user$) && !ownOperations) onOutsideChange({ is: 'signed-out' })
  })

  return {
    user$: user$.readOnly(),
    token$: token$.readOnly(),
    update,
    asOwn,
    isChanging: () => ownOperations > 0,
    async signIn(operation: () => Promise<User>): Promise<User> {
      const user = await asOwn(operation)
      // The store tells nothing of somebody whom it knew already.
      if (peek(user$)?.id !== user.id) await update({ user })
      return user
    },
  }
}
