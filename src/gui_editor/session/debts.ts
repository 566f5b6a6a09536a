import { platform } from '@/app/environment'
import { InsufficientCreditsError, isConnectionError, UserFacingError } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject } from '@/app/json'
import { throughLostConnections } from '@/app/logging/waits'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { hasEnoughCredits, spendCredits } from '@/credits/wallet'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { currentUserId, waitForSignedInUser } from '@/jobs/documents'
import { textsOf } from '@/l10n/useTexts'

/** What a stored step still costs. Under its name the backend takes the price once, however often it is asked. */
export interface Debt {
  readonly kind: JobKind
  readonly name: string
}

const key = 'editorDebts'

function debts(): (Debt & { userId: string })[] {
  const list = runtimeStore().readShared(key, 'json')?.list
  return Array.isArray(list) ? list.filter((one) => isJsonObject(one) && typeof one.name === 'string') : []
}

const change = (next: (list: ReturnType<typeof debts>) => ReturnType<typeof debts>): Promise<void> =>
  runtimeStore().writeStored(key, { list: next(debts()) })

/** Notes what has to be paid: a page may be killed before it is. */
export function owe({ kind, name }: Debt): Promise<void> {
  const userId = currentUserId() ?? ''
  return change((list) => [...list.filter((one) => one.name !== name), { kind, name, userId }])
}

/** Takes the price of a step. */
export async function pay(debt: Debt): Promise<void> {
  const { kind, name } = debt
  await owe(debt)
  await throughLostConnections(() => spendCredits(kind, name)).catch((error) => errorPresenter().present(error))
  await change((list) => list.filter((one) => one.name !== name))
}

/** Pays what an earlier run of the app has left. What somebody else owes waits for them. */
export async function payDebts(): Promise<void> {
  if (!debts().length || !(await waitForSignedInUser())) return
  for (const { userId, ...debt } of debts()) if (userId === currentUserId()) await pay(debt)
}

class StepNeedsConnection extends UserFacingError {
  override name = 'StepNeedsConnection'
  get userMessage(): string {
    return textsOf('editor').stepNeedsConnection
  }
}

/** Fails where a step could not be paid now. */
export async function requireCredits(kind: JobKind, price: number): Promise<void> {
  // The last known balance would do for the check, but nothing can be taken from it.
  if (!platform().device.online.value) throw new StepNeedsConnection()
  const isEnough = await hasEnoughCredits(price).catch((error) => {
    throw isConnectionError(error) ? new StepNeedsConnection() : error
  })
  if (!isEnough) throw new InsufficientCreditsError(kind, price)
}
