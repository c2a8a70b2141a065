import { type ItemStorage, type Needs, peek } from '#client/core'

export interface DraftStorageService {
  /**
   * Texts that are being written in this tab. They stay those of whoever is signed in now: the next one to sign in here
   * neither reads them nor gets what is still written then.
   */
  open(): ItemStorage
}
declare module '#client/core' {
  interface Services {
    DraftStorageService: DraftStorageService
  }
}

export const makeDraftStorageService = ({
  SessionStorageService: session,
  AuthenticationService: { currentUser$ },
}: Needs<'SessionStorageService' | 'AuthenticationService'>): DraftStorageService => ({
  open() {
    const id = peek(currentUser$)?.id
    const own = (key: string) => (id === undefined ? key : `${key}--user-${id}`)
    return {
      getItem: key => session.getItem(own(key)),
      setItem: (key, text) => session.setItem(own(key), text),
      removeItem: key => session.removeItem(own(key)),
    }
  },
})
