import { assetCardColours, headerColours, lightSkinCards } from './builtin-skins'
import { rgb } from './contrast'

/** Where the gradients reach their middle colour, in percent, and how strongly a colour shines through, up to 1. */
interface Shades {
  headerTurn?: number
  cardTurn?: number
  subText?: number
  border?: number
  chart?: number
  cardSubText?: number
}

/** Makes all colours of a built-in skin from the few that its rows give. */
export function paintSkin(id: keyof typeof headerColours, shades: Shades = {}) {
  const { headerTurn = 50, cardTurn = 50, subText = 0.85, border = 0.25, chart = 0.15 } = shades
  const [from, over, to, text, accent, accentText, tabActive] = headerColours[id]
  const common = {
    headerBg: gradient([from, over, to], headerTurn),
    headerText: text,
    accent,
    accentText,
    chartSegBg: faded(text, chart),
    chartSegActiveText: accentText,
    assetCardBg: gradient(assetCardColours[id], cardTurn),
    tabActive,
  }
  if (id === 'amber_gold' || id === 'cherry') {
    const [cardText, cardSecond, cardAccent] = lightSkinCards[id]
    return {
      ...common,
      isDark: false,
      headerSubText: faded(text, 0.8),
      border: faded(text, 0.15),
      chartSegActive: text,
      assetCardText: cardText,
      assetCardSubText: faded(cardSecond, 0.85),
      assetCardAccent: cardAccent,
      assetCardBorder: faded(cardSecond, 0.25),
    }
  }
  return {
    ...common,
    isDark: true,
    headerSubText: faded(text, subText),
    border: faded(accent, border),
    chartSegActive: accent,
    assetCardText: text,
    assetCardSubText: faded(text, shades.cardSubText ?? 0.85),
    assetCardAccent: accent,
    assetCardBorder: faded(accent, 0.25),
  }
}

/** Runs from the upper left to the lower right through three colours. */
export function gradient([from, over, to]: readonly [string, string, string], turn: number) {
  return `linear-gradient(135deg, ${from} 0%, ${over} ${turn}%, ${to} 100%)`
}

const faded = (colour: string, opacity: number) => `rgba(${[...rgb(colour), opacity].join(', ')})`
