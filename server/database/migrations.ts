const FILES = import.meta.glob<string>('./migrations/*.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** Each runs once on every household's file, in the order of their names. What has been released is never edited, only followed. */
export const MIGRATIONS = Object.keys(FILES)
  .sort()
  .map((name) => FILES[name]!)
