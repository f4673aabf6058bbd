/** A figure that operators read in clear for a while only. Else a text stands in its place, such as "¥ ····". */
export type Guarded = number | string
