import type { BackupIssue } from './backup-file';

/** The parts of a backup that are wanted; each is unless it is false. */
export interface BackupSections {
  readonly settings?: boolean;
  readonly messages?: boolean;
  readonly blocked?: boolean;
  readonly coverage?: boolean;
}

/** Which fields of a setting's object belong to one device, by the setting's key. */
export type DeviceConfigFields = { readonly [key: string]: readonly string[] };

export interface BackupExportOptions {
  readonly now: number;
  readonly appVersion?: string | null;
  readonly sections?: BackupSections;
  readonly deviceConfigFields?: DeviceConfigFields;
}

export interface BackupImportOptions {
  /** "merge" adds to what the device has, "restore" puts the file in its place. */
  readonly mode: 'merge' | 'restore';
  readonly now: number;
  /** Take what belongs to the device that wrote the file as well. */
  readonly includeDevice?: boolean;
  readonly sections?: BackupSections;
  readonly deviceConfigFields?: DeviceConfigFields;
}

export interface BackupImportResult {
  readonly settingsApplied: number;
  readonly settingsSkipped: number;
  readonly threadsInserted: number;
  readonly threadsUpdated: number;
  readonly messagesInserted: number;
  readonly messagesSkipped: number;
  readonly blockedInserted: number;
  readonly coverageApplied: number;
  readonly issues: readonly BackupIssue[];
}

/** The result of an import while it is still counted. */
export type ImportCounts = { -readonly [Count in Exclude<keyof BackupImportResult, 'issues'>]: number } & {
  readonly issues: BackupIssue[];
};
