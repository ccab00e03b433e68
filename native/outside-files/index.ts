/*
 * Hands files out of the app and takes them in, through the phone's file system and share sheet.
 * What is to be shared is first written to the cache, and the returned object keeps that file for
 * sharing, opening and discarding. Files in a picked folder are written piece by piece, in one of
 * two ways that the file's address decides.
 */
import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { linkModules } from '../link-modules';
import type { OutsideFile, OutsideFiles, OutsideWriter } from './api';

export const outsideFiles: OutsideFiles = {
  canShare: () => true,

  async writeForSharing(fileName, content) {
    const file = new File(Paths.cache, fileName);
    // Creating a file fails where one of that name exists, so what an earlier call left goes
    // first.
    if (file.exists) file.delete();
    file.create({ intermediates: true });
    file.write(content);
    return {
      uri: file.uri,
      async share({ mimeType, uti }, dialogTitle) {
        if (!(await isAvailableAsync())) return 'nowhere';
        await shareAsync(file.uri, { mimeType, dialogTitle, UTI: uti });
        return 'shared';
      },
      // Answers false too where the module or its method is absent.
      open: async ({ mimeType }) =>
        (await linkModules.audioModem?.openWithViewer?.(file.contentUri, mimeType)) ?? false,
      discard() {
        if (file.exists) file.delete();
      },
    };
  },

  savesToDownloads: () => false,

  async pickFolder() {
    const folder = await pickDirectory();
    return (
      folder && {
        name: folder.name,
        downloads: false,
        create: async (fileName, mimeType) => outsideFile(folder.createFile(fileName, mimeType)),
      }
    );
  },

  async pickFile(mimeTypes) {
    const picked = await File.pickFileAsync({ mimeTypes: [...mimeTypes] });
    if (picked.canceled) return null;
    const file = picked.result;
    return {
      name: file.name || null,
      mimeType: file.type || null,
      size: file.size,
      uri: file.uri,
      text: () => file.text(),
      bytes: () => file.bytes(),
    };
  },
};

/** The picker reports backing out as a failure, and only its words tell. */
async function pickDirectory(): Promise<Directory | null> {
  try {
    return await Directory.pickDirectoryAsync();
  } catch (error) {
    // Backing out becomes null, which `pickFolder` passes on; other failures still reach the
    // caller.
    if (/cancel|dismiss/i.test(error instanceof Error ? error.message : String(error))) return null;
    throw error;
  }
}

function outsideFile(file: File): OutsideFile {
  return { name: file.name, open: async () => (file.uri.startsWith('content://') ? provided(file) : appended(file)) };
}

/** A file of a document provider has no handle that stays open: each piece is appended by itself. */
function provided(file: File): OutsideWriter {
  return {
    // Without `append` each piece would replace the ones before it.
    write: async (piece) => file.write(piece, { append: true }),
    close: async () => {},
  };
}

function appended(file: File): OutsideWriter {
  // The handle stays open between pieces until `close` is called, so the caller has to close it.
  const handle = file.open(FileMode.Append);
  const encoder = new TextEncoder();
  return {
    // The handle takes bytes, so text is encoded as UTF-8 first.
    write: async (piece) => handle.writeBytes(typeof piece === 'string' ? encoder.encode(piece) : piece),
    close: async () => handle.close(),
  };
}
