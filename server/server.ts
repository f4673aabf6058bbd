import fastify from 'fastify'
import { analyticsRoutes } from './analytics/routes'
import { assetRoutes } from './assets/routes'
import { chatRoutes } from './assistant/chat/routes'
import { draftRoutes } from './assistant/drafts/routes'
import { createKillSwitch } from './assistant/model/kill-switch'
import type { Model } from './assistant/model/model'
import { promptRoutes } from './assistant/prompts/routes'
import { attachmentRoutes } from './attachments/routes'
import { captureRoutes } from './captures/routes'
import { openOperatorLog } from './console/log'
import { consoleRoutes } from './console/routes'
import { memberRoutes } from './books/member-routes'
import { requireBook } from './books/require-book'
import { bookRoutes } from './books/routes'
import { budgetRoutes } from './budgets/routes'
import { openDatabase, type Database } from './database/database'
import { encryptedRoutes } from './encrypted/routes'
import type { Household } from './household'
import { createPasts } from './journal/pasts'
import { importRoutes } from './import/routes'
import { insightRoutes } from './insights/routes'
import { invoiceRoutes } from './invoices/routes'
import { adjustmentLogRoutes } from './metadata/adjustment-logs'
import { metadataRoutes } from './metadata/routes'
import { tagRoutes } from './metadata/tag-routes'
import { imageRoute } from './notices/images'
import { noticeRoutes } from './notices/routes'
import { pageFiles } from './page/page-files'
import { webEntryPage } from './page/web-entry-page'
import { createPasswordTrials } from './people/password-trials'
import { pastRoutes } from './past/routes'
import { profileStatsRoutes } from './badges/profile-stats'
import { profileRoutes } from './people/profile'
import { requireLogin } from './people/require-login'
import { signInRoutes } from './sign-in/sign-in'
import { pointsRoutes } from './points/routes'
import { portfolioRoutes } from './portfolio/routes'
import { preferenceRoutes } from './preferences/routes'
import { scheduledPlanRoutes } from './preferences/scheduled-plans'
import { quickRecordRoute } from './programs/quick-record'
import { accessTokenRoutes } from './programs/routes'
import { recordRoutes } from './records/routes'
import { recurringBillRoutes } from './recurring/routes'
import { packageRoute } from './releases/packages'
import { releaseRoutes } from './releases/routes'
import { compressAnswers } from './requests/compression'
import { checkRequests } from './requests/descriptions'
import { answerError, answerErrors } from './requests/errors'
import { acceptForms } from './requests/forms'
import { addHeaders, type Neighbours } from './requests/headers'
import { acceptJson } from './requests/json'
import { limitMemory } from './requests/memory'
import { answerOnce } from './requests/once'
import { endSlowRequests } from './requests/slow-requests'
import { takeTurns } from './requests/turns'
import { settlementRoutes } from './settlement/routes'
import { skinRoutes } from './skins/routes'
import { openSkinRoutes, skinStudioRoutes } from './skins/studio-routes'
import { pushRoutes, syncRoutes } from './sync/routes'
import { passkeyRoutes } from './vault/passkeys'
import { pinRoutes } from './vault/pin'
import { createVaultTokens } from './vault/tokens'
import { weatherRoutes } from './weather/routes'
import { exchangeRateRoutes } from './tools/exchange-rates'

export interface Settings {
  host: string
  /** 0 takes any free port. */
  port: number
  dataFolder: string
  pageFolder: string
  /** Whether anyone who reaches the server may register. */
  takesNewcomers?: boolean
  neighbours?: Neighbours
  /** The address under which other devices open the server. */
  publicUrl?: string
  /** Who tells the newest exchange rates. */
  ratesUrl?: string
  /** Who answers beside the rules. */
  model?: Model
}

export async function startServer({ host, port, dataFolder, pageFolder, ...rules }: Settings) {
  const database = openDatabase(dataFolder)
  const app = createApp(database, pageFolder, rules)
  app.addHook('onClose', () => database.close())
  try {
    const address = await app.listen({ host, port })
    return { address, stop: () => app.close() }
  } catch (error) {
    await app.close()
    throw error
  }
}

export function createApp(
  database: Database,
  pageFolder: string,
  {
    takesNewcomers = true,
    neighbours,
    publicUrl,
    ratesUrl,
    model,
  }: Omit<Partial<Settings>, 'dataFolder' | 'pageFolder'> = {},
) {
  // Browsers hold spare connections open for minutes; a reply that is cut off is asked for again.
  const app = fastify({
    forceCloseConnections: true,
    frameworkErrors: answerError,
    // Behind a proxy on this computer everybody would have its address.
    trustProxy: 'loopback',
    // Whoever is not signed in has little to say.
    bodyLimit: 16 * 2 ** 10,
  })
  endSlowRequests(app)
  addHeaders(app, neighbours)
  compressAnswers(app)
  answerErrors(app)
  acceptJson(app)
  checkRequests(app)
  answerOnce(app, database)

  // It has to lie in every backup, or nobody can prove afterwards which ledger is theirs.
  database.sealingKey()
  const household: Household = {
    database,
    trials: createPasswordTrials(database),
    vaults: createVaultTokens(),
    pasts: createPasts(database),
    log: openOperatorLog(database),
    takesNewcomers,
    publicUrl,
    ratesUrl,
    model,
    killSwitch: createKillSwitch(database),
  }
  releaseRoutes(app, household)
  packageRoute(app, household)
  exchangeRateRoutes(app, household)
  openSkinRoutes(app, household)
  imageRoute(app, household)
  signInRoutes(app, household)
  consoleRoutes(app, household)
  app.register(async (programs) => quickRecordRoute(programs, household))

  app.register(async (people) => {
    requireLogin(people, database)
    limitMemory(people)
    acceptForms(people)
    takeTurns(people)
    requireBook(people, database)
    profileRoutes(people, household)
    pointsRoutes(people, household)
    noticeRoutes(people, household)
    invoiceRoutes(people, household)
    accessTokenRoutes(people, household)
    weatherRoutes(people)
    promptRoutes(people, household)
    pinRoutes(people, household)
    passkeyRoutes(people, household)
    encryptedRoutes(people, household)

    people.register(async (authors) => skinStudioRoutes(authors, household))
    people.register(async (books) => {
      acceptJson(books, 2 ** 20)
      bookRoutes(books, household)
      memberRoutes(books, household)
      skinRoutes(books, household)
      attachmentRoutes(books, household)
      pushRoutes(books, household)
      draftRoutes(books, household)
      tagRoutes(books, household)
      preferenceRoutes(books, household)
      scheduledPlanRoutes(books, household)
      portfolioRoutes(books, household)
      captureRoutes(books)
      settlementRoutes(books, household)
      metadataRoutes(books, household)
      adjustmentLogRoutes(books, household)
      syncRoutes(books, household)
      pastRoutes(books, household)
      recordRoutes(books, household)
      importRoutes(books, household)
      assetRoutes(books, household)
      analyticsRoutes(books, household)
      budgetRoutes(books, household)
      profileStatsRoutes(books, household)
      chatRoutes(books, household)
      insightRoutes(books, household)
      recurringBillRoutes(books, household)
    })
  })

  webEntryPage(app, household)
  pageFiles(app, pageFolder)
  return app
}
