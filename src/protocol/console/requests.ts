import type { Outcome } from '../records'
import type { Done } from '../requests'
import type {
  AccountRemoval,
  AccountState,
  NewAccount,
  NewSubAccount,
  PasswordReset,
  PointsAdjusted,
  PointsAdjustment,
} from './accounts'
import type { AdminTransactionPage, AuditQuestion } from './audit'
import type { AdminBooksQuestion, AdminBookSummary } from './books'
import type { CockpitQuestion, CockpitReport } from './cockpit'
import type { MessagesPage, MessagesQuestion, NewMessage } from './messages'
import type { AdminUserDashboard, PeoplePage, PeopleQuestion, PersonQuestion } from './people'
import type { SkinDecision, SkinReviewsPage, SkinReviewsQuestion } from './skin-reviews'
import type { PrivacyStatus, Unlocked, UnlockRequest } from './unlock'

/** What only operators can ask, on a device that has passed the console's entrance. */
export interface ForOperators {
  // What they may see in clear.
  'GET /api/admin/auth/privacy-status': { answer: { data: PrivacyStatus } }
  'POST /api/admin/auth/unlock-privacy': { body: UnlockRequest; answer: { data: Unlocked } }
  'POST /api/admin/auth/lock-privacy': { answer: Done }

  // Figures, records and people.
  'GET /api/admin/cockpit': { query: CockpitQuestion; answer: { data: CockpitReport } }
  'GET /api/admin/books': { query: AdminBooksQuestion; answer: { data: AdminBookSummary[] } }
  'GET /api/admin/transactions': { query: AuditQuestion; answer: { data: AdminTransactionPage } }
  'GET /api/admin/users/search': { query: PeopleQuestion; answer: { data: PeoplePage } }
  'GET /api/admin/users/:user/dashboard': { query: PersonQuestion; answer: { data: AdminUserDashboard } }

  // Accounts.
  'POST /api/admin/users': { body: NewAccount; answer: { data: { username: string } } }
  'POST /api/admin/sub-accounts': { body: NewSubAccount; answer: Done }
  'POST /api/admin/users/:user/status': { body: AccountState; answer: Done }
  'POST /api/admin/users/:user/reset-password': { body: PasswordReset; answer: Done }
  'DELETE /api/admin/users/:user': { query: AccountRemoval; answer: Outcome }
  'POST /api/v1/admin/ai/adjust-user-points': { once: true; body: PointsAdjustment; answer: PointsAdjusted }

  // Skins that people have made.
  'GET /api/admin/skin-studio/packages': { query: SkinReviewsQuestion; answer: SkinReviewsPage }
  'POST /api/admin/skin-studio/packages/:id/review': { body: SkinDecision; answer: Done }

  // Messages.
  'GET /api/admin/push-notifications': { query: MessagesQuestion; answer: MessagesPage }
  'POST /api/admin/push-notifications': { once: true; body: NewMessage; answer: Outcome }
  'POST /api/admin/push-notifications/upload-image': { body: FormData; answer: { url: string } }
  'POST /api/admin/push-notifications/:id/cancel': { answer: Done }
  'POST /api/admin/push-notifications/:id/resend': { once: true; answer: Outcome }
  'DELETE /api/admin/push-notifications/:id': { answer: Done }
}
