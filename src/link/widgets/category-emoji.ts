const ANYTHING = '🛍️'

/** The first row that has a word of the category's decides. */
const WORDS: [emoji: string, words: string][] = [
  ['👶', 'child baby 亲子 孩子 育儿 母婴'],
  ['🏥', 'hospital medical doctor pill 医疗 门诊 药'],
  ['📱', 'phone mobile telecom 话费 宽带 通信'],
  ['🛒', 'shopping market super 商超 购物 百货 买菜'],
  ['🍜', 'food dinner eat meal 餐 外卖 饭 火锅'],
  ['☕', 'coffee cafe 咖啡 奶茶'],
  ['🚇', 'traffic transport subway bus metro 交通 地铁 公交 打车'],
  ['🚗', 'car auto oil 加油 汽车'],
  ['🏡', 'daily home house 日用 居家 房租 水电'],
  ['🎮', 'fun game play entertainment 娱乐 游戏 电影'],
  ['💰', 'salary wage income 工资 兼职 收入'],
  ['📚', 'book study education 学 课 书'],
  ['👕', 'cloth wear 服饰 衣服 鞋'],
  ['🐾', 'pet dog cat 宠物 猫 狗'],
  ['✈️', 'trip travel hotel 旅游 住宿'],
]

/** What a widget shows for the icon key or the name of a category. Emoji and short Chinese names stand for themselves. */
export function guessCategoryEmoji(category = ''): string {
  const text = category.trim()
  if (!text) return ANYTHING
  const isShort = text.length <= 2 && text.charCodeAt(0) > 255
  if (isShort || /\p{Extended_Pictographic}/u.test(text)) return text
  const known = WORDS.find(([, words]) => words.split(' ').some((word) => text.toLowerCase().includes(word)))
  return known?.[0] ?? ANYTHING
}
