/*
 * Maps each request of the operators' console, keyed by its method and path, to the types of what
 * goes in and what comes back. A colon marks a variable part of a path, `query` and `body` type
 * the input, and an entry that takes neither leaves both out. All of this is types, so the map
 * itself checks nothing at run time. Shapes such as `PeopleQuestion` derive from schemas in the
 * sibling modules, and a change to such a schema changes the contract here as well. Some answers
 * sit under `data` and others are bare, so a caller has to follow the entry of its own route.
 */
import type { AIPricingRules } from '@/ledger/assistant/pricing'
import type { Outcome } from '../records'
import type { AppVersionRecord } from '../releases'
import type { Done } from '../requests'
import type { AccessTokensPage, AccessTokensQuestion, AccessTokenState } from './access-tokens'
import type {
  AccountRemoval,
  AccountState,
  NewAccount,
  NewSubAccount,
  PasswordReset,
  PointsAdjusted,
  PointsAdjustment,
} from './accounts'
import type {
  AIAuditPage,
  AIAuditQuestion,
  AIKillSwitch,
  AIPromptChange,
  AIPromptConfig,
  AIProviderConfig,
  AIProviderPatch,
  AIProviderTest,
  AIProviderTested,
  AIPricingRulesReport,
  AIRateConfig,
  AIRouteConfig,
  AIRoutes,
  AIStatsReport,
  AIUsageRow,
  NewAIKey,
  NewAIProvider,
} from './ai'
import type { AdminTransactionPage, AuditQuestion } from './audit'
import type { AdminBooksQuestion, AdminBookSummary } from './books'
import type { AdminBookMember, MemberAssignment } from './members'
import type { CockpitQuestion, CockpitReport, ServerFacts } from './cockpit'
import type {
  DownloadLogRow,
  DownloadsQuestion,
  DownloadStats,
  GrowthPage,
  InvitationsQuestion,
  InviteRecord,
  InviteStats,
} from './growth'
import type { MessagesPage, MessagesQuestion, NewMessage } from './messages'
import type { AdminUserDashboard, PeoplePage, PeopleQuestion, PersonQuestion } from './people'
import type {
  CrawlerDashboard,
  CrawlerJobChange,
  CrawlerLogsPage,
  CrawlerLogsQuestion,
  NewCrawlerJob,
} from './quotes'
import type { BuildProgress, BuildQuestion, BuildRequest, ReleaseFields } from './releases'
import type { NewSecondFactor, SecondFactorChange, WebEntry } from './security'
import type { SmsGatewayConfig, SmsTest } from './sms'
import type { SkinDecision, SkinReviewsPage, SkinReviewsQuestion } from './skin-reviews'
import type { AdminSkinRecord, HoldersQuestion, SkinGrant, SkinSwitch, SkinUsageDetail } from './skins'
import type { PrivacyStatus, Unlocked, UnlockRequest } from './unlock'

/** What only operators can ask, on a device that has passed the console's entrance. */
export interface ForOperators {
  // What they may see in clear.
  'GET /api/admin/auth/privacy-status': { answer: { data: PrivacyStatus } }
  'POST /api/admin/auth/unlock-privacy': { body: UnlockRequest; answer: { data: Unlocked } }
  'POST /api/admin/auth/lock-privacy': { answer: Done }

  // How they and others sign in.
  'GET /api/admin/2fa/status': { answer: { data: { enabled: boolean } } }
  'POST /api/admin/2fa/setup': { answer: { data: NewSecondFactor } }
  'POST /api/admin/2fa/toggle': { body: SecondFactorChange; answer: Done }
  'GET /api/admin/system/web-entry': { answer: WebEntry }
  'POST /api/admin/system/web-entry': { answer: WebEntry }

  // Figures, records and people.
  'GET /api/admin/cockpit': {
    /**
     * Input of a GET is typed as `query` throughout this map, and `body` appears only on POST, PUT
     * and PATCH entries. A DELETE that needs input follows the GET: removing an account takes its
     * `AccountRemoval` as `query`. A new route should keep to this, since the member's name is
     * what tells the two kinds of input apart.
     */
    query: CockpitQuestion
    /**
     * The intersection makes one flat object: the members of the report and `metrics` stand side
     * by side under `data`, so a caller reads `data.metrics` and not a nested report. A member
     * called `metrics` in `CockpitReport` itself would have to satisfy both types at once, so that
     * name is best left free there. The answer to a crawler trigger is put together in the same
     * way, with `has_failed` beside the members of `Outcome`.
     */
    answer: { data: CockpitReport & { metrics: ServerFacts } }
  }
  'GET /api/admin/books': { query: AdminBooksQuestion; answer: { data: AdminBookSummary[] } }
  'GET /api/admin/transactions': { query: AuditQuestion; answer: { data: AdminTransactionPage } }
  'GET /api/admin/users/search': { query: PeopleQuestion; answer: { data: PeoplePage } }
  'GET /api/admin/users/:user/dashboard': { query: PersonQuestion; answer: { data: AdminUserDashboard } }

  // Who is in a book.
  'GET /api/admin/books/:book/members': { answer: { data: AdminBookMember[] } }
  'POST /api/admin/books/:book/members': { body: MemberAssignment; answer: Done }
  'DELETE /api/admin/books/:book/members/:user': { answer: Outcome }

  // Accounts.
  'POST /api/admin/users': { body: NewAccount; answer: { data: { username: string } } }
  'POST /api/admin/sub-accounts': { body: NewSubAccount; answer: Done }
  'POST /api/admin/users/:user/status': { body: AccountState; answer: Done }
  'POST /api/admin/users/:user/reset-password': { body: PasswordReset; answer: Done }
  'DELETE /api/admin/users/:user': { once: true; query: AccountRemoval; answer: Outcome }
  'POST /api/v1/admin/ai/adjust-user-points': { once: true; body: PointsAdjustment; answer: PointsAdjusted }

  // Invitations and downloads.
  'GET /api/admin/invite-records': {
    /**
     * The member is required in the entry, unlike in routes that have no `query` at all. Whether
     * the question may be empty is a matter for `InvitationsQuestion` itself: in `PeopleQuestion`,
     * for instance, all members are optional, so `{}` satisfies that type although its `query` is
     * just as required.
     */
    query: InvitationsQuestion
    /**
     * One generic page serves both this list and the downloads, with the type of a row as its
     * first argument and that of the figures as its second. The order matters, because swapped
     * arguments would describe rows as statistics. No `data` is wrapped around the page here,
     * whereas the people search answers with `{ data: PeoplePage }`, so code written for one of
     * them cannot unpack the other unchanged.
     */
    answer: GrowthPage<InviteRecord, InviteStats>
  }
  'GET /api/admin/download-logs': {
    /**
     * Downloads have a question type of their own, so a filter added to `DownloadsQuestion` does
     * not become valid for invitations, nor the other way round. Only the form of the answer is
     * shared by the two routes.
     */
    query: DownloadsQuestion
    /**
     * A change to `GrowthPage` reaches this route and the invitations together, as these two are
     * its only uses in the map. Something that concerns downloads alone belongs in
     * `DownloadLogRow` or `DownloadStats`, which leaves the answer about invitations as it is.
     */
    answer: GrowthPage<DownloadLogRow, DownloadStats>
  }

  // Models, what they are asked for, and what that costs.
  'GET /api/v1/admin/ai/providers': { answer: AIProviderConfig[] }
  'POST /api/v1/admin/ai/providers': { once: true; body: NewAIProvider; answer: AIProviderConfig }
  'PATCH /api/v1/admin/ai/providers/:provider': { body: AIProviderPatch; answer: AIProviderConfig }
  'DELETE /api/v1/admin/ai/providers/:provider': { answer: Done }
  'POST /api/v1/admin/ai/providers/:provider/test': { body: AIProviderTest; answer: AIProviderTested }
  'POST /api/v1/admin/ai/providers/:provider/rotate-secret': { body: NewAIKey; answer: AIProviderConfig }
  'GET /api/v1/admin/ai/routes': { answer: { items: AIRouteConfig[] } }
  'PUT /api/v1/admin/ai/routes/:capability': { body: AIRoutes; answer: Done }
  'GET /api/v1/admin/ai/usage': { answer: { items: AIUsageRow[] } }
  'GET /api/v1/admin/ai/logs': { query: AIAuditQuestion; answer: AIAuditPage }
  'POST /api/v1/admin/ai/kill-switch': { body: AIKillSwitch; answer: Done }
  'GET /api/v1/admin/ai/stats': { answer: AIStatsReport }
  'POST /api/v1/admin/ai/rate-config': { body: AIRateConfig; answer: Done }
  'GET /api/v1/admin/ai/pricing-rules': { answer: AIPricingRulesReport }
  'POST /api/v1/admin/ai/pricing-rules': { body: AIPricingRules; answer: Done }
  'GET /api/v1/admin/ai/prompts': { answer: AIPromptConfig }
  'POST /api/v1/admin/ai/prompts': { body: AIPromptChange; answer: Done }

  // Messages.
  'GET /api/admin/push-notifications': { query: MessagesQuestion; answer: MessagesPage }
  'POST /api/admin/push-notifications': { once: true; body: NewMessage; answer: Outcome }
  'POST /api/admin/push-notifications/upload-image': { body: FormData; answer: { url: string } }
  'POST /api/admin/push-notifications/:id/cancel': { answer: Done }
  'POST /api/admin/push-notifications/:id/resend': { once: true; answer: Outcome }
  'DELETE /api/admin/push-notifications/:id': { answer: Done }

  // Skins: who has which, and what people have made.
  'GET /api/admin/skins': { answer: { data: AdminSkinRecord[] } }
  'PATCH /api/admin/skins/:id/status': { body: SkinSwitch; answer: Done }
  'GET /api/admin/skins/:id/stats': { query: HoldersQuestion; answer: SkinUsageDetail }
  'POST /api/admin/skins/:id/grant': { body: SkinGrant; answer: Outcome }
  'POST /api/admin/skins/ownership/:id/revoke': { answer: Done }
  'GET /api/admin/skin-studio/packages': { query: SkinReviewsQuestion; answer: SkinReviewsPage }
  'POST /api/admin/skin-studio/packages/:id/review': { body: SkinDecision; answer: Done }

  // Where quotes come from.
  'GET /api/admin/crawler/dashboard': { answer: CrawlerDashboard }
  'GET /api/admin/crawler/logs': { query: CrawlerLogsQuestion; answer: CrawlerLogsPage }
  'POST /api/admin/crawler/configs': { once: true; body: NewCrawlerJob; answer: Done }
  'PUT /api/admin/crawler/configs/:job': { body: CrawlerJobChange; answer: Done }
  'DELETE /api/admin/crawler/configs/:job': { answer: Done }
  'POST /api/admin/crawler/configs/:job/toggle': { answer: { is_active: boolean } }
  'POST /api/admin/crawler/trigger/:job': { answer: Outcome & { has_failed: boolean } }

  // Codes by SMS.
  'GET /api/admin/sms/config': { answer: { data: SmsGatewayConfig } }
  'POST /api/admin/sms/config': { body: SmsGatewayConfig; answer: Done }
  'POST /api/admin/sms/test': { body: SmsTest; answer: Outcome }

  // Other programs.
  'GET /api/admin/openapi/tokens': { query: AccessTokensQuestion; answer: AccessTokensPage }
  'POST /api/admin/openapi/tokens/:token/status': { body: AccessTokenState; answer: Done }
  'DELETE /api/admin/openapi/tokens/:token': { answer: Done }

  // Releases, and the packages that phones install.
  'GET /api/admin/versions': { answer: AppVersionRecord[] }
  'POST /api/admin/versions': { once: true; body: ReleaseFields; answer: AppVersionRecord }
  'PUT /api/admin/versions/:id': { body: ReleaseFields; answer: AppVersionRecord }
  'DELETE /api/admin/versions/:id': { answer: Done }
  'POST /api/admin/versions/upload-apk': { body: FormData; answer: Done }
  'POST /api/admin/versions/build-local': { body: BuildRequest; answer: { task_id: string } }
  'GET /api/admin/versions/build-progress': { query: BuildQuestion; answer: BuildProgress }
}
