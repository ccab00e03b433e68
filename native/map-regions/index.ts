/*
 * Keeps map files in a folder among the app's documents on a phone, filled by downloads or by
 * files that the user picks. A download is checked as a .part file and moved to its name only
 * then; an import is copied straight to its name and deleted again if its header doesn't parse.
 * Errors thrown on either path end as outcomes through outcomeOf.
 */
import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { CANCELED, failed } from '../downloads/transfer';
import { maplibre } from '../map-view';
import type { OfflineRegion, RegionFiles, RegionOutcome, RegionPicker } from './api';
import {
  exists,
  HEADER_BYTES,
  invalid,
  outcomeOf,
  parsePmtilesHeader,
  REGION_ENDING,
  regionFileName,
  regionOf,
  sortedById,
  usableName,
} from './region-file';

export const regionFiles: RegionFiles = {
  async list() {
    const files = folder()
      .list()
      .filter((entry) => entry instanceof File);
    // The ending also keeps out the .part file of a running download.
    const regions = files.filter(({ name }) => name.endsWith(REGION_ENDING)).map(readRegion);
    return sortedById(regions.filter((region) => region !== null));
  },

  download: ({ fileName, url, bytes }, progress, signal) =>
    outcomeOf(async () => {
      const target = new File(folder(), fileName);
      if (target.exists) return exists(fileName);
      const part = new File(folder(), `${fileName}.part`);
      // What an earlier run left is not continued; each download starts from nothing.
      if (part.exists) part.delete();
      try {
        const onProgress = ({ bytesWritten, totalBytes }: { bytesWritten: number; totalBytes: number }) => {
          // Without a known total there is no fraction to report.
          if (totalBytes > 0) progress(bytesWritten / totalBytes);
        };
        const fetched = await File.createDownloadTask(url, part, { onProgress, signal }).downloadAsync();
        // The signal is asked as well, so that a cancel which comes just as the download ends
        // still counts.
        if (!fetched || signal.aborted) return CANCELED;
        if (part.size !== bytes) return failed('size mismatch');
        if (!headerOf(part)) return invalid(fileName);
        // Moving a file changes where its object points.
        part.moveSync(target);
        return stored(target, fileName);
      } finally {
        // After the move, part points to the stored map, and deleting through it would remove that
        // map. A new object names the old place, where something lies only if the download did not
        // get through.
        const rest = new File(folder(), `${fileName}.part`);
        if (rest.exists) rest.delete();
      }
    }, signal),

  async delete(id) {
    if (!usableName(id + REGION_ENDING)) return;
    const file = new File(folder(), id + REGION_ENDING);
    if (file.exists) file.delete();
  },
};

export const { offlineRegionsAvailable, regionsLieOn, importRegion }: RegionPicker = {
  regionsLieOn: 'phone',
  offlineRegionsAvailable: () => maplibre() !== null,

  importRegion: () =>
    outcomeOf(async () => {
      // Files of all types can be picked; the header decides after the copy.
      const picked = await File.pickFileAsync({ mimeTypes: ['*/*'] });
      if (picked.canceled) return CANCELED;
      const fileName = regionFileName(picked.result.name);
      if (!usableName(fileName)) return invalid(fileName);
      const target = new File(folder(), fileName);
      if (target.exists) return exists(fileName);
      try {
        await picked.result.copy(target);
      } catch (error) {
        // Nothing lay here before the copy, so whatever does now is an incomplete piece of it.
        if (target.exists) target.delete();
        throw error;
      }
      const outcome = stored(target, fileName);
      if (!outcome.ok) target.delete();
      return outcome;
    }),
};

function stored(file: File, fileName: string): RegionOutcome {
  const region = readRegion(file);
  return region ? { ok: true, region } : invalid(fileName);
}

function readRegion(file: File): OfflineRegion | null {
  const header = headerOf(file);
  return header && regionOf({ fileName: file.name, bytes: file.size, url: `pmtiles://${file.uri}` }, header);
}

function headerOf(file: File) {
  try {
    const handle = file.open(FileMode.ReadOnly);
    try {
      return parsePmtilesHeader(handle.readBytes(HEADER_BYTES));
    } finally {
      handle.close();
    }
  } catch {
    // What can't be read is no map.
    return null;
  }
}

function folder(): Directory {
  const directory = new Directory(Paths.document, 'basemaps');
  // Each call may create the folder, and idempotent keeps that from failing where it exists.
  directory.create({ intermediates: true, idempotent: true });
  return directory;
}
