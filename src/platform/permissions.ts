/**
 * Asking and requesting share one set of answers, so a refusal is a value like any other.
 */
export type PermissionStatus = 'denied' | 'granted' | 'restricted' | 'limited' | 'permanentlyDenied' | 'provisional'
export type PermissionKind = 'camera' | 'microphone' | 'notifications' | 'photos'
export interface Permissions {
  status(kind: PermissionKind): Promise<PermissionStatus>
  request(kind: PermissionKind): Promise<PermissionStatus>
}
