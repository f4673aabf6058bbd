// What the application has other rooms do while none of their screens is open, and nothing else. Their files are loaded
// for it: nobody waits for them with the first page.

export const syncBadgesWithCloud = async () =>
  (await import('@/profile/badges/slot-sync')).syncBadgesWithCloud()
