import { flavour } from '@/app/flavour'
import { remoteConfigString } from '@/app/storage/remoteConfig'

/** Which ads this build asks for. Without an advertising id no device can be told to be a test device. */
export function adDiagnostics(): string {
  const ids = remoteConfigString('admob_test_device_ids', '')
    .split(',')
    .map((id) => id.trim())
    .filter(Boolean)
  return [
    'isTestAd: false',
    'Reason: Release build (grant ATT to verify test device status)',
    `Rewarded ID: ${flavour.adUnits.rewarded || '(not configured)'}`,
    `Interstitial ID: ${flavour.adUnits.interstitial || '(not configured)'}`,
    `Test device list: ${ids.join(', ') || '(empty)'}`,
  ].join('\n')
}
