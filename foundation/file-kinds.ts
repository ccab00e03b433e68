/** How a file is described to the system when it is shared, saved or picked. */
export interface FileKind {
  readonly mimeType: string;
  /** Apple's uniform type identifier. */
  readonly uti: string;
}

export const JSON_KIND: FileKind = { mimeType: 'application/json', uti: 'public.json' };
export const PNG_KIND: FileKind = { mimeType: 'image/png', uti: 'public.png' };
export const TEXT_KIND: FileKind = { mimeType: 'text/plain', uti: 'public.plain-text' };

export const DEFAULT_PICK_MIME_TYPES: readonly string[] = ['application/json', 'text/plain', '*/*'];

/** A size as people read it: "1.3 KB". */
export function formatBytes(n: number): string {
  if (n < 1024) return `${n} B`;
  return n < 1024 * 1024 ? `${(n / 1024).toFixed(1)} KB` : `${(n / 1024 / 1024).toFixed(1)} MB`;
}
