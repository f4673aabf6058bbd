import type { AnalyticsReport } from '@/ledger/analytics-report'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import type { AssetSummary, ProjectedAccount } from '@/ledger/assets/asset-summary'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import type { OfficialSkinPack } from '@/ledger/skins/packs/official-packs'
import type { Book, CategoryRow } from '@/ledger/types'
import type { AdjustmentLogs } from './adjustment-logs'
import type {
  AiJob,
  AiTextDraft,
  DraftCommitted,
  TextDraftCommit,
  TextDraftPatch,
  TextDraftRequest,
} from './ai-drafts'
import type { AnalyticsQuestion } from './analytics'
import type {
  AiAssistantSettings,
  AiChatCommit,
  AiChatCommitted,
  AiChatEvents,
  AiChatMessage,
  AiChatRequest,
  AiChatSession,
  AiPromptChoice,
  AiPrompts,
  AiPromptsQuestion,
  AiQuota,
  ChatHistoryQuestion,
} from './assistant'
import type { UploadedAttachments } from './attachments'
import type { AutomationStats } from './capture-stats'
import type { ImportResult } from './bill-import'
import type { NewBook } from './books'
import type {
  AiBudgetApplyRequest,
  AiBudgetProposal,
  AiBudgetRequest,
  BudgetAdjustRequest,
  BudgetQuestion,
  BudgetsChanged,
  BudgetSetRequest,
} from './budgets'
import type { ForOperators } from './console/requests'
import type { BootstrapPage, DownloadQuestion, FinancialCheckpointPage } from './downloads'
import type {
  DeviceRegistration,
  DeviceRevocation,
  EncryptedBookState,
  EncryptedDraftPacket,
  KeyRotation,
  PacketsPage,
  PacketsQuestion,
  PacketStored,
  StateQuestion,
} from './encrypted'
import type { ExchangeRatesReply } from './exchange-rates'
import type { DeltaPage, DeltaQuestion } from './feed'
import type { SpendingInsights } from './insights'
import type { InvoiceFields, InvoiceTitle } from './invoices'
import type {
  BookInvitation,
  BookJoined,
  BookMember,
  InvitationRequest,
  JoinRequest,
  MemberPatch,
} from './members'
import type { AppNotification, NoticeClaimed, NoticesQuestion } from './notices'
import type {
  AuthConfig,
  CodeLogin,
  CodeRequest,
  InviteInfo,
  LoginResponse,
  PasswordLogin,
  PasswordQuestion,
  Registration,
  SecondFactorLogin,
  StoredUser,
} from './people'
import type {
  ImportBatch,
  ImportCommit,
  ImportJob,
  PicturesRequest,
  ReceiptCommit,
  ReceiptDraft,
  ReceiptJob,
  ReceiptPatch,
} from './picture-drafts'
import type { HeldEntries, HeldRecords, PastAnswer, PastQuestion, WantedRecords } from './past'
import type {
  AdReward,
  PointsCenterInfo,
  PointsExchange,
  PointsPage,
  PointsPageQuestion,
  PunchCalendar,
  PunchCalendarQuestion,
  RetroactivePunch,
} from './points'
import type { SkinChoice, UserPreferences } from './preferences'
import type { ProfileStats } from './profile-stats'
import type { NewAccessToken, PatStatus, QuickRecordAnswer, QuickRecordRequest } from './programs'
import type { MutationQuestion, MutationStatusReply, SyncPushBatch, SyncPushResult } from './push'
import type {
  DeletedRecords,
  ExportQuestion,
  Migration,
  MonthAnswer,
  MonthQuestion,
  Outcome,
  SearchAnswer,
  SearchQuestion,
} from './records'
import type { RecoveryQuestion, RecoverySnapshot } from './recovery-snapshot'
import type {
  BillDetection,
  BillDetectionRequest,
  RecurringBillChanged,
  RecurringBillPatch,
  RecurringBillQuota,
  RecurringBillRequest,
  RecurringBills,
} from './recurring-bills'
import type {
  AppVersionRecord,
  DownloadReport,
  HistoryQuestion,
  ServerHealth,
  VersionAnswer,
  VersionQuestion,
} from './releases'
import type { ScheduledPlan, ScheduledPlans } from './scheduled-plans'
import type { SettlementQuestion, SettlementReport, SettleRequest } from './settlement'
import type { CloudSkinVersion, PublishedSkin, SkinBought, SkinsPage, SkinsQuestion } from './skins'
import type { CategoryTag, CategoryTags } from './tags'
import type {
  HoldingBooked,
  HoldingFields,
  NewPin,
  PasskeyAssertion,
  PasskeyOptions,
  PasskeyRegistered,
  PasskeyRegistration,
  PasskeyStatus,
  PinQuestion,
  PortfolioHolding,
  PortfolioSummary,
  QuotePreview,
  QuoteQuestion,
  Redemption,
  TopUp,
  VaultOpened,
  VaultStatus,
} from './vault'
import type { CurrentWeather, WeatherQuestion } from './weather'

/**
 * Every request there is: what is sent, and what is answered. Page and server both read it, and neither can ask or answer
 * anything else. It holds types only, so the page carries none of it.
 *
 * `query` and `body` are what is sent beside the values in the address. `once` is for deeds that must not be done twice
 * when a request comes again because its answer was lost: `ask` makes the key for them, and the server keeps the answer.
 *
 * A `key` does none of that. It is sent along as the caller made it, and no answer is kept under it. Only a text draft is
 * found again by it; the other drafts know by their own state what was done already.
 */
export interface Requests extends InBooks, ForOperators {
  // For everybody.
  'GET /api/health': { answer: ServerHealth }
  'GET /api/system/health': { answer: ServerHealth }
  'GET /api/system/version/check': { query: VersionQuestion; answer: VersionAnswer }
  'GET /api/system/version/history': { query: HistoryQuestion; answer: AppVersionRecord[] }
  'POST /api/system/version/download-track': { body: DownloadReport; answer: Done }
  'GET /api/v1/tools/exchange-rates': { answer: ExchangeRatesReply }
  'GET /api/notifications/images/:name': { answer: Uint8Array }

  // The login.
  'GET /api/auth/config': { answer: { data: AuthConfig } }
  'POST /api/auth/register': { body: Registration; answer: LoginResponse }
  'POST /api/auth/login': { body: PasswordLogin; answer: LoginResponse }
  'POST /api/auth/login-code': { body: CodeLogin; answer: LoginResponse }
  'POST /api/auth/send-code': { body: CodeRequest; answer: { debug_code?: string } }
  'POST /api/auth/wechat-login': { answer: LoginResponse }
  'POST /api/auth/2fa-verify': { body: SecondFactorLogin; answer: LoginResponse }
  'POST /api/auth/logout': { answer: Done }
  'GET /api/auth/me': { answer: { user: StoredUser } }
  'GET /api/auth/invite-info': { answer: InviteInfo }
  'POST /api/auth/verify-password': { body: PasswordQuestion; answer: Done }

  // The entrance of the operators' console, which opens before anybody signs in.
  'POST /entrance-secret-key': { body: string; answer: undefined }
  'POST /admin-console/exit': { answer: Done }

  // What belongs to a person, whatever book is open.
  'GET /api/points/center': { answer: { data: PointsCenterInfo } }
  'GET /api/points/calendar': { query: PunchCalendarQuestion; answer: { data: PunchCalendar } }
  'GET /api/points/transactions': { query: PointsPageQuestion; answer: { data: PointsPage } }
  'POST /api/points/sign-in': { answer: Outcome }
  'POST /api/points/retroactive-punch': { once: true; body: RetroactivePunch; answer: Outcome }
  'POST /api/points/exchange': { once: true; body: PointsExchange; answer: Outcome }
  'POST /api/points/ad-reward': { body: AdReward; answer: Outcome }
  'GET /api/notifications/active': { query: NoticesQuestion; answer: AppNotification[] }
  'POST /api/notifications/:id/claim': { once: true; answer: NoticeClaimed }
  'GET /api/v1/weather/current': { query: WeatherQuestion; answer: CurrentWeather }
  'GET /api/skins': { query: SkinsQuestion; answer: SkinsPage }
  'POST /api/skins/:id/apply': { answer: Done }
  'POST /api/skins/:id/exchange-points': { once: true; answer: SkinBought }

  // Skins that people make. Their own programs may upload archives, too, and write below `/api/v1/`.
  'GET /api/skins/:id/preview': { answer: Uint8Array }
  'GET /api/skin-studio/template.zip': { answer: Uint8Array }
  'GET /api/skin-studio/examples': { answer: { data: OfficialSkinPack[] } }
  'GET /api/skin-studio/packages': { answer: { data: CloudSkinVersion[] } }
  'GET /api/skin-studio/packages/:id': { answer: { data: PublishedSkin } }
  'POST /api/skin-studio/packages': { body: SkinPackage; answer: { data: CloudSkinVersion } }
  'POST /api/skin-studio/packages/:id/submit': { answer: Done }
  'DELETE /api/skin-studio/packages/:id': { answer: Done }
  'POST /api/v1/skin-studio/packages': { body: SkinPackage; answer: { data: CloudSkinVersion } }
  'POST /api/v1/skin-studio/packages/:id/submit': { answer: Done }
  'DELETE /api/v1/skin-studio/packages/:id': { answer: Done }

  'GET /api/invoices': { answer: InvoiceTitle[] }
  'POST /api/invoices': { body: InvoiceFields; answer: Outcome }
  'PUT /api/invoices/:id': { body: InvoiceFields; answer: Outcome }
  'DELETE /api/invoices/:id': { answer: Outcome }
  'POST /api/invoices/:id/set-default': { answer: Outcome }

  // Other programs.
  'GET /api/v1/pat/token': { answer: PatStatus }
  'POST /api/v1/pat/generate': { body: NewAccessToken; answer: { token: string } }
  'POST /api/v1/pat/revoke': { answer: Done }
  'POST /api/v1/quick-record': { once: true; body: QuickRecordRequest; answer: QuickRecordAnswer }

  // The books of a person.
  'GET /api/books': { answer: Book[] }
  'POST /api/books': { once: true; body: NewBook; answer: Book }
  'POST /api/books/join': { body: JoinRequest; answer: BookJoined }

  // The vault.
  'GET /api/v1/portfolio/vault/status': { answer: VaultStatus }
  'POST /api/v1/portfolio/vault/verify-pin': { body: PinQuestion; answer: VaultOpened }
  'POST /api/v1/portfolio/vault/set-pin': { body: NewPin; answer: VaultOpened }
  'GET /api/v1/portfolio/vault/webauthn/status': { answer: PasskeyStatus }
  'POST /api/v1/portfolio/vault/webauthn/registration/options': {
    answer: PasskeyOptions<PublicKeyCredentialCreationOptionsJSON>
  }
  'POST /api/v1/portfolio/vault/webauthn/registration/verify': {
    body: PasskeyRegistration
    answer: PasskeyRegistered
  }
  'POST /api/v1/portfolio/vault/webauthn/authentication/options': {
    answer: PasskeyOptions<PublicKeyCredentialRequestOptionsJSON>
  }
  'POST /api/v1/portfolio/vault/webauthn/authentication/verify': {
    body: PasskeyAssertion
    answer: VaultOpened
  }

  // Drafts that the server cannot read: the devices that write them.
  'POST /api/v1/encrypted/devices': { body: DeviceRegistration; answer: Done }

  // Pictures.
  'POST /api/v1/attachments': { body: FormData; answer: UploadedAttachments }
  'GET /api/v1/attachments/:id/content': { answer: AsyncIterable<Uint8Array> }

  // The assistant.
  'GET /api/v1/ai/quota': { answer: AiQuota }
  'GET /api/v1/ai/prompts': { query: AiPromptsQuestion; answer: AiPrompts }
  'GET /api/v1/ai/assistant-settings': { answer: AiAssistantSettings }
  'PUT /api/v1/ai/assistant-settings': { body: AiPromptChoice; answer: AiAssistantSettings }

  // Its drafts. Each knows its own book.
  'GET /api/v1/ai/jobs/:id': { answer: AiJob }
  'POST /api/v1/ai/jobs/:id/retry': { key: string; answer: AiJob }
  'POST /api/v1/ai/jobs/:id/cancel': { key: string; answer: AiJob }
  'POST /api/v1/ai/text-drafts': { key: string; body: TextDraftRequest; answer: AiTextDraft }
  'GET /api/v1/ai/text-drafts/:id': { answer: AiTextDraft }
  'PATCH /api/v1/ai/text-drafts/:id': { body: TextDraftPatch; answer: AiTextDraft }
  'POST /api/v1/ai/text-drafts/:id/commit': { key: string; body: TextDraftCommit; answer: DraftCommitted }
  'POST /api/v1/ai/receipt-jobs': { key: string; body: PicturesRequest; answer: ReceiptJob }
  'GET /api/v1/ai/receipts/:id': { answer: ReceiptDraft }
  'PATCH /api/v1/ai/receipts/:id': { body: ReceiptPatch; answer: ReceiptDraft }
  'POST /api/v1/ai/receipts/:id/commit': { key: string; body: ReceiptCommit; answer: DraftCommitted }
  'POST /api/v1/ai/import-jobs': { key: string; body: PicturesRequest; answer: ImportJob }
  'GET /api/v1/import-batches/:id': { answer: ImportBatch }
  'POST /api/v1/import-batches/:id/commit': { key: string; body: ImportCommit; answer: DraftCommitted }

  // What devices send. It may be for several books.
  'POST /api/sync/batch-push': { body: SyncPushBatch; answer: { data: SyncPushResult } }
  'POST /api/sync/batch-push-conditional': { body: SyncPushBatch; answer: { data: SyncPushResult } }
}

/** What is asked about a book names it: in the address, else in the query. */
export interface InBooks {
  // Its people.
  'GET /api/books/:book_id/members': { answer: BookMember[] }
  'PUT /api/books/:book_id/members/:member': { body: MemberPatch; answer: BookMember }
  'DELETE /api/books/:book_id/members/:member': { answer: Outcome }
  'POST /api/books/:book_id/invitations': { once: true; body: InvitationRequest; answer: BookInvitation }
  'GET /api/books/:book_id/settlement': { query: SettlementQuestion; answer: SettlementReport }
  'POST /api/books/:book_id/settle': { once: true; body: SettleRequest; answer: Outcome }

  // Categories, accounts and tags.
  'GET /api/categories': { answer: CategoryRow[] }
  'POST /api/categories/reset-to-master': { answer: Outcome }
  'GET /api/accounts': { answer: ProjectedAccount[] }
  'GET /api/accounts/:account/detail': { answer: ProjectedAccount }
  'GET /api/accounts/:account/adjustment-logs': { answer: AdjustmentLogs }
  'DELETE /api/accounts/:account/adjustment-logs/:log': { answer: Done }
  'GET /api/categories/tags/all': { answer: CategoryTags }
  'POST /api/categories/tags/add': { body: CategoryTag; answer: Done }
  'DELETE /api/categories/tags/remove': { query: CategoryTag; answer: Done }
  'POST /api/categories/tags/reset-default': { answer: Done }

  // Records.
  'GET /api/transactions/month': { query: MonthQuestion; answer: MonthAnswer }
  'GET /api/transactions/search': { query: SearchQuestion; answer: { data: SearchAnswer } }
  'GET /api/transactions/export/csv': { query: ExportQuestion; answer: string }
  'POST /api/transactions/action/clear-all': { body: PasswordQuestion; answer: Outcome }
  'GET /api/transactions/deleted': { answer: DeletedRecords }
  'POST /api/transactions/restore/:record': { answer: Outcome }
  'POST /api/transactions/restore-all': { answer: Outcome }
  'POST /api/transactions/batch-migrate': { body: Migration; answer: Outcome }
  'POST /api/import/csv-upload': { body: FormData; answer: ImportResult }
  'POST /api/import/workspace-sample': { answer: ImportResult }

  // Figures.
  'GET /api/analytics': { query: AnalyticsQuestion; answer: AnalyticsReport }
  'GET /api/assets/summary': { answer: AssetSummary }
  'GET /api/assets/chart': { answer: AssetChart }
  'GET /api/user/profile-stats': { answer: ProfileStats }
  'GET /api/v1/automation/stats': { answer: AutomationStats }
  'GET /api/v1/insights': { answer: SpendingInsights }

  // Budgets and what returns.
  'GET /api/budgets/summary': { query: BudgetQuestion; answer: BudgetSummary }
  'POST /api/budgets/set': { body: BudgetSetRequest; answer: BudgetsChanged }
  'POST /api/budgets/adjust': { once: true; body: BudgetAdjustRequest; answer: BudgetsChanged }
  'DELETE /api/budgets/:id': { answer: BudgetsChanged }
  'DELETE /api/budgets/adjustments/:id': { answer: BudgetsChanged }
  'POST /api/budgets/ai-generate': { body: AiBudgetRequest; answer: AiBudgetProposal }
  'POST /api/budgets/ai-apply': { body: AiBudgetApplyRequest; answer: BudgetsChanged }
  'GET /api/v1/subscriptions': { answer: RecurringBills }
  'GET /api/v1/subscriptions/quota': { answer: RecurringBillQuota }
  'POST /api/v1/subscriptions': { once: true; body: RecurringBillRequest; answer: RecurringBillChanged }
  'POST /api/v1/subscriptions/ai-detect': { body: BillDetectionRequest; answer: BillDetection }
  'PATCH /api/v1/subscriptions/:id': { body: RecurringBillPatch; answer: RecurringBillChanged }
  'DELETE /api/v1/subscriptions/:id': { answer: RecurringBillChanged }

  // What people keep for themselves in a book.
  'GET /api/preferences': { answer: UserPreferences }
  'PUT /api/preferences': { body: UserPreferences; answer: UserPreferences }
  'PUT /api/preferences/skin': { query: SkinChoice; answer: UserPreferences }
  'GET /api/preferences/scheduled-plans': { answer: ScheduledPlan[] }
  'PUT /api/preferences/scheduled-plans': { body: ScheduledPlans; answer: ScheduledPlan[] }

  // What lies in the vault.
  'GET /api/v1/portfolio/summary': { answer: PortfolioSummary }
  'POST /api/v1/portfolio/refresh': { answer: PortfolioSummary }
  'GET /api/v1/portfolio/quote-preview': { query: QuoteQuestion; answer: QuotePreview }
  'POST /api/v1/portfolio/holdings': { once: true; body: HoldingFields; answer: PortfolioHolding }
  'PUT /api/v1/portfolio/holdings/:id': { body: HoldingFields; answer: PortfolioHolding }
  'DELETE /api/v1/portfolio/holdings/:id': { answer: Done }
  'POST /api/v1/portfolio/holdings/:id/topup': { once: true; body: TopUp; answer: HoldingBooked }
  'POST /api/v1/portfolio/holdings/:id/redeem': { once: true; body: Redemption; answer: HoldingBooked }

  // Drafts that the server cannot read.
  'GET /api/v1/encrypted/books/:book_id/state': { query: StateQuestion; answer: EncryptedBookState }
  'POST /api/v1/encrypted/books/:book_id/keys': { body: KeyRotation; answer: Done }
  'POST /api/v1/encrypted/books/:book_id/revoke': { body: DeviceRevocation; answer: Done }
  'POST /api/v1/encrypted/books/:book_id/packets': { body: EncryptedDraftPacket; answer: PacketStored }
  'GET /api/v1/encrypted/books/:book_id/packets': { query: PacketsQuestion; answer: PacketsPage }

  // Pictures.
  'GET /api/v1/attachments/by-hash/:digest/content': { answer: AsyncIterable<Uint8Array> }

  // The assistant.
  'GET /api/v1/ai/chat/sessions': { answer: AiChatSession[] }
  'GET /api/v1/ai/chat/messages': { query: ChatHistoryQuestion; answer: AiChatMessage[] }
  'POST /api/v1/ai/chat/stream': { body: AiChatRequest; answer: AsyncIterable<AiChatEvents> }
  'POST /api/v1/ai/chat/commit-card': { body: AiChatCommit; answer: AiChatCommitted }
  'DELETE /api/v1/ai/chat/sessions/:id/clear': { answer: object }

  // What keeps a device and the server alike.
  'GET /api/sync/delta': { query: DeltaQuestion; answer: { data: DeltaPage } }
  'GET /api/sync/bootstrap': { query: DownloadQuestion; answer: BootstrapPage }
  'GET /api/sync/financial-checkpoint': { query: DownloadQuestion; answer: { data: FinancialCheckpointPage } }
  'POST /api/sync/mutation-status': { body: MutationQuestion; answer: MutationStatusReply }
  'POST /api/sync/cancel-mutations': { body: MutationQuestion; answer: MutationStatusReply }
  'POST /api/sync/recovery-snapshot': { body: RecoveryQuestion; answer: { data: RecoverySnapshot } }

  // What a server that came back from an older backup has lost.
  'GET /api/sync/past': { query: PastQuestion; answer: PastAnswer }
  'POST /api/sync/past/entries': { body: HeldEntries; answer: Done }
  'POST /api/sync/past/wanted': { body: HeldRecords; answer: WantedRecords }
  'POST /api/sync/past/records': { body: HeldRecords; answer: Done }
}

/** There is nothing to tell but that it was done. */
export interface Done {
  status: 'ok'
}

export type RequestName = keyof Requests
export type Answer<Name extends RequestName> = Requests[Name]['answer']

/** What a request takes, and nothing else: each value by its name, and what its row says beside the answer. */
export type Sent<Name extends RequestName> = Record<NamesIn<Name> | BookOf<Name>, string> &
  Omit<Requests[Name], 'answer'> & {
    [Other in Exclude<'query' | 'body' | 'key', keyof Requests[Name]>]?: never
  }

type BookOf<Name extends RequestName> = Name extends keyof InBooks ? 'book_id' : never

/** The values that an address names: `member` in `/api/books/:book_id/members/:member`. */
export type NamesIn<Address extends string> = Address extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<Rest>
  : Address extends `${string}:${infer Name}`
    ? Name
    : never
