import { proxyRefs, type Component, type MaybeRef } from 'vue'
import { defineLazyModal, type Load } from './lazy-screen'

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

interface LayerTraits {
  /** Otherwise the layer shows only while the ledger is open to its user. */
  needsLedger?: false
}

type Row<Details> = object extends Details ? [details?: Details] : [details: Details]

export const defineTab = <Screen extends Component>(screen: Screen, ...[details]: Row<Wiring<Screen>>) =>
  wire(screen, details)

export const defineLayer = <Screen extends Component>(
  load: Load<Screen>,
  ...[details]: Row<Wiring<Screen> & LayerTraits>
) => ({ needsLedger: details?.needsLedger ?? true, ...wire(defineLazyModal(load), details) })

const wire = <Screen>(screen: Screen, { props = {}, on = {} }: { props?: object; on?: object } = {}) => ({
  screen,
  props: proxyRefs(props),
  on,
})
