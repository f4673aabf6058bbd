import { proxyRefs, type Component, type MaybeRef } from 'vue'
import { defineLazyModal, defineLazyPage, type Load } from './lazy-screen'

type PropsOf<Screen> = Screen extends new (...details: never) => { $props: infer Props } ? Props : never

type Given<Props> = {
  [Key in keyof Props as Key extends `on${string}` | 'modelValue' ? never : Key]: MaybeRef<Props[Key]>
}

type Heard<Props> = {
  [Key in keyof Props as Key extends `on${infer Event}` ? Uncapitalize<Event> : never]?: Props[Key]
}

/** What the application gives to a screen, and what it does about what the screen says. */
type Wiring<Screen, Props = PropsOf<Screen>> = { on?: Heard<Props> } & (object extends Given<Props>
  ? { props?: Given<Props> }
  : { props: Given<Props> })

type Asked<Props> = {
  [
    Key in keyof Props as Key extends
      `on${string}` | 'modelValue' | 'key' | 'ref' | 'ref_for' | 'ref_key' | 'class' | 'style'
      ? never
      : Key
  ]: Props[Key]
}

/** What a layer is opened with: the properties of its screen that its row does not give. */
export type DetailsOf<Layer> = Layer extends { screen: infer Screen; fixed: infer Fixed }
  ? Omit<Asked<PropsOf<Screen>>, Fixed & PropertyKey>
  : never

interface LayerTraits {
  /** Otherwise the layer shows only while the ledger is open to its user. */
  needsLedger?: false
  /**
   * It lives only while it is open, and begins anew when another book opens, unless it is there for all of them. Otherwise
   * it stays after its first opening, and keeps what was chosen in it.
   */
  isPage?: true | 'for all books'
}

type Row<Details> = object extends Details ? [details?: Details] : [details: Details]

export const defineTab = <Screen extends Component>(screen: Screen, ...[details]: Row<Wiring<Screen>>) =>
  wire(screen, details)

type HeardFrom<Screen> = Screen extends new (...details: never) => { $props: infer Props }
  ? Heard<Props>
  : never
type GivenTo<Screen> = Screen extends new (...details: never) => { $props: infer Props }
  ? Given<Props>
  : never

/** What a row does not give to its screen, whoever opens the layer does. */
export const defineLayer = <Screen extends Component, Fixed extends object = {}>(
  load: Load<Screen>,
  details: LayerTraits & { on?: HeardFrom<Screen> } & {
    props?: Fixed & { [Key in keyof Fixed]: Key extends keyof GivenTo<Screen> ? GivenTo<Screen>[Key] : never }
  } = {},
) => ({
  needsLedger: details.needsLedger ?? true,
  ...wire(
    details.isPage ? defineLazyPage(load, details.isPage === 'for all books') : defineLazyModal(load),
    details,
  ),
  /** Only its type is used. */
  fixed: undefined as unknown as keyof Fixed,
})

const wire = <Screen>(screen: Screen, { props = {}, on = {} }: { props?: object; on?: object } = {}) => ({
  screen,
  props: proxyRefs(props),
  on,
})
