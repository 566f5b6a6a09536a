/*
 * Shows a resting notice with a button that fetches the configuration again and reloads the app
 * once maintenance is over.
 */
import { useState } from 'react'
import { refetchForMaintenance, remoteConfigBool } from '@/app/storage/remoteConfig'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { useTexts } from '@/l10n/useTexts'

/** Stands in place of the app while the service rests. */
export function MaintenancePage() {
  const texts = useTexts('app')
  const common = useTexts('common')
  const [busy, setBusy] = useState(false)
  const lookAgain = async () => {
    setBusy(true)
    // A failed fetch is swallowed so that the steps below still run; otherwise the button would
    // stay busy and could not be tried again.
    await refetchForMaintenance().catch(() => {})
    if (!remoteConfigBool('appMaintenanceMode')) location.reload()
    setBusy(false)
  }
  return (
    <EmptyState icon="clock" title={texts.maintenanceTitle} text={texts.maintenanceText}>
      <Button kind="filled" busy={busy} onClick={lookAgain}>
        {common.refresh}
      </Button>
    </EmptyState>
  )
}
