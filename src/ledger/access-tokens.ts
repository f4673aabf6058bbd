/** With this every token begins with which other programs record, so that people recognise one wherever they find it. */
export const ACCESS_TOKEN_PREFIX = 'hehe_'
