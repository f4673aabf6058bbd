import { inject, onScopeDispose, provide, ref, shallowReactive, watch } from 'vue'
import type { InjectionKey, Ref } from 'vue'

/** Something that lies over the page: a dialog, or the place of one whose file is still on its way. */
export interface Layer {
  zIndex: Ref<number>
  /** The layer that it was opened in, and belongs to. */
  within?: Layer
  /** What takes the focus. A place has none. */
  panel?: Readonly<Ref<HTMLElement | null>>
  /** It waits for an answer, and nothing opens over it. */
  insists?: boolean
  /** It can't be closed now, and what lies below it can't be reached. */
  stays?: () => boolean
}

/** The page and its tab bar lie below, the notice of a new version lies above. */
const LOWEST = 40
const HIGHEST = 1000

const AROUND: InjectionKey<Layer> = Symbol('the layer around')

/** All that is open, as it is drawn: the topmost last. */
const openLayers = shallowReactive<Layer[]>([])

/** The dialogs among them. Only the topmost one answers to the keyboard and to the back button. */
export const openDialogs = () => openLayers.filter(({ panel }) => panel)

export const isOpen = (layer: Layer) => openLayers.includes(layer)

/** For the setup of a component: whatever is opened inside it belongs to its layer. */
export function createLayer(traits: Pick<Layer, 'panel' | 'insists' | 'stays'> = {}): Layer {
  const layer = { ...traits, zIndex: ref(LOWEST), within: inject(AROUND, undefined) }
  provide(AROUND, layer)
  return layer
}

/** A screen that must be loaded first takes its place when it is opened, under what is opened before it comes. */
export function keepPlace(shown: () => boolean): Layer {
  const place = createLayer()
  watch(shown, (isShown) => (isShown ? putOnTop(place) : takeAway(place)), { immediate: true })
  onScopeDispose(() => takeAway(place))
  return place
}

/** What was opened last lies on top: of everything, or of all that belongs to the same layer. */
export function putOnTop(layer: Layer) {
  const isBelow = (other: Layer) => layer.insists || (!other.insists && isPartOf(other, layer.within))
  const below = openLayers.filter(isBelow).at(-1)
  layer.zIndex.value = layer.insists ? HIGHEST : (below?.zIndex.value ?? LOWEST) + 1
  openLayers.splice(below ? openLayers.indexOf(below) + 1 : 0, 0, layer)
}

export function takeAway(layer: Layer) {
  if (isOpen(layer)) openLayers.splice(openLayers.indexOf(layer), 1)
}

/** Around everything is the page, which is no layer. */
const isPartOf = (layer: Layer | undefined, around: Layer | undefined): boolean =>
  layer === around || (layer !== undefined && isPartOf(layer.within, around))
