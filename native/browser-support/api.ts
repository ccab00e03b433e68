/** Whether this browser can keep the station's data. */
export type BrowserSupport =
  | { readonly state: 'fine' }
  /** It could, but not in this window, or not for this site. "insecure": for none that comes without encryption. */
  | { readonly state: 'refused' | 'insecure' }
  /** "private-files": it gives pages no files of their own. "file-access": not the kind that the database works with. */
  | { readonly state: 'too-old'; readonly missing: 'private-files' | 'file-access' };

export interface BrowserCheck {
  checkBrowser(): Promise<BrowserSupport>;
  /** Whether the page runs on an iPhone or iPad, where every browser has the system's engine. */
  onAppleMobile(): boolean;
}
