import type { Piece } from '../pieces'

type Line = Piece[]

/** Nobody photographs more lines twice, and thousands would take long to compare. */
const MOST_SHARED = 100

/** A long receipt takes several photos, and the next one begins with what the former one ends with. */
export const joinPhotos = (photos: Line[][]): Line[] =>
  photos.reduce((former, next) => {
    // The last lines of a photo may be cut, and are not alike then.
    const joints = [0, 1, 2].map((cut) => findShared(former.slice(0, former.length - cut), next))
    const { whole, count, score } = joints.reduce((best, joint) => (joint.score > best.score ? joint : best))
    if (!score) return [...former, ...next]
    const middle = Math.floor(count / 2)
    return [...whole.slice(0, whole.length - count + middle), ...next.slice(middle)]
  }, [])

/** How many lines stand at the end of one photo and at the beginning of the other. Some of them are misread. */
function findShared(whole: Line[], next: Line[]) {
  let best = { whole, count: 0, score: 0 }
  for (let count = 2; count <= Math.min(whole.length, next.length, MOST_SHARED); count++) {
    const alike = whole.slice(-count).filter((line, place) => isAlike(line, next[place]!)).length
    const score = 2 * alike - count
    if (alike > 1 && score > best.score) best = { whole, count, score }
  }
  return best
}

/** The same price, if there is one, and a sign of the name in common, as far as it was read. */
function isAlike(one: Line, other: Line): boolean {
  const [price, again] = [one, other].map((line) => /\d+[.,]\d\d(?=\??$)/.exec(textOf(line))?.[0])
  const [name, others] = [signsOf(one), signsOf(other)]
  const shared = name.filter((sign) => others.includes(sign)).length
  return price === again && (price ? shared > 0 || !name.length || !others.length : shared > 1)
}

const signsOf = (line: Line): string[] => textOf(line).match(/\p{Script=Han}/gu) ?? []
const textOf = (line: Line) => line.map(({ text }) => text).join(' ')
