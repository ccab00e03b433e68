/** The document that carries a station's settings, conversations, blocks and coverage to another install. */

export const BACKUP_FORMAT_VERSION = 1;
export const BACKUP_APP_ID = 'quilvane';
/** The app's former name, which older files carry. */
export const LEGACY_BACKUP_APP_ID = 'tollenby';

/** Whatever the settings hold, as JSON. */
export type JsonObject = { readonly [key: string]: unknown };

export interface BackupFile {
  readonly app: typeof BACKUP_APP_ID;
  readonly formatVersion: number;
  readonly appVersion: string | null;
  readonly schemaVersion: number;
  readonly exportedAt: number;
  readonly settings?: JsonObject;
  /** When each setting last changed. */
  readonly settingsUpdatedAt?: { readonly [key: string]: number };
  /** What belongs to the one device that wrote the file. */
  readonly device?: BackupDeviceData;
  readonly threads?: readonly BackupThread[];
  readonly messages?: readonly BackupMessage[];
  readonly blocked?: readonly BackupBlocked[];
  readonly coverage?: readonly BackupCoverage[];
}

export interface BackupDeviceData {
  readonly settings?: JsonObject;
  readonly settingsUpdatedAt?: { readonly [key: string]: number };
  /** Fields taken out of a setting's object, by the setting's key. */
  readonly configFields?: { readonly [key: string]: JsonObject };
}

export interface BackupThread {
  readonly id: string;
  readonly kind: string;
  readonly peer: string;
  readonly displayName: string | null;
  readonly lastActivityAt: number;
  readonly muted: boolean;
  readonly archivedAt: number | null;
}

export interface BackupMessage {
  readonly id: string;
  readonly threadId: string;
  readonly direction: 'in' | 'out';
  readonly kind: string;
  readonly peer: string;
  readonly own: string;
  readonly text: string;
  readonly wireId: string | null;
  readonly state: string | null;
  readonly attempts: number;
  readonly createdAt: number;
  readonly transmittedAt: number | null;
  readonly digipeatedAt: number | null;
  readonly resolvedAt: number | null;
  readonly groupId: string | null;
  readonly partIndex: number | null;
  readonly partTotal: number | null;
  readonly readAt: number | null;
  readonly editedAt: number | null;
  readonly transmittedVia: string | null;
  readonly digipeatedVia: string | null;
  readonly resolvedVia: string | null;
  readonly cancelledAt: number | null;
  readonly origin: 'sync' | 'relay' | null;
  readonly sentBy: string | null;
  readonly attachment: BackupAttachment | null;
  readonly failureReason: 'restored' | 'elsewhere' | null;
  readonly tocall: string | null;
  readonly via: 'server' | null;
}

export interface BackupAttachment {
  readonly name: string;
  readonly kind: string;
  readonly bytes: number;
  readonly text: string | null;
  readonly blob: string | null;
}

export interface BackupBlocked {
  readonly callsign: string;
  readonly note: string | null;
  readonly createdAt: number;
}

export interface BackupCoverage {
  readonly latitude: number;
  readonly longitude: number;
  readonly hits: number;
  readonly firstAt: number;
  readonly lastAt: number;
  readonly digi?: string;
  readonly extra?: number;
}

export interface BackupIssue {
  /** Where in the file the problem lies; empty for the whole file. */
  readonly path: string;
  readonly message: string;
}

export function serializeBackup(file: BackupFile): string {
  return JSON.stringify(file, null, 2);
}
