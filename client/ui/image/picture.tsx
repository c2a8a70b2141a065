import './picture.css'
import type { ComponentChild } from 'preact'
import { giveWay } from '../marks/people'

interface PictureProps {
  src: string
  alt: string
  height?: number
  /** One element, which stands for a picture that can't be had, as of a damaged file. */
  children: ComponentChild
}

/** A small picture of a stored file. */
export const Picture = ({ src, alt, height, children }: PictureProps) => (
  <>
    <img
      key={src}
      class="ui-picture"
      src={src}
      alt={alt}
      height={height}
      loading="lazy"
      decoding="async"
      onError={giveWay}
    />
    {children}
  </>
)
