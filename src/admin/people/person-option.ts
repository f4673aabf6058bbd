import type { AdminUserRow } from '@/protocol/console/people'

/** Somebody among those to choose from. */
export const personOption = ({
  id,
  username,
  nickname,
}: Pick<AdminUserRow, 'id' | 'username' | 'nickname'>) =>
  [id, nickname ? `${username} (${nickname})` : username] as const
