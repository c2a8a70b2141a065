/** Where a floating window stands, in pixels of the browser's window. */
import type { Point } from '#client/core'

interface Size {
  width: number
  height: number
}

export interface Frame extends Size {
  top: number
  left: number
}

/** At the right edge, half way down. */
export const firstFrame = (size: Size, room: Size): Frame =>
  fitted({ ...size, top: Math.round((room.height - size.height) / 2), left: room.width - size.width - 20 }, room)

export const moved = (frame: Frame, by: Point, room: Size): Frame => ({
  ...frame,
  top: Math.min(Math.max(frame.top + by.y, 0), room.height - frame.height),
  left: Math.min(Math.max(frame.left + by.x, 0), room.width - frame.width),
})

export const resized = (frame: Frame, by: Point, least: Size): Frame => ({
  ...frame,
  width: Math.max(frame.width + by.x, least.width),
  height: Math.max(frame.height + by.y, least.height),
})

/** All of it in sight. */
export const fitted = (frame: Frame, room: Size): Frame =>
  moved(
    { ...frame, width: Math.min(frame.width, room.width), height: Math.min(frame.height, room.height) },
    { x: 0, y: 0 },
    room,
  )
