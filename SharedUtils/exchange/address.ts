import { isEmailAddress } from '../text/email-address'

const webAddress = /^(?:(?:https?:\/\/|mailto:|tel:)\S+|(?:[^\s./?#@:]+\.)+\p{L}{2,}(?:[/?#:]\S*)?)$/iu
/** Of a website, a person or a telephone, also as people say it, without "https://". */
export const isAddress = (text: string): boolean => webAddress.test(text) || isEmailAddress(text)
