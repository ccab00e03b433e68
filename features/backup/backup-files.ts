/*
 * Joins the storage's backup format to the dialogs for files: names a backup, turns it into text
 * to share or save, and reads a picked file back into one of three results.
 */
import { JSON_KIND } from '../../foundation/file-kinds';
import { t } from '../../foundation/locale/language';
import { type BackupFile, type BackupReadResult, readBackup, serializeBackup } from '../../storage';
import { canShareFile, pickTextFile, saveTextToFolder, shareTextFile } from '../../ui';

/** What the page does with them; one at a time. */
export type BackupAction = 'save' | 'share' | 'pick' | 'import';

/** With the date in UTC. */
export function backupFileName(time: number, callsign: string): string {
  // Characters that could trouble a file name are dropped: "N0CALL/7" gives "N0CALL7". When
  // nothing is left, the word "backup" takes its place.
  const station = callsign.replace(/[^A-Za-z0-9-]/g, '');
  return `quilvane-${station || 'backup'}-${new Date(time).toISOString().slice(0, 10)}.json`;
}

export function canShareBackup(): boolean {
  // Asked before any backup exists, so the name is made from neutral values.
  return canShareFile(backupFileName(0, ''), JSON_KIND);
}

export function shareBackup(backup: BackupFile, fileName: string) {
  return shareTextFile(serializeBackup(backup), fileName, { dialogTitle: t('backup.shareTitle') });
}

/** The backup is made once there is a folder for it. */
export function saveBackupToFolder(make: () => Promise<BackupFile>, fileName: string) {
  return saveTextToFolder(async () => serializeBackup(await make()), fileName);
}

/**
 * "read" says only that the text was obtained. The content may still be refused, and then its file
 * is null.
 */
export type PickedBackup =
  | { readonly kind: 'canceled' }
  | { readonly kind: 'unreadable'; readonly error: string }
  | { readonly kind: 'read'; readonly fileName: string | null; readonly content: BackupReadResult };

export async function pickBackup(): Promise<PickedBackup> {
  const { canceled, fileName, text, error } = await pickTextFile();
  if (canceled) return { kind: 'canceled' };
  if (text === null) return { kind: 'unreadable', error: error ?? '' };
  return { kind: 'read', fileName, content: readBackup(text) };
}
