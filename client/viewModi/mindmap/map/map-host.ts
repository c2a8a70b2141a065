/** What a mind map gives its canvas, whatever it is stored in. */
import type { ComponentChildren } from 'preact'
import type { Observable, ObservableValue } from '#client/core'
import type { ListSelection } from '#client/lists'
import type { MenuItems } from '#client/ui'
import type { CardLook } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { Sprout } from './creation-drags'
import type { Growth } from './growth'
import type { NodeDrags } from './node-dragging'
import type { MapNode, Scene } from './scene'
import type { Surface } from './surface'

export interface MapHost {
  list$: Observable<List>
  scene: Scene
  surface: Surface
  drags: NodeDrags
  growth: Growth
  selection: ListSelection
  /** What would take the node that is being dragged. */
  target$: ObservableValue<string | undefined>
  look$: Observable<CardLook>
  /** A stored colour. */
  colorOf(node: MapNode): string
  /** In percent: how much lighter than that it is drawn. */
  lighterBy(node: MapNode): number
  /** In pixels at full size. */
  lineWidthOf(node: MapNode): number
  /** From the node to its parent, in pixels, counted from the lower left corner of its card. */
  lineOf(node: MapNode): string | undefined
  /** Lines are counted from the upper left corner instead. */
  linesBeginOnTop?: true
  /** Absent where everybody may fold. */
  canFold?(node: MapNode): boolean
  isMatch$: Observable<(entry: ListEntry) => boolean>
  canAdd$: Observable<boolean>
  /** Where new nodes can be pulled out of others. */
  pulling?: {
    sprout$: ObservableValue<Sprout | undefined>
    /** As `lineOf`. */
    lineOf(sprout: Sprout): string
  }
  /** Where a box can be drawn around nodes. */
  selectBoxed?(ids: readonly string[]): void
  toggleFold(id: string): void
  getMenuItems(node: MapNode): MenuItems
  /** In the middle, where the root is no entry. */
  renderRoot?(): ComponentChildren
}
