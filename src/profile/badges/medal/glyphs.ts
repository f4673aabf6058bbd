// Drawn on 100 by 100, as SVG. `gold` stands for the metal of the medal that bears the drawing.

export const GLYPHS = {
  galaxy: `
    <path d="M24 66Q48 82 74 62" fill="none" stroke="gold" stroke-width="2.4" stroke-linecap="round"/>
    <g transform="rotate(-22 50 48)">
      <ellipse cx="50" cy="48" rx="25" ry="9" fill="none" stroke="gold" stroke-width="2.6"/>
      <ellipse cx="50" cy="48" rx="21" ry="6" fill="none" stroke="#38BDF8" stroke-width="1.2"/>
    </g>
    <circle cx="50" cy="48" r="12.5" fill="gold"/>
    <g transform="rotate(-22 50 48)">
      <path d="M25 48A25 9 0 0 0 75 48" fill="none" stroke="gold" stroke-width="2.6"/>
      <path d="M29 48A21 6 0 0 0 71 48" fill="none" stroke="#38BDF8" stroke-width="1.2"/>
    </g>
    <path d="M42.5 45Q44 40.5 48 39.2" fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round"/>
    <circle cx="33" cy="30" r="1.8" fill="#fff"/>
    <circle cx="66" cy="27" r="2" fill="#FDE047"/>
    <circle cx="71" cy="68" r="1.7" fill="#7DD3FC"/>`,
  supernova: `
    <ellipse cx="50" cy="50" rx="24" ry="7.5" transform="rotate(-30 50 50)" fill="none" stroke="#FDE047" stroke-width="1.8"/>
    <ellipse cx="50" cy="50" rx="24" ry="7.5" transform="rotate(30 50 50)" fill="none" stroke="#38BDF8" stroke-width="1.8"/>
    <circle cx="50" cy="50" r="12" fill="gold"/>
    <circle cx="50" cy="50" r="6" fill="#FEF9C3"/>
    <path d="M50 22L52 48L78 50L52 52L50 78L48 52L22 50L48 48Z" fill="#FEF9C3" opacity=".85"/>`,
  sprout: `
    <circle cx="50" cy="48" r="23" fill="#FDE047" opacity=".14"/>
    <circle cx="50" cy="48" r="23" fill="none" stroke="#FEF08A" stroke-width=".7" opacity=".55"/>
    <path d="M27 69Q38 61 50 61T73 69Q62 78 50 78T27 69Z" fill="#064E3B"/>
    <path d="M27 69Q38 78 50 78T73 69" fill="none" stroke="gold" stroke-width="1.8" stroke-linecap="round"/>
    <path d="M50 65C50.6 57 50 51 50.4 42" fill="none" stroke="gold" stroke-width="3.2" stroke-linecap="round"/>
    <path d="M49.6 57C38 59 27.5 52 25 38.5C38 36.5 48.5 44.5 49.6 57Z" fill="#34D399" stroke="#FEF08A" stroke-width="1.2" stroke-linejoin="round"/>
    <path d="M46.5 54C41 49.5 35.5 45 30 42" fill="none" stroke="#047857" stroke-width="1.1" stroke-linecap="round"/>
    <path d="M50.6 50.5C50.5 37.5 60 28 75 28.5C75.5 42.5 65 51.8 50.6 50.5Z" fill="#A7F3D0" stroke="#FEF08A" stroke-width="1.2" stroke-linejoin="round"/>
    <path d="M54 47.5C59.5 42 65 37 70.5 33" fill="none" stroke="#10B981" stroke-width="1.1" stroke-linecap="round"/>
    <circle cx="48.6" cy="40" r="2.9" fill="#FEF9C3"/>
    <path d="M47 24.5Q48 29.5 53 30.5Q48 31.5 47 36.5Q46 31.5 41 30.5Q46 29.5 47 24.5Z" fill="#fff"/>`,
  lightning: `
    <circle cx="50" cy="50" r="20" fill="#38BDF8" opacity=".2"/>
    <circle cx="50" cy="50" r="20" fill="none" stroke="#BAE6FD" stroke-width=".9" stroke-dasharray="3 2.2" opacity=".8"/>
    <path d="M57 22L32 54.5H47L42 79L68.5 44.5H52.5L57 22Z" fill="gold" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M54.3 27.5L36 52.3H42.5L51.5 38Z" fill="#FFFBEB" opacity=".75"/>`,
  flame: `
    <path d="M51 19.5C53 31 65.5 37 68.5 51.5C71.5 67 62 78.5 50 78.5C38 78.5 28.8 68.5 31.5 54.5C33 46.5 38 42 38.6 33C44 36 46.8 40.5 47.4 45C51.4 38.5 52.8 29.5 51 19.5Z" fill="gold" stroke="#FEF08A" stroke-width="1.4" stroke-linejoin="round"/>
    <path d="M52.2 42.5C54.5 50 61.4 53.6 61.4 62.4C61.4 70.4 56 75.2 50 75.2C43.8 75.2 38.4 70.6 38.8 62.8C39.1 57.2 42.8 54.4 43.6 49.4C46.4 51.4 47.7 53.8 48.1 56.4C50.7 52.4 52.5 48.4 52.2 42.5Z" fill="#DC2626"/>
    <path d="M50.8 57.5C52.4 62 55.8 63.6 55.8 67.8C55.8 71.6 53.3 73.6 50 73.6C46.7 73.6 44.2 71.6 44.2 68C44.2 64 49.2 62.4 50.8 57.5Z" fill="#FEF9C3"/>
    <circle cx="31" cy="38" r="1.7" fill="#FEF08A"/>
    <circle cx="66.5" cy="32.5" r="2.1" fill="#FEF08A"/>`,
  diamond: `
    <path d="M50 21Q54.6 45.4 79 50Q54.6 54.6 50 79Q45.4 54.6 21 50Q45.4 45.4 50 21Z" fill="#FDE047" opacity="0.22"/>
    <path d="M37 31H63L76 45.5L50 76L24 45.5Z" fill="#7E22CE"/>
    <path d="M37 31L24 45.5H40Z" fill="#C4B5FD"/>
    <path d="M37 31H50L40 45.5Z" fill="#EDE9FE"/>
    <path d="M50 31L60 45.5H40Z" fill="#DDD6FE"/>
    <path d="M50 31H63L60 45.5Z" fill="#C4B5FD"/>
    <path d="M63 31L76 45.5H60Z" fill="#A78BFA"/>
    <path d="M24 45.5H40L50 76Z" fill="#A855F7"/>
    <path d="M40 45.5H60L50 76Z" fill="#C084FC"/>
    <path d="M60 45.5H76L50 76Z" fill="#7E22CE"/>
    <path d="M24 45.5H76" stroke="#FEF9C3" stroke-width="1.1"/>
    <path d="M37 31H63L76 45.5L50 76L24 45.5Z" fill="none" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <path d="M33 23Q34 28 39 29Q34 30 33 35Q32 30 27 29Q32 28 33 23Z" fill="#fff"/>
    <path d="M71 56.4Q71.7 60.3 75.6 61Q71.7 61.7 71 65.6Q70.3 61.7 66.4 61Q70.3 60.3 71 56.4Z" fill="#FDE047"/>`,
  mountain: `
    <circle cx="50" cy="33.5" r="13.6" fill="none" stroke="#FDE047" stroke-width="1" stroke-dasharray="2.4 2"/>
    <circle cx="50" cy="33.5" r="11" fill="gold"/>
    <path d="M21 69L35 47L49 69Z" fill="#4338CA"/>
    <path d="M35 47L21 69H35Z" fill="#818CF8"/>
    <path d="M51 69L66 45L79 69Z" fill="#3730A3"/>
    <path d="M66 45L51 69H66Z" fill="#818CF8"/>
    <path d="M29 70L50 35L71 70Z" fill="#3730A3"/>
    <path d="M50 35L29 70H50Z" fill="#A5B4FC"/>
    <path d="M50 35L58.4 49L54 46.8L50 51L45.6 46.8L41.6 49Z" fill="#fff"/>
    <path d="M29 70L50 35L71 70" fill="none" stroke="gold" stroke-width="1.4" stroke-linejoin="round"/>
    <path d="M22 69.5Q29 66.5 36 69.5T50 69.5T64 69.5T78 69.5L72 76Q50 81 28 76Z" fill="gold"/>`,
  shield: `
    <path d="M50 20.5Q60 27.5 72.5 28.5V49C72.5 63.5 63 73 50 79.5C37 73 27.5 63.5 27.5 49V28.5Q40 27.5 50 20.5Z" fill="gold" stroke="#fff" stroke-width="1.5" stroke-linejoin="round"/>
    <path d="M50 26.5Q58.5 32 67.5 33V49C67.5 60.5 60 68.3 50 73.8C40 68.3 32.5 60.5 32.5 49V33Q41.5 32 50 26.5Z" fill="#1E293B"/>
    <path d="M50 26.5Q58.5 32 67.5 33V49C67.5 60.5 60 68.3 50 73.8Z" fill="#475569"/>
    <rect x="47.5" y="37" width="5" height="24" rx="1" fill="gold"/>
    <rect x="40" y="44" width="20" height="5" rx="1" fill="gold"/>
    <circle cx="50" cy="46.5" r="3.2" fill="#DC2626" stroke="#FEF08A" stroke-width=".8"/>`,
  crown: `
    <path d="M31 60Q34 41 50 40Q66 41 69 60Z" fill="#B91C1C"/>
    <path d="M29 62L23.5 36.5L38.2 47.5L50 28.5L61.8 47.5L76.5 36.5L71 62Z" fill="gold" stroke="#fff" stroke-width="1.5" stroke-linejoin="round"/>
    <rect x="28" y="63.5" width="44" height="7" rx="2" fill="gold" stroke="#fff" stroke-width="1"/>
    <circle cx="50" cy="67" r="2.6" fill="#DC2626"/>
    <circle cx="37.5" cy="67" r="2" fill="#38BDF8"/>
    <circle cx="62.5" cy="67" r="2" fill="#38BDF8"/>
    <circle cx="50" cy="27" r="3.6" fill="#fff"/>
    <circle cx="23.5" cy="35.5" r="3" fill="#FEF9C3"/>
    <circle cx="76.5" cy="35.5" r="3" fill="#FEF9C3"/>`,
  hourglass: `
    <path d="M37 29H63C63 42 53 45.5 53 50C53 54.5 63 58 63 71H37C37 58 47 54.5 47 50C47 45.5 37 42 37 29Z" fill="#FEFCE8" opacity=".92"/>
    <path d="M40 38H60C58.4 43.6 52.6 45.8 50 49.6C47.4 45.8 41.6 43.6 40 38Z" fill="#F59E0B"/>
    <path d="M39 70.5C40.6 64.5 45.6 62 50 58.6C54.4 62 59.4 64.5 61 70.5Z" fill="#D97706"/>
    <path d="M37 29H63C63 42 53 45.5 53 50C53 54.5 63 58 63 71H37C37 58 47 54.5 47 50C47 45.5 37 42 37 29Z" fill="none" stroke="#FEF08A" stroke-width="1.5"/>
    <circle cx="50" cy="52.4" r="1.4" fill="#FEF9C3"/>
    <rect x="34" y="24.5" width="32" height="5" rx="2.2" fill="gold"/>
    <rect x="34" y="70.5" width="32" height="5" rx="2.2" fill="gold"/>`,
  flag: `
    <path d="M36 26V77" stroke="gold" stroke-width="3.4" stroke-linecap="round"/>
    <path d="M37.5 28.5H73L65.5 40.5L73 52.5H37.5Z" fill="#DC2626" stroke="gold" stroke-width="1.8" stroke-linejoin="round"/>
    <path d="M50 33.4L52 38.1L57 38.5L53.2 41.8L54.3 46.8L50 44.1L45.7 46.8L46.8 41.8L43 38.5L48 38.1Z" fill="#FEF08A"/>
    <circle cx="36" cy="24" r="3.4" fill="#FEF08A"/>
    <path d="M27 77H45" stroke="gold" stroke-width="3" stroke-linecap="round"/>`,
  droplet: `
    <path d="M50 21C57 33 68 43.5 68 57A18 18 0 0 1 32 57C32 43.5 43 33 50 21Z" fill="#0284C7"/>
    <path d="M50 21C57 33 68 43.5 68 57A18 18 0 0 1 50 75Z" fill="#38BDF8"/>
    <path d="M50 21C57 33 68 43.5 68 57A18 18 0 0 1 32 57C32 43.5 43 33 50 21Z" fill="none" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <path d="M39.5 58Q39.5 50 45.5 42" fill="none" stroke="#fff" stroke-width="3" stroke-linecap="round"/>
    <circle cx="47" cy="68" r="1.9" fill="#fff"/>`,
  book: `
    <path d="M22 36Q36 31 50 37Q64 31 78 36V70Q64 66 50 71Q36 66 22 70Z" fill="#78350F"/>
    <path d="M26 33.5Q38 29.5 50 35.5V67Q38 61.8 26 65.5Z" fill="#FFFBEB"/>
    <path d="M74 33.5Q62 29.5 50 35.5V67Q62 61.8 74 65.5Z" fill="#FDE68A"/>
    <path d="M50 35.5V70" stroke="#92400E" stroke-width="2"/>
    <path d="M30 41.5Q38 39.5 46 42.5M30 48Q38 46 46 49M30 54.5Q38 52.5 46 55.5M54 42.5Q62 39.5 70 41.5M54 49Q62 46 70 48" fill="none" stroke="#B45309" stroke-width="1.5" stroke-linecap="round"/>
    <path d="M52.5 66V78L55.8 75L59 78V65Z" fill="#DC2626"/>
    <path d="M50 19.5Q51 24.5 56 25.5Q51 26.5 50 31.5Q49 26.5 44 25.5Q49 24.5 50 19.5Z" fill="#FEF08A"/>`,
  coin_pile: `
    <path d="M21.5 39V45C21.5 49 28 52 35.5 52S49.5 49 49.5 45V39" fill="#B45309" stroke="#FEF08A" stroke-width="1"/>
    <ellipse cx="35.5" cy="39" rx="14" ry="6.6" fill="#F59E0B" stroke="#FEF08A" stroke-width="1.2"/>
    <path d="M50.5 41V47C50.5 51 57 54 64.5 54S78.5 51 78.5 47V41" fill="#451A03" stroke="#FCD34D" stroke-width="1"/>
    <ellipse cx="64.5" cy="41" rx="14" ry="6.6" fill="#92400E" stroke="#FCD34D" stroke-width="1.2"/>
    <circle cx="50" cy="59" r="16" fill="gold" stroke="#FFFBEB" stroke-width="1.8"/>
    <circle cx="50" cy="59" r="11.2" fill="none" stroke="#92400E" stroke-width="1.2"/>
    <circle cx="50" cy="59" r="8" fill="gold"/>
    <rect x="47" y="56" width="6" height="6" rx="1" fill="#78350F"/>
    <path d="M69 21Q70.1 26.9 76 28Q70.1 29.1 69 35Q67.9 29.1 62 28Q67.9 26.9 69 21Z" fill="#fff"/>`,
  gear_chip: `
    <path d="M39.5 25V75M25 39.5H75M46.5 25V75M25 46.5H75M53.5 25V75M25 53.5H75M60.5 25V75M25 60.5H75" stroke="gold" stroke-width="2.8" stroke-linecap="round"/>
    <path d="M38 31H62L69 38V62L62 69H38L31 62V38Z" fill="#1E293B" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <rect x="39" y="39" width="22" height="22" rx="2" fill="#2563EB"/>
    <path d="M50 41L59 50L50 59L41 50Z" fill="gold" stroke="#fff" stroke-width="1.2" stroke-linejoin="round"/>
    <circle cx="50" cy="50" r="2.2" fill="#fff"/>`,
  chest: `
    <path d="M29 49V43C29 33 37 28 50 28S71 33 71 43V49Z" fill="gold" stroke="#FEF08A" stroke-width="1.4" stroke-linejoin="round"/>
    <path d="M38 30.5V49M62 30.5V49" stroke="#92400E" stroke-width="1.6"/>
    <rect x="30" y="50" width="40" height="22" rx="2.5" fill="#78350F" stroke="#FEF08A" stroke-width="1.4"/>
    <path d="M38 51V71M62 51V71" stroke="#B45309" stroke-width="2.4"/>
    <rect x="44.5" y="45" width="11" height="13" rx="2.4" fill="gold" stroke="#78350F" stroke-width="1"/>
    <circle cx="50" cy="50" r="1.9" fill="#451A03"/>
    <path d="M50 50.5V54.5" stroke="#451A03" stroke-width="1.7" stroke-linecap="round"/>
    <circle cx="43.5" cy="37" r="2.8" fill="#DC2626" stroke="#FEF08A" stroke-width=".8"/>
    <circle cx="56.5" cy="37" r="2.8" fill="#38BDF8" stroke="#FEF08A" stroke-width=".8"/>`,
  croissant: `
    <path d="M22 62C21 43 33 31 50 31S79 43 78 62C78 66.5 72.5 67.5 70 63.5C66 56.5 59 53 50 53S34 56.5 30 63.5C27.5 67.5 22 66.5 22 62Z" fill="gold" stroke="#92400E" stroke-width="1.8" stroke-linejoin="round"/>
    <path d="M36.5 34.3L40.5 54.8C46.5 52.5 53.5 52.5 59.5 54.8L63.5 34.3C55 30 45 30 36.5 34.3Z" fill="#F59E0B"/>
    <path d="M43.5 32L45.5 53.3Q50 52.6 54.5 53.3L56.5 32Q50 30.2 43.5 32Z" fill="#FFFBEB" opacity=".9"/>
    <path d="M25.5 50L34.5 58.5M74.5 50L65.5 58.5M36.5 34.3L40.5 54.8M63.5 34.3L59.5 54.8" stroke="#92400E" stroke-width="1.5" stroke-linecap="round"/>`,
  moon: `
    <path d="M56 23A27.5 27.5 0 1 0 66 71.5A29 29 0 0 1 56 23Z" fill="gold" stroke="#fff" stroke-width="1.5" stroke-linejoin="round"/>
    <path d="M65.5 34L67.6 39.1L73.1 39.5L68.9 43.1L70.2 48.5L65.5 45.6L60.8 48.5L62.1 43.1L57.9 39.5L63.4 39.1Z" fill="#FEF08A"/>
    <path d="M72 52.6Q72.9 57.1 77.4 58Q72.9 58.9 72 63.4Q71.1 58.9 66.6 58Q71.1 57.1 72 52.6Z" fill="#fff"/>
    <circle cx="61.5" cy="62" r="1.5" fill="#fff"/>`,
  boba: `
    <path d="M56 37L62 20.5" stroke="#DC2626" stroke-width="4" stroke-linecap="round"/>
    <path d="M33 37H67L62.5 76H37.5Z" fill="#FFFBEB" stroke="#92400E" stroke-width="1.8" stroke-linejoin="round"/>
    <path d="M35.3 50H64.7L61.8 74.3H38.2Z" fill="#FDE68A"/>
    <path d="M30.5 37H69.5" stroke="#92400E" stroke-width="3.4" stroke-linecap="round"/>
    <circle cx="43" cy="69.3" r="3.4" fill="#451A03"/>
    <circle cx="50.4" cy="65.5" r="3.4" fill="#451A03"/>
    <circle cx="57" cy="69.7" r="3.4" fill="#451A03"/>`,
  hotpot: `
    <path d="M24 48H76C76 63 67 74 50 74S24 63 24 48Z" fill="#DC2626" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <path d="M21 48H79" stroke="gold" stroke-width="3.4" stroke-linecap="round"/>
    <path d="M43 48L45 32H55L57 48Z" fill="gold"/>
    <path d="M45 32H55" stroke="#92400E" stroke-width="1.6"/>
    <path d="M33 42Q30 37.5 33 33.5T33 25.5M50 28Q47.5 25 50 22T50 19M67 42Q64 37.5 67 33.5T67 25.5" fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round"/>
    <circle cx="50" cy="61" r="3.6" fill="#FEF08A"/>`,
  coffee: `
    <path d="M64 44H69.5A8.5 8.5 0 0 1 69.5 61H62.5" fill="none" stroke="#F59E0B" stroke-width="4"/>
    <path d="M30 41H65V56C65 65.5 58 70 47.5 70S30 65.5 30 56Z" fill="#fff" stroke="#F59E0B" stroke-width="1.6" stroke-linejoin="round"/>
    <ellipse cx="47.5" cy="41.8" rx="17.4" ry="4.6" fill="#451A03" stroke="#F59E0B" stroke-width="1.4"/>
    <path d="M41 42.2Q45 39.6 48 42T54 41.6" fill="none" stroke="#FEF3C7" stroke-width="1.5" stroke-linecap="round"/>
    <path d="M28 75H67" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>
    <path d="M42 34Q39 30 42 26.5T42 20.5M53 34Q50 30 53 26.5T53 20.5" fill="none" stroke="#FEF9C3" stroke-width="2" stroke-linecap="round"/>`,
  carrot: `
    <path d="M50 41C45 32 39.5 29 35.5 29.5C38.5 33.5 42 39 46 42.5M50 41C49.5 31 50 25 52.5 21C56 26 55.5 34 53 41.5M50 41C56 33 62 30 67 31.5C63.5 34.5 59 39.5 55 43" fill="#22C55E" stroke="#15803D" stroke-width="1.2" stroke-linejoin="round"/>
    <path d="M36.5 45C40 39.5 60 39.5 63.5 45C65 53 56 70 50 79C44 70 35 53 36.5 45Z" fill="#F97316" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <path d="M39.5 52.5Q45 55.5 49.5 54.5M58.5 60Q54 63 50 62.5" fill="none" stroke="#C2410C" stroke-width="2" stroke-linecap="round"/>`,
  feast: `
    <path d="M28 62C28 47 37 37 50 37S72 47 72 62Z" fill="#E2E8F0" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <path d="M34.5 58Q35.5 47.5 44 43.5" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>
    <circle cx="50" cy="33" r="3.9" fill="gold" stroke="#fff" stroke-width="1"/>
    <rect x="28" y="64" width="44" height="5" rx="2.5" fill="gold"/>`,
  train: `
    <path d="M35 71L29 78M65 71L71 78M28 77.5H72" stroke="#64748B" stroke-width="2.6" stroke-linecap="round"/>
    <path d="M32 36C32 27 39 23.5 50 23.5S68 27 68 36V64C68 69 65 71.5 61 71.5H39C35 71.5 32 69 32 64Z" fill="#fff" stroke="#0284C7" stroke-width="2.2"/>
    <path d="M37 37C37 33.5 39 32 42 32H58C61 32 63 33.5 63 37V50H37Z" fill="#0284C7"/>
    <path d="M40.5 47L47.5 35.5" stroke="#BAE6FD" stroke-width="2.2" stroke-linecap="round"/>
    <circle cx="40.5" cy="61" r="3.4" fill="#FACC15"/>
    <circle cx="59.5" cy="61" r="3.4" fill="#FACC15"/>
    <path d="M46.5 61H53.5" stroke="#94A3B8" stroke-width="2" stroke-linecap="round"/>`,
  taxi: `
    <rect x="41.5" y="25" width="17" height="8.5" rx="2" fill="#DC2626" stroke="#FEF08A" stroke-width="1"/>
    <path d="M29 67H39V73.5H29ZM61 67H71V73.5H61Z" fill="#1E293B"/>
    <path d="M33 49L37.5 36.5C38 35 39 34 41 34H59C61 34 62 35 62.5 36.5L67 49C72 50.5 74.5 53 74.5 57V69H25.5V57C25.5 53 28 50.5 33 49Z" fill="gold" stroke="#92400E" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M37 48.5L40.5 38.5H59.5L63 48.5Z" fill="#1E293B"/>
    <circle cx="34.5" cy="58.5" r="4" fill="#fff"/>
    <circle cx="65.5" cy="58.5" r="4" fill="#fff"/>
    <path d="M43.5 60.5H56.5" stroke="#92400E" stroke-width="2.4" stroke-linecap="round"/>`,
  airplane: `
    <path d="M50 19C53.4 21 54.8 26.4 54.8 32V42.5L78 57.5V63L54.8 56V67.5L62.5 73.5V77.5L50 74.8L37.5 77.5V73.5L45.2 67.5V56L22 63V57.5L45.2 42.5V32C45.2 26.4 46.6 21 50 19Z" fill="#fff" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <path d="M50 19C53.4 21 54.8 26.4 54.8 32V42.5L78 57.5V63L54.8 56V67.5L62.5 73.5V77.5L50 74.8Z" fill="#CBD5E1" opacity=".55"/>
    <path d="M46.9 29.4Q50 26.4 53.1 29.4L52.4 32Q50 30.6 47.6 32Z" fill="#0284C7"/>`,
  globe: `
    <circle cx="50" cy="50" r="19" fill="#0284C7" stroke="gold" stroke-width="2.4"/>
    <path d="M31 50H69" stroke="#7DD3FC" stroke-width="1.8"/>
    <ellipse cx="50" cy="50" rx="8.5" ry="19" fill="none" stroke="#7DD3FC" stroke-width="1.8"/>
    <path d="M36 42Q39.5 35.5 46 33.6" fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round" opacity=".8"/>
    <path d="M50 24V29M50 71V76M42 77.5H58" stroke="gold" stroke-width="2.4" stroke-linecap="round"/>`,
  fuel: `
    <path d="M62 41H65C68 41 69 43 69 45.5V60.5C69 65 75 65 75 60.5V42L68.5 34.5" fill="none" stroke="gold" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"/>
    <path d="M33 73V32C33 28.5 35 26.5 38.5 26.5H56.5C60 26.5 62 28.5 62 32V73Z" fill="#DC2626" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <rect x="38.5" y="32.5" width="18" height="13" rx="2" fill="#fff"/>
    <path d="M47.5 51.5Q52.5 58 52.5 61.2A5 5 0 0 1 42.5 61.2Q42.5 58 47.5 51.5Z" fill="#FEF08A"/>
    <path d="M28.5 74H66.5" stroke="gold" stroke-width="3.4" stroke-linecap="round"/>`,
  bicycle: `
    <circle cx="33" cy="59" r="10" fill="none" stroke="gold" stroke-width="3"/>
    <circle cx="67" cy="59" r="10" fill="none" stroke="gold" stroke-width="3"/>
    <path d="M33 59L42 42H61L49 59H33M42 42L49 59M67 59L60 38" fill="none" stroke="#38BDF8" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"/>
    <path d="M60 38L57.5 34H64.5M37.5 39H46" fill="none" stroke="#fff" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"/>
    <circle cx="49" cy="59" r="2.6" fill="#fff"/>`,
  tent: `
    <path d="M50 28L24 71H76Z" fill="#22C55E"/>
    <path d="M50 28L76 71H50Z" fill="#15803D"/>
    <path d="M50 47L40 71H60Z" fill="#FDE047"/>
    <path d="M50 47V71" stroke="#CA8A04" stroke-width="1.4"/>
    <path d="M50 28L24 71H76ZM50 28L46.5 22.5M50 28L53.5 22.5" fill="none" stroke="gold" stroke-width="2.4" stroke-linejoin="round" stroke-linecap="round"/>`,
  dress: `
    <path d="M41 24L43.5 35Q50 38.5 56.5 35L59 24L62.5 29C62 36 59.5 41 58 46L72 73Q50 80 28 73L42 46C40.5 41 38 36 37.5 29Z" fill="#FB7185" stroke="gold" stroke-width="2" stroke-linejoin="round"/>
    <path d="M44.5 54L39 72.5M55.5 54L61 72.5M50 54V74.5" stroke="#E11D48" stroke-width="1.6" stroke-linecap="round"/>
    <path d="M42 47.5Q50 50.5 58 47.5" fill="none" stroke="#FEF08A" stroke-width="4"/>`,
  home: `
    <path d="M31 46H69V74H31Z" fill="#FBBF24" stroke="#92400E" stroke-width="1.4"/>
    <path d="M60 29.5H66V39H60Z" fill="#B45309"/>
    <path d="M50 24L23.5 48.5H76.5Z" fill="#F97316" stroke="gold" stroke-width="2.4" stroke-linejoin="round"/>
    <path d="M44.5 74V60C44.5 53.5 55.5 53.5 55.5 60V74Z" fill="#451A03"/>
    <circle cx="52.8" cy="65" r="1.1" fill="#FEF08A"/>
    <rect x="35" y="54" width="6" height="7" rx="1" fill="#FEF9C3"/>
    <rect x="59" y="54" width="6" height="7" rx="1" fill="#FEF9C3"/>`,
  gamepad: `
    <path d="M36 36H64C73 36 77 46 78 58C78.6 66 71 69.5 66.5 64L61.5 58.5H38.5L33.5 64C29 69.5 21.4 66 22 58C23 46 27 36 36 36Z" fill="#1E293B" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <path d="M37 42.5V53.5M31.5 48H42.5" stroke="#38BDF8" stroke-width="4" stroke-linecap="round"/>
    <circle cx="59" cy="50.5" r="3.2" fill="#EF4444"/>
    <circle cx="66" cy="45" r="3.2" fill="#FACC15"/>
    <path d="M47 44.5H53" stroke="#94A3B8" stroke-width="2" stroke-linecap="round"/>`,
  clapper: `
    <g transform="rotate(-13 28 43)">
      <rect x="27" y="33" width="46" height="9.5" rx="1.6" fill="#1E293B" stroke="#fff" stroke-width="1.5"/>
      <path d="M37 33.8L32.5 41.7H40L44.5 33.8ZM55.5 33.8L51 41.7H58.5L63 33.8Z" fill="#fff"/>
    </g>
    <rect x="27" y="44" width="46" height="29" rx="2.4" fill="#1E293B" stroke="gold" stroke-width="2.2"/>
    <path d="M46 51.5L57 58.5L46 65.5Z" fill="gold"/>`,
  paw: `
    <path d="M50 49C58 49 66 58 66 66C66 72.5 60 73.5 56 72C52 70.5 48 70.5 44 72C40 73.5 34 72.5 34 66C34 58 42 49 50 49Z" fill="gold" stroke="#FEF08A" stroke-width="1.2"/>
    <g fill="gold" stroke="#FEF08A" stroke-width="1.2">
      <ellipse cx="29.5" cy="49" rx="5.4" ry="7.2" transform="rotate(-24 29.5 49)"/>
      <ellipse cx="42" cy="36" rx="5.8" ry="8" transform="rotate(-8 42 36)"/>
      <ellipse cx="58" cy="36" rx="5.8" ry="8" transform="rotate(8 58 36)"/>
      <ellipse cx="70.5" cy="49" rx="5.4" ry="7.2" transform="rotate(24 70.5 49)"/>
    </g>`,
  lotus: `
    <path d="M50 69C35 71 24 62 22 47C34 45 46 54 50 69Z" fill="#FB7185" stroke="#FECDD3" stroke-width="1.1" stroke-linejoin="round"/>
    <path d="M50 69C65 71 76 62 78 47C66 45 54 54 50 69Z" fill="#FB7185" stroke="#FECDD3" stroke-width="1.1" stroke-linejoin="round"/>
    <path d="M50 69C38 58 38 39 50 27C62 39 62 58 50 69Z" fill="#E11D48" stroke="#FECDD3" stroke-width="1.1" stroke-linejoin="round"/>
    <path d="M50 66C45.5 60 45.5 52 50 46.5C54.5 52 54.5 60 50 66Z" fill="#FEF08A"/>
    <path d="M33 75Q50 80 67 75" fill="none" stroke="#FDA4AF" stroke-width="2" stroke-linecap="round"/>`,
  gift: `
    <rect x="30" y="46" width="40" height="28" rx="2.4" fill="#7C3AED" stroke="gold" stroke-width="2"/>
    <rect x="26.5" y="37" width="47" height="10.5" rx="2.4" fill="#A78BFA" stroke="gold" stroke-width="2"/>
    <path d="M46.5 38H53.5V73H46.5Z" fill="#FEF08A"/>
    <path d="M50 36C43 36 36.5 33 37.5 28C38.7 22.5 47.5 25.5 50 36C52.5 25.5 61.3 22.5 62.5 28C63.5 33 57 36 50 36Z" fill="none" stroke="gold" stroke-width="3.2" stroke-linejoin="round"/>
    <circle cx="50" cy="35.5" r="3.4" fill="gold"/>`,
  bank: `
    <path d="M50 24L76 40H24Z" fill="#fff" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <circle cx="50" cy="34" r="3" fill="gold"/>
    <path d="M30 43H36.5V65H30ZM41.2 43H47.7V65H41.2ZM52.3 43H58.8V65H52.3ZM63.5 43H70V65H63.5Z" fill="#E2E8F0"/>
    <path d="M27 66.5H73V70.5H27ZM23.5 71.5H76.5V76H23.5Z" fill="gold"/>`,
  scales: `
    <path d="M50 26V72M28 35.5Q50 29.5 72 35.5" fill="none" stroke="gold" stroke-width="3.2" stroke-linecap="round"/>
    <circle cx="50" cy="26" r="3.6" fill="gold" stroke="#FEF08A" stroke-width="1"/>
    <path d="M30 36L20.5 56H39.5ZM70 36L60.5 56H79.5Z" fill="#F59E0B" stroke="#FEF08A" stroke-width="1.5" stroke-linejoin="round"/>
    <ellipse cx="50" cy="74" rx="13" ry="3.6" fill="gold"/>`,
  handshake: `
    <circle cx="50" cy="32" r="7.5" fill="#FEF08A"/>
    <path d="M21 46L32 42L51.5 50.5C55 52 55.5 56 53 58.5L45 66C42.5 68.5 39 68.5 36.5 66L28.5 58.5L21 60.5Z" fill="gold" stroke="#FEF08A" stroke-width="1.2" stroke-linejoin="round"/>
    <path d="M79 46L68 42L48.5 50.5C45 52 44.5 56 47 58.5L55 66C57.5 68.5 61 68.5 63.5 66L71.5 58.5L79 60.5Z" fill="#F59E0B" stroke="#FEF08A" stroke-width="1.2" stroke-linejoin="round"/>
    <path d="M51.5 55L58.5 62M56 52L63 58.8" stroke="#92400E" stroke-width="1.6" stroke-linecap="round"/>`,
  target: `
    <circle cx="48" cy="53" r="22" fill="#DC2626" stroke="#fff" stroke-width="2"/>
    <circle cx="48" cy="53" r="14.5" fill="#fff"/>
    <circle cx="48" cy="53" r="7.5" fill="#DC2626"/>
    <path d="M48 53L72 29" stroke="gold" stroke-width="3.4" stroke-linecap="round"/>
    <path d="M66 35V26.5L73.5 20V27.5H81L74 35Z" fill="gold" stroke="#FEF08A" stroke-width="1" stroke-linejoin="round"/>`,
  piggy: `
    <path d="M35 66V74H42V69M59 69V74H66V65" fill="#F472B6"/>
    <path d="M72 52Q78 50 76.5 44.5" fill="none" stroke="#F472B6" stroke-width="2.6" stroke-linecap="round"/>
    <path d="M27 55C27 44 37 39 50 39S73 45 73 55S64 71 50 71S27 66 27 55Z" fill="#F9A8D4"/>
    <path d="M33 45L32 36.5L41.5 40.5Z" fill="#F472B6"/>
    <rect x="22.5" y="51" width="8" height="10.5" rx="3.4" fill="#F472B6"/>
    <circle cx="37" cy="51" r="2" fill="#1E293B"/>
    <path d="M45.5 42.5H58.5" stroke="#831843" stroke-width="2.4" stroke-linecap="round"/>
    <circle cx="52" cy="31" r="6.6" fill="gold" stroke="#FEF08A" stroke-width="1.2"/>`,
  growth: `
    <path d="M25 73H75" stroke="#64748B" stroke-width="3" stroke-linecap="round"/>
    <path d="M27 63L40 50L49 57L69.5 33" fill="none" stroke="#34D399" stroke-width="4.6" stroke-linecap="round" stroke-linejoin="round"/>
    <path d="M59.5 29.5L74.5 26.5L73 42Z" fill="#34D399" stroke="#34D399" stroke-width="1.6" stroke-linejoin="round"/>`,
  clipboard: `
    <rect x="32" y="29" width="36" height="47" rx="4" fill="#fff" stroke="gold" stroke-width="2.4"/>
    <path d="M42 33V28.5H45.5C45.5 22.5 54.5 22.5 54.5 28.5H58V33Z" fill="#1E293B" stroke-linejoin="round"/>
    <path d="M39.5 44.5H60.5M39.5 54H60.5M39.5 63.5H52" stroke="#38BDF8" stroke-width="3.4" stroke-linecap="round"/>`,
  bird: `
    <path d="M24 61C31 61 35 58 39 53C35 44 36.5 33.5 43 25C47.5 32 53 37 59 39.5C62 34.5 69 33.5 72.5 38L78.5 41L72.5 44.5C71.5 57 62 67 49 67.5C42.5 71.5 32 71.5 24 61Z" fill="#fff" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <path d="M39 53C46 57.5 54 55.5 59 48.5M43.5 39Q46 45 51.5 49" fill="none" stroke="#CBD5E1" stroke-width="1.8" stroke-linecap="round"/>
    <circle cx="67" cy="41" r="1.9" fill="#2563EB"/>`,
  red_packet: `
    <rect x="33" y="24" width="34" height="52" rx="3.6" fill="#DC2626" stroke="gold" stroke-width="2.2"/>
    <path d="M34.2 27.5C34.2 26 35 25.2 36.5 25.2H63.5C65 25.2 65.8 26 65.8 27.5V39Q50 51.5 34.2 39Z" fill="#991B1B"/>
    <path d="M34.2 39Q50 51.5 65.8 39" fill="none" stroke="gold" stroke-width="1.4"/>
    <circle cx="50" cy="46" r="7.4" fill="gold" stroke="#FEF08A" stroke-width="1.2"/>
    <path d="M47.5 43.5H52.5V48.5H47.5Z" fill="#991B1B"/>`,
  clock: `
    <circle cx="50" cy="26" r="4.4" fill="none" stroke="gold" stroke-width="2.8"/>
    <path d="M47 30H53V35H47Z" fill="gold"/>
    <circle cx="50" cy="54" r="20" fill="#FFFBEB" stroke="gold" stroke-width="4"/>
    <path d="M50 38.5V41.5M50 66.5V69.5M34.5 54H37.5M62.5 54H65.5" stroke="#B45309" stroke-width="2" stroke-linecap="round"/>
    <path d="M50 43V54H59.5" fill="none" stroke="#1E293B" stroke-width="2.8" stroke-linecap="round" stroke-linejoin="round"/>
    <circle cx="50" cy="54" r="2.3" fill="#B45309"/>`,
  bee: `
    <ellipse cx="41" cy="37.5" rx="8" ry="12" transform="rotate(-28 41 37.5)" fill="#BAE6FD" opacity=".92" stroke="#fff" stroke-width="1"/>
    <ellipse cx="57.5" cy="37" rx="8" ry="12" transform="rotate(22 57.5 37)" fill="#BAE6FD" opacity=".92" stroke="#fff" stroke-width="1"/>
    <path d="M25.5 58C25.5 48.5 36 44.5 50 44.5S74.5 49 74.5 58S64 71.5 50 71.5S25.5 67.5 25.5 58Z" fill="#F59E0B" stroke="#451A03" stroke-width="2"/>
    <path d="M43 45.5Q39.5 58 43 70.7M57 45.5Q53.5 58 57 70.7" fill="none" stroke="#451A03" stroke-width="5"/>
    <circle cx="67" cy="55" r="2.1" fill="#451A03"/>
    <path d="M69 48.5Q71 43 75.5 42" fill="none" stroke="#451A03" stroke-width="1.8" stroke-linecap="round"/>`,
  fireworks: `
    <g stroke-width="4" stroke-linecap="round">
      <path d="M50 38V23.5M50 62V76.5" stroke="#FB7185"/>
      <path d="M38 50H23.5M62 50H76.5" stroke="#38BDF8"/>
      <path d="M41.5 41.5L31.3 31.3M58.5 58.5L68.7 68.7" stroke="#F59E0B"/>
    </g>
    <circle cx="50" cy="50" r="7.4" fill="gold" stroke="#FEF08A" stroke-width="1.2"/>
    <circle cx="67" cy="33" r="1.9" fill="#fff"/>
    <circle cx="33" cy="67" r="1.9" fill="#fff"/>`,
  trophy_flag: `
    <path d="M37 32H28C27 43 31.5 49 40 50M63 32H72C73 43 68.5 49 60 50" fill="none" stroke="gold" stroke-width="3.2" stroke-linecap="round" stroke-linejoin="round"/>
    <path d="M36 26H64V41C64 51.5 58.5 57 50 57S36 51.5 36 41Z" fill="gold" stroke="#fff" stroke-width="1.5" stroke-linejoin="round"/>
    <path d="M47 57H53V67H47Z" fill="gold"/>
    <rect x="37" y="67" width="26" height="7" rx="2" fill="gold" stroke="#fff" stroke-width="1"/>
    <path d="M50 33.1L52 37.8L57 38.2L53.2 41.5L54.3 46.5L50 43.8L45.7 46.5L46.8 41.5L43 38.2L48 37.8Z" fill="#FEF9C3"/>`,
  lantern: `
    <path d="M50 20V27M50 66V70" stroke="gold" stroke-width="2.2" stroke-linecap="round"/>
    <path d="M50 30C65 30 74 37 74 46.5S65 63 50 63S26 56 26 46.5S35 30 50 30Z" fill="#DC2626" stroke="gold" stroke-width="2"/>
    <path d="M50 30C43 36 40.5 41 40.5 46.5S43 57 50 63M50 30C57 36 59.5 41 59.5 46.5S57 57 50 63" fill="none" stroke="#FCA5A5" stroke-width="1.4"/>
    <rect x="40" y="26" width="20" height="5" rx="1.8" fill="gold"/>
    <rect x="40" y="62" width="20" height="5" rx="1.8" fill="gold"/>
    <path d="M46 70H54L55.5 80H44.5Z" fill="#FACC15"/>
    <path d="M48 72V79M52 72V79" stroke="#B45309" stroke-width="1"/>`,
  mooncake: `
    <path d="M73 50A6.6 6.6 0 0 1 69.9 61.5A6.6 6.6 0 0 1 61.5 69.9A6.6 6.6 0 0 1 50 73A6.6 6.6 0 0 1 38.5 69.9A6.6 6.6 0 0 1 30.1 61.5A6.6 6.6 0 0 1 27 50A6.6 6.6 0 0 1 30.1 38.5A6.6 6.6 0 0 1 38.5 30.1A6.6 6.6 0 0 1 50 27A6.6 6.6 0 0 1 61.5 30.1A6.6 6.6 0 0 1 69.9 38.5A6.6 6.6 0 0 1 73 50Z" fill="gold" stroke="#92400E" stroke-width="1.8" stroke-linejoin="round"/>
    <circle cx="50" cy="50" r="15" fill="#F59E0B" stroke="#92400E" stroke-width="1.2"/>
    <circle cx="50" cy="50" r="12" fill="none" stroke="#FEF08A" stroke-width="2" stroke-dasharray="4 2.3"/>
    <circle cx="50" cy="50" r="5.6" fill="#FEF08A"/>`,
  cake: `
    <path d="M50 34V43" stroke="#FEF08A" stroke-width="4" stroke-linecap="round"/>
    <path d="M50 20.5Q54.5 26 52.8 29.2A3.3 3.3 0 0 1 47.2 29.2Q45.5 26 50 20.5Z" fill="#F59E0B"/>
    <rect x="36" y="42" width="28" height="14" rx="3" fill="#FDA4AF" stroke="gold" stroke-width="1.8"/>
    <rect x="27" y="56" width="46" height="18" rx="3" fill="#FB7185" stroke="gold" stroke-width="1.8"/>
    <path d="M28 60Q32 66 36 60T44 60T52 60T60 60T68 60L72 60" fill="none" stroke="#FFF1F2" stroke-width="2.6" stroke-linecap="round"/>
    <path d="M24 75.5H76" stroke="gold" stroke-width="3" stroke-linecap="round"/>`,
  rocket: `
    <path d="M43 63Q44 73 50 80Q56 73 57 63Z" fill="gold"/>
    <path d="M39 46L28 60V68L41 61ZM61 46L72 60V68L59 61Z" fill="#DC2626" stroke="#FCA5A5" stroke-width="1" stroke-linejoin="round"/>
    <path d="M50 19C59.5 27 63 38 61.5 50L58.5 64H41.5L38.5 50C37 38 40.5 27 50 19Z" fill="#fff" stroke="gold" stroke-width="2.2" stroke-linejoin="round"/>
    <circle cx="50" cy="42" r="5.8" fill="#38BDF8" stroke="#0C4A6E" stroke-width="1.8"/>
    <path d="M45.5 57H54.5" stroke="#CBD5E1" stroke-width="2.2" stroke-linecap="round"/>`,
  star: `
    <path d="M50 25L56.9 41.5L74.7 43L61.1 54.6L65.3 72L50 62.7L34.7 72L38.9 54.6L25.3 43L43.1 41.5Z" fill="gold" stroke="#fff" stroke-width="1.8" stroke-linejoin="round"/>
    <circle cx="50" cy="51" r="4.4" fill="#FEF08A"/>`,
}
