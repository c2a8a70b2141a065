/** What a mind map gives its canvas, whatever it is stored in. */
import type { ComponentChildren } from 'preact'
import type { Observable, ObservableValue } from '#client/core'
import type { MenuItems } from '#client/ui'
import type { CardLook } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { NodeOffset } from '#shared/views/map-nodes'
import type { Sprout } from './creation-drags'
import type { NodeDrags } from './node-dragging'
import type { MapNode, Scene } from './scene'
import type { Surface } from './surface'

export interface MapHost {
  list$: Observable<List>
  scene: Scene
  surface: Surface
  drags: NodeDrags
  /** What would take the node that is being dragged. */
  target$: Observable<string | undefined>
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
  isMatch(entry: ListEntry): boolean
  canAdd$: Observable<boolean>
  add(parent: string): void
  /** Where new nodes can be pulled out of others. */
  pulling?: {
    sprout$: ObservableValue<Sprout | undefined>
    grow(parent: string, offset: NodeOffset): void
    /** As `lineOf`. */
    lineOf(sprout: Sprout): string
  }
  /** Where a box can be drawn around nodes. */
  selectBoxed?(ids: readonly string[]): void
  toggleFold(id: string): void
  getMenuItems(node: MapNode): MenuItems
  /** In the middle, where the root is no entry. */
  renderRoot?(): ComponentChildren
  /** A key that ends the title of a node. */
  endTitle(id: string, key: 'Enter' | 'Tab' | 'Sibling'): void
  pressGround(): void
}
