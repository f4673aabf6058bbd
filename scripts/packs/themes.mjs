// The colours that go with the five backgrounds. The header's are so dark that its photo may shine through them.

export const themes = {
  'chrome-record': theme({
    header: ['#14171d', '#1f232d'],
    card: ['#1b1f27', '#343b48'],
    quiet: '#ccd2dc',
    line: '#434a57',
    accent: '#d9dee7',
    tab: '#4a5263',
  }),
  'cinnabar-strata': theme({
    header: ['#3a0c08', '#51140d'],
    card: ['#4a120b', '#7d2716'],
    quiet: '#f4d6c8',
    line: '#84402f',
    accent: '#fbd08c',
    tab: '#a12d15',
  }),
  'cyanotype-herbarium': theme({
    header: ['#092149', '#0b2550'],
    card: ['#0f3067', '#1d539c'],
    quiet: '#d3e3f5',
    line: '#3f6cab',
    accent: '#cfe5fb',
    tab: '#1b539d',
  }),
  'opal-tidepool': theme({
    header: ['#042625', '#07292a'],
    card: ['#0a4143', '#12696a'],
    quiet: '#cfeae5',
    line: '#3c807f',
    accent: '#a9ebdb',
    tab: '#0b716d',
  }),
  'paper-city': theme({
    header: ['#21183e', '#2d1c3f'],
    card: ['#35224f', '#693a66'],
    quiet: '#e6d5e6',
    line: '#775377',
    accent: '#fccb80',
    tab: '#7c3d6b',
  }),
}

/**
 * Spreads two pairs and four single colours over all the keys of a theme, so a key added here
 * reaches all five backgrounds. The card pair serves both the asset card and the plain card.
 */
function theme({ header, card, quiet, line, accent, tab }) {
  // The first header colour, the darker one in each set above, also becomes the text on the
  // accent: for opal-tidepool that is #042625 on #a9ebdb.
  const [dark, light] = header
  return {
    isDark: true,
    headerBg: gradient(header),
    headerText: '#ffffff',
    headerSubText: quiet,
    accent,
    accentText: dark,
    border: line,
    chartSegBg: light,
    chartSegActive: accent,
    chartSegActiveText: dark,
    assetCardBg: gradient(card),
    assetCardText: '#ffffff',
    assetCardSubText: quiet,
    assetCardAccent: accent,
    assetCardBorder: line,
    tabActive: tab,
    cardBg: gradient(card),
  }
}

/**
 * Needs two colours, in order: at 135 degrees the first lies at the upper left, the second at the
 * lower right.
 */
function gradient([from, to]) {
  return `linear-gradient(135deg, ${from} 0%, ${to} 100%)`
}
