/** Query keys whose values let somebody in. They never reach logs, events or crash reports. */
const secretKeys = ['oobCode', 'code', 'token', 'idToken', 'accessToken', 'refreshToken', 'customToken', 'password']
const inQuery = new RegExp(`([?&](?:${secretKeys.join('|')})=)[^&#\\s]*`, 'gi')
const inWrappedLink = new RegExp(`((?:%3F|%26)(?:${secretKeys.join('|')})%3D)(?:(?!%26|%23)[^&#\\s])*`, 'gi')

/** The text without the values of secret query parameters, also in a link within a link. `key` names the whole text. */
export function maskSecrets(text: string, key = ''): string {
  if (secretKeys.includes(key)) return '***'
  return text.replace(inQuery, '$1***').replace(inWrappedLink, '$1***')
}
