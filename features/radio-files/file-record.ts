import type { Href } from 'expo-router';
import { formatBytes } from '../../foundation/file-kinds';
import { dateShort } from '../../foundation/locale/format-time';
import type { Translator } from './airtime';
import { isViewablePicture, isViewableText } from './file-names';
import type { StoredFile } from './file-sharing';
import { sentBytesKey } from './transfers/file-storage';
import type { ReceivedRadioFile, SentRadioFile } from './transfers/radio-files-state';

/** What the station remembers of a file that came or went by radio. */
export type RadioFileRecord = ReceivedRadioFile | SentRadioFile;

export function isSent(record: RadioFileRecord): record is SentRadioFile {
  return 'sentAt' in record;
}

/** The file itself, for what shows it or hands it on. */
export function storedFile(record: RadioFileRecord): StoredFile {
  const { id, name, mimeType } = record;
  return { id: isSent(record) ? sentBytesKey(id) : id, name, mimeType };
}

/** The page that shows the file; null where another app has to. */
export function filePage(record: RadioFileRecord): Href | null {
  const { id, mimeType } = record;
  if (!isViewablePicture(mimeType) && !isViewableText(mimeType)) return null;
  return { pathname: '/files-view', params: isSent(record) ? { id, sent: '1' } : { id } };
}

/** With whom it was exchanged, its size and when that was. */
export function fileLine(t: Translator, record: RadioFileRecord, clock: (time: number) => string): string {
  const size = formatBytes(record.size);
  const dateOf = (time: number) => `${dateShort(time)}, ${clock(time)}`;
  return isSent(record)
    ? t('files.sentRow', { to: record.to ?? t('files.everyone'), size, date: dateOf(record.sentAt) })
    : t('files.receivedRow', { from: record.from, size, date: dateOf(record.receivedAt) });
}
