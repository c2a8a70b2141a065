import { sample } from 'es-toolkit'
import { categoryColors } from '#shared/formats/colors'

/** Any of the palette. */
export const newTagColor = (): string => sample(categoryColors).colorHex
