import { proxyRefs, type Component, type MaybeRef } from 'vue'
import { defineLazyModal, defineLazyPage, type Load } from './lazy-screen'

type HasProps<Props> = new (...details: never) => { $props: Props }

/** What Vue adds to the properties of every component. */
type Common = 'modelValue' | 'key' | 'ref' | 'ref_for' | 'ref_key' | 'class' | 'style'

/** The properties of a screen, as whoever opens it gives them. */
type Given<Screen> =
  Screen extends HasProps<infer Props>
    ? { [Key in keyof Props as Key extends `on${string}` | Common ? never : Key]: Props[Key] }
    : never

/** As a row gives them. */
type Kept<Props> = { [Key in keyof Props]: MaybeRef<Props[Key]> }

/** What the application does about what a screen says. */
type Heard<Screen> =
  Screen extends HasProps<infer Props>
    ? { [Key in keyof Props as Key extends `on${infer Event}` ? Uncapitalize<Event> : never]?: Props[Key] }
    : never

type Wiring<Screen> = { on?: Heard<Screen> } & (object extends Given<Screen>
  ? { props?: Kept<Given<Screen>> }
  : { props: Kept<Given<Screen>> })

type Row<Details> = object extends Details ? [details?: Details] : [details: Details]

export const defineTab = <Screen extends Component>(screen: Screen, ...[details]: Row<Wiring<Screen>>) =>
  wire(screen, details)

interface LayerTraits<Screen, Fixed> {
  /** Otherwise the layer shows only while the ledger is open to its user. */
  needsLedger?: false
  /**
   * A page says `back`, and begins anew in each book unless it is for all of them. Everything else is a sheet or a
   * dialog, with `v-model`.
   */
  isPage?: true | 'for all books'
  on?: Heard<Screen>
  /** What the row does not give to its screen, whoever opens the layer does. */
  props?: Fixed & { [Key in keyof Fixed]: Key extends keyof Given<Screen> ? Kept<Given<Screen>>[Key] : never }
}

/** A layer lives while it is open. What must outlast it is kept by `outlast`. */
export const defineLayer = <Screen extends Component, Fixed extends object = {}>(
  load: Load<Screen>,
  traits: LayerTraits<Screen, Fixed> = {},
) => ({
  needsLedger: traits.needsLedger ?? true,
  isPage: traits.isPage,
  ...wire(
    traits.isPage ? defineLazyPage(load, traits.isPage === 'for all books') : defineLazyModal(load),
    traits,
  ),
  /** Only its type is used. */
  fixed: undefined as unknown as keyof Fixed,
})

/** What a layer is opened with: the properties of its screen that its row does not give. */
export type DetailsOf<Layer> = Layer extends { screen: infer Screen; fixed: infer Fixed }
  ? Omit<Given<Screen>, Fixed & PropertyKey>
  : never

const wire = <Screen>(screen: Screen, { props = {}, on = {} }: { props?: object; on?: object } = {}) => ({
  screen,
  props: proxyRefs(props),
  on,
})
