import { Accounts } from '@server/accounts/accounts'
import { type AccountRow, AccountTable } from '@server/accounts/accountTable'
import { Mailer } from '@server/accounts/mailer'
import { ProviderWindow } from '@server/accounts/providerWindow'
import { Signer } from '@server/accounts/tokens'
import { Database } from '@server/database'
import { Documents } from '@server/documents/documents'
import { Listeners } from '@server/documents/listeners'
import { EventLog } from '@server/events'
import { SignedAddresses } from '@server/files/addresses'
import { FileStore } from '@server/files/fileStore'
import { creditFunctions } from '@server/functions/creditFunctions'
import { newCreditDocument } from '@server/functions/credits'
import { readRemoteConfig } from '@server/functions/remoteConfig'
import { storageFunctions } from '@server/functions/storageFunctions'
import { openWallet } from '@server/functions/wallet'
import { Content } from '@server/http/content'
import { ownHostCheck } from '@server/http/origins'
import { Shares } from '@server/http/shares'
import { readSeconds, type SecondsOf } from '@server/jobs/clipSeconds'
import type { EstimateSeconds, Generate } from '@server/jobs/generator'
import { jobPrices } from '@server/jobs/jobPrices'
import { Jobs } from '@server/jobs/jobs'
import { NoticeBox } from '@server/notices'
import type { Settings } from '@server/settings'
import { stickerFunctions } from '@server/stickers/stickerSearch'
import { numberOf } from '@server/values'

export interface Generator {
  generate: Generate
  estimateSeconds: EstimateSeconds
  /** Without one, this process looks itself. */
  secondsOf?: SecondsOf
}

/** What the routes work with. */
export type Services = Awaited<ReturnType<typeof openServices>>

/** Opens everything that the backend is made of; each part gets only what it needs. */
export function openServices(settings: Settings, generator: Generator) {
  const database = new Database(settings.dataFolder)
  const signer = new Signer(settings.dataFolder)
  const mailer = new Mailer(settings)
  const documents = new Documents(database)
  const files = new FileStore(database, settings)
  const addresses = new SignedAddresses(signer)
  const config = readRemoteConfig(settings.configFile)
  const table = new AccountTable(database)
  const wallet = openWallet({
    documents,
    mergedInto: (uid) => table.targetOf(uid),
    startCredits: settings.startCredits,
    referrals: {
      most: numberOf(config, 'referralMaxRedemptions'),
      credits: numberOf(config, 'referralCreditsPerReferral'),
    },
  })
  const accounts: Accounts = new Accounts({
    database,
    table,
    signer,
    mailer,
    equip(uid, referralCode) {
      documents.write(`userCredit/${uid}`, newCreditDocument(referralCode, settings.startCredits))
    },
    withholdGifts: (uid) => wallet.withholdGifts(uid),
    clear(uids) {
      for (const uid of uids) {
        jobs.cancelOf(uid)
        documents.removeOf(uid)
        for (const folder of [`blobs/${uid}/`, `objects/users/${uid}/`]) files.removeFolder(folder)
        database.run('DELETE FROM notices WHERE uid = ?', uid)
      }
    },
    onSessionEnded: (session) => listeners.endSession(session),
  })
  const shares = new Shares()
  const listeners: Listeners = new Listeners({
    documents,
    shares,
    verify: (token) => accounts.verify(token),
    onSignedIn: ({ uid }) => notices.deliverAll(uid),
  })
  const notices = new NoticeBox(database, (uid, notice) => listeners.notify(uid, notice))
  const jobs: Jobs = new Jobs({
    ...generator,
    database,
    documents,
    files,
    addresses,
    wallet,
    priceOf: jobPrices(config, settings.contentFolder, generator.secondsOf ?? readSeconds),
    settings,
    notify: (uid, notice) => notices.put(uid, notice),
  })
  return {
    settings,
    config,
    database,
    signer,
    mailer,
    documents,
    files,
    addresses,
    accounts,
    listeners,
    jobs,
    providers: new ProviderWindow(database, signer),
    events: new EventLog(settings.dataFolder),
    functions: {
      ...storageFunctions(files, addresses),
      ...stickerFunctions(settings.contentFolder, settings.stickers),
      ...creditFunctions({
        database,
        documents,
        accounts,
        table,
        jobs,
        wallet,
        config,
        isTester: (uid) => isTester(settings.testers, table.existing(uid)),
        funnelCodes: settings.funnelCodes,
      }),
    },
    shares,
    isOwnHost: ownHostCheck(settings),
    app: new Content(settings.appFolder, settings.contentFolder, `${settings.appFolder}-before`),
    content: new Content(settings.contentFolder),
  }
}

/** Anybody can register an address: only a shown mailbox names a person. */
function isTester(testers: string[], { uid, email, mailbox_shown }: AccountRow): boolean {
  const names = ['*', uid.toLowerCase(), ...(email && mailbox_shown ? [email] : [])]
  return names.some((name) => testers.includes(name))
}
