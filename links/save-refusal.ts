/** Why a phone didn't take a file into its photos or its shared folders; null for any other failure. */
export function saveRefusal(error: unknown): 'old-system' | 'refused' | null {
  const code: unknown = error instanceof Error && 'code' in error ? error.code : null;
  if (code === 'ERR_PHOTOS_NEED_ANDROID_10') return 'old-system';
  return code === 'ERR_PHOTOS_REFUSED' ? 'refused' : null;
}
