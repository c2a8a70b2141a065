import { isSafeAddress } from '#client/core'

const picture = /^data:image\/(png|jpe?g|gif|webp|avif)[;,]/i

/** Of a picture that a peer has written into a document. */
export const isPictureAddress = (address: string): boolean => picture.test(address) || isSafeAddress(address)
