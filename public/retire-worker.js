// Takes the place of a page worker that is to go: it removes the cached pages and then itself. What the person has
// recorded lies in the database and is not touched.
self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => event.waitUntil(retire()))

async function retire() {
  await self.clients.claim()
  const names = await caches.keys()
  await Promise.all(
    names.filter((name) => name.startsWith('coinquill-shell-')).map((name) => caches.delete(name)),
  )
  await self.registration.unregister()
}
