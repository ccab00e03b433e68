/*
 * Connects the service bundle with the functions that save, share and pick files. Saving and
 * sharing make the same text and the same file name from the services and the time given, and
 * picking reads the chosen text straight into a ReadBundle.
 */
import { JSON_KIND } from '../../../foundation/file-kinds';
import { t } from '../../../foundation/locale/language';
import { canShareFile, pickTextFile, saveTextToFolder, shareTextFile } from '../../../ui';
import type { ServiceManifest } from '../manifest';
import {
  buildServiceBundle,
  type ReadBundle,
  readServiceBundle,
  serializeServiceBundle,
  type WrittenBy,
} from './service-bundle';

/** With the date in UTC. */
export function serviceFileName(time: number): string {
  // Keeps the first ten characters of the ISO form, so a time of 0 gives
  // quilvane-services-1970-01-01.json.
  return `quilvane-services-${new Date(time).toISOString().slice(0, 10)}.json`;
}

/**
 * Asks with a sample name, since the answer is needed before there is a file.
 */
export function canShareServices(): boolean {
  return canShareFile(serviceFileName(0), JSON_KIND);
}

export function saveServicesToFolder(services: readonly ServiceManifest[], written: WrittenBy) {
  return saveTextToFolder(fileText(services, written), serviceFileName(written.now));
}

export function shareServices(services: readonly ServiceManifest[], written: WrittenBy) {
  const options = { dialogTitle: t('serviceFile.shareTitle') };
  return shareTextFile(fileText(services, written), serviceFileName(written.now), options);
}

function fileText(services: readonly ServiceManifest[], written: WrittenBy): string {
  return serializeServiceBundle(buildServiceBundle(services, written));
}

export type PickedServices =
  | { readonly kind: 'canceled' }
  | { readonly kind: 'unreadable'; readonly error: string }
  | { readonly kind: 'read'; readonly fileName: string | null; readonly content: ReadBundle };

export async function pickServices(): Promise<PickedServices> {
  const { canceled, fileName, text, error } = await pickTextFile();
  if (canceled) return { kind: 'canceled' };
  if (text === null) return { kind: 'unreadable', error: error ?? '' };
  // Read means only that there was text; the bundle inside can still be null, with the issues
  // saying why.
  return { kind: 'read', fileName, content: readServiceBundle(text) };
}
