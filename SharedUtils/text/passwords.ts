import { passwordMinimumLength } from '../formats/usernames'

/** Long enough, with a letter and a digit, without blanks. Whether too many people use it only the server knows. */
export const isPasswordAllowed = (password: string): boolean =>
  password.length >= passwordMinimumLength && !/\s/.test(password) && /[a-z]/i.test(password) && /\d/.test(password)
